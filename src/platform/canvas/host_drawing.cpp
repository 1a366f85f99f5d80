// A host draws on a device context.
#include "platform/canvas/host_calls.h"
#include "platform/graphics/command_records.h"
#include "platform/graphics/device_context.h"
#include "platform/graphics/recording_context.h"
#include "platform/playback/metafile.h"
#include "platform/text/code_pages.h"
#include "vexa/canvas.h"

using namespace vexa;

namespace {

// Runs an operation of the context that the number names. The answer is 1 when it was done. A page or a
// recording for which there was not enough memory fails as a whole, since few hosts look at each answer.
template <class Operation>
int32_t Draw(intptr_t dc, Operation operation) noexcept {
  return WithObject<DeviceContext>(HandleKind::DeviceContext, dc, [&](DeviceContext& context) {
    try {
      if constexpr (std::is_same_v<decltype(operation(context)), void>) {
        operation(context);
        return int32_t{1};
      } else {
        return static_cast<int32_t>(operation(context));
      }
    } catch (const std::bad_alloc&) {
      if (auto* recording = dynamic_cast<RecordingContext*>(&context)) recording->NoteLoss();
      throw;
    }
  });
}

// Nothing for a text that is none.
std::optional<std::u16string_view> TextOf(const VEXA_Char* text, int32_t length) {
  if (!text || length < -1) return std::nullopt;
  return length < 0 ? std::u16string_view(text) : std::u16string_view(text, static_cast<size_t>(length));
}

template <class Operation>
int32_t DrawPoints(intptr_t dc, const int32_t* points, int32_t count, Operation operation) noexcept {
  return Draw(dc, [&](DeviceContext& context) {
    if (!points || count < 2) return false;
    std::vector<TQXPoint> list(static_cast<size_t>(count));
    for (TQXPoint& point : list) {
      point = {points[0], points[1]};
      points += 2;
    }
    operation(context, list);
    return true;
  });
}

Colour ColourOf(int32_t colour) {
  return ColourToRgb(static_cast<Colour>(colour));
}

}  // namespace

extern "C" {

int32_t vexa_DcSetPen(intptr_t dc, int32_t style, int32_t width, int32_t colour) {
  return Draw(dc, [&](DeviceContext& context) {
    if (style < VEXA_PEN_SOLID || style > VEXA_PEN_CLEAR || width < 0) return false;
    Pen pen;
    pen.style = static_cast<PenStyle>(style);
    pen.width = width;
    pen.colour = ColourOf(colour);
    context.SelectPen(pen);
    return true;
  });
}

int32_t vexa_DcSetBrush(intptr_t dc, int32_t style, int32_t colour) {
  return Draw(dc, [&](DeviceContext& context) {
    if (style < VEXA_BRUSH_SOLID || style > VEXA_BRUSH_DIAGONAL_CROSS) return false;
    Brush brush;
    brush.colour = ColourOf(colour);
    if (style == VEXA_BRUSH_CLEAR) brush.style = BrushStyle::Clear;
    if (style >= VEXA_BRUSH_HORIZONTAL) {
      brush.style = BrushStyle::Hatched;
      brush.hatch = static_cast<Hatch>(style - VEXA_BRUSH_HORIZONTAL);
    }
    context.SelectBrush(brush);
    context.SetOpaque(false);
    return true;
  });
}

int32_t vexa_DcSetFont(intptr_t dc, const VEXA_Char* name, int32_t height, int32_t style) {
  return Draw(dc, [&](DeviceContext& context) {
    std::optional<std::u16string_view> face = TextOf(name, -1);
    if (!face || height == 0) return false;
    LogFont font;
    font.lfHeight = height;
    font.lfWeight = style & VEXA_FONT_BOLD ? 700 : 400;
    font.lfItalic = (style & VEXA_FONT_ITALIC) != 0;
    font.lfUnderline = (style & VEXA_FONT_UNDERLINE) != 0;
    font.lfStrikeOut = (style & VEXA_FONT_STRIKEOUT) != 0;
    font.SetFaceName(*face);
    context.SelectFont(font);
    return true;
  });
}

int32_t vexa_DcSetFontAngle(intptr_t dc, int32_t angle) {
  return Draw(dc, [&](DeviceContext& context) {
    LogFont font = context.State().font;
    font.lfEscapement = font.lfOrientation = angle % 3600;
    context.SelectFont(font);
  });
}

int32_t vexa_DcSetTextColour(intptr_t dc, int32_t colour) {
  return Draw(dc, [&](DeviceContext& context) { context.SetTextColour(ColourOf(colour)); });
}

int32_t vexa_DcSetTextAlign(intptr_t dc, int32_t align) {
  return Draw(dc, [&](DeviceContext& context) {
    if (align & ~(VEXA_ALIGN_CENTRE | VEXA_ALIGN_BASELINE)) return false;
    context.SetTextAlign(static_cast<uint32_t>(align));
    return true;
  });
}

int32_t vexa_DcTextOut(intptr_t dc, int32_t x, int32_t y, const VEXA_Char* text, int32_t length) {
  return Draw(dc, [&](DeviceContext& context) {
    std::optional<std::u16string_view> letters = TextOf(text, length);
    if (!letters) return false;
    context.SetOpaque(false);
    context.TextOut(x, y, *letters);
    return true;
  });
}

int32_t vexa_DcTextWidth(intptr_t dc, const VEXA_Char* text, int32_t length) {
  return Draw(dc, [&](DeviceContext& context) {
    std::optional<std::u16string_view> letters = TextOf(text, length);
    return letters ? context.TextExtent(*letters).cx : 0;
  });
}

int32_t vexa_DcFontMetrics(intptr_t dc, int32_t* ascent, int32_t* descent, int32_t* leading) {
  return Draw(dc, [&](DeviceContext& context) {
    const TextMetrics& metrics = context.FontMetrics();
    if (ascent) *ascent = metrics.tmAscent;
    if (descent) *descent = metrics.tmDescent;
    if (leading) *leading = metrics.tmExternalLeading;
  });
}

int32_t vexa_DcMoveTo(intptr_t dc, int32_t x, int32_t y) {
  return Draw(dc, [&](DeviceContext& context) { context.MoveTo(x, y); });
}

int32_t vexa_DcLineTo(intptr_t dc, int32_t x, int32_t y) {
  return Draw(dc, [&](DeviceContext& context) { context.LineTo(x, y); });
}

int32_t vexa_DcPolyline(intptr_t dc, const int32_t* points, int32_t count) {
  return DrawPoints(dc, points, count, [](DeviceContext& context, auto& list) { context.Polyline(list); });
}

int32_t vexa_DcPolygon(intptr_t dc, const int32_t* points, int32_t count) {
  return DrawPoints(dc, points, count, [](DeviceContext& context, auto& list) { context.Polygon(list); });
}

int32_t vexa_DcBezier(intptr_t dc, const int32_t* points, int32_t count) {
  if (count % 3 != 1) return 0;
  return DrawPoints(dc, points, count, [](DeviceContext& context, auto& list) { context.PolyBezier(list); });
}

int32_t vexa_DcRectangle(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom) {
  return Draw(dc, [&](DeviceContext& context) { context.Rectangle({left, top, right, bottom}); });
}

int32_t vexa_DcRoundRect(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom,
                         int32_t cornerWidth, int32_t cornerHeight) {
  return Draw(dc, [&](DeviceContext& context) {
    context.RoundRect({left, top, right, bottom}, cornerWidth, cornerHeight);
  });
}

int32_t vexa_DcEllipse(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom) {
  return Draw(dc, [&](DeviceContext& context) { context.Ellipse({left, top, right, bottom}); });
}

int32_t vexa_DcArc(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t startX,
                   int32_t startY, int32_t endX, int32_t endY) {
  return Draw(dc, [&](DeviceContext& context) {
    context.Arc({left, top, right, bottom}, {startX, startY}, {endX, endY});
  });
}

int32_t vexa_DcPie(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t startX,
                   int32_t startY, int32_t endX, int32_t endY) {
  return Draw(dc, [&](DeviceContext& context) {
    context.Pie({left, top, right, bottom}, {startX, startY}, {endX, endY});
  });
}

int32_t vexa_DcFillRect(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom,
                        int32_t colour) {
  return Draw(dc, [&](DeviceContext& context) {
    context.FillRect({left, top, right, bottom}, ColourOf(colour));
  });
}

int32_t vexa_DcDrawBitmap(intptr_t dc, intptr_t bitmap, int32_t left, int32_t top, int32_t right,
                          int32_t bottom) {
  return Draw(dc, [&](DeviceContext& context) {
    auto found = FindHandle<TBitmap>(HandleKind::Bitmap, bitmap);
    if (found) context.StretchBitmap({left, top, right, bottom}, *found);
    return found != nullptr;
  });
}

int32_t vexa_DcDrawMetafile(intptr_t dc, intptr_t metafile, int32_t left, int32_t top, int32_t right,
                            int32_t bottom) {
  return Draw(dc, [&](DeviceContext& context) {
    auto found = FindHandle<Metafile>(HandleKind::Metafile, metafile);
    return found && PlayOn(context, found->Bytes(), {left, top, right, bottom}, found->trust);
  });
}

int32_t vexa_DcCommand(intptr_t dc, int32_t command, int32_t left, int32_t top, int32_t right, int32_t bottom,
                       const VEXA_Char* text) {
  return Draw(dc, [&](DeviceContext& context) {
    if (!context.IsRecording() || command <= 0) return false;
    WriteCommandRecord(context, static_cast<uint32_t>(command), {left, top, right, bottom},
                       ToUtf8(vexa::TextOf(text)), CommandText::Utf8);
    return true;
  });
}

int32_t vexa_DcBeginPath(intptr_t dc) {
  return Draw(dc, [](DeviceContext& context) { context.BeginPath(); });
}

int32_t vexa_DcCloseFigure(intptr_t dc) {
  return Draw(dc, [](DeviceContext& context) { context.CloseFigure(); });
}

int32_t vexa_DcPaintPath(intptr_t dc, int32_t withPen, int32_t withBrush) {
  return Draw(dc, [&](DeviceContext& context) {
    context.EndPath();
    context.PaintPath(withPen != 0, withBrush != 0);
  });
}

int32_t vexa_DcClipPath(intptr_t dc) {
  return Draw(dc, [](DeviceContext& context) {
    context.EndPath();
    context.SelectClipPath(ClipMode::And);
  });
}

int32_t vexa_DcSave(intptr_t dc) {
  return Draw(dc, [](DeviceContext& context) { context.Save(); });
}

int32_t vexa_DcRestore(intptr_t dc) {
  return Draw(dc, [](DeviceContext& context) { return context.Restore(); });
}

int32_t vexa_DcClipRect(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom) {
  return Draw(dc, [&](DeviceContext& context) { context.IntersectClipRect({left, top, right, bottom}); });
}

int32_t vexa_DcExcludeRect(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom) {
  return Draw(dc, [&](DeviceContext& context) { context.ExcludeClipRect({left, top, right, bottom}); });
}

int32_t vexa_DcTransform(intptr_t dc, double m11, double m12, double m21, double m22, double dx, double dy) {
  return Draw(dc, [&](DeviceContext& context) {
    Matrix matrix{m11, m12, m21, m22, dx, dy};
    if (!matrix.Invertible()) return false;
    context.ModifyWorldTransform(matrix.ToXForm(), kBeforeWhatIsSet);
    return true;
  });
}

}  // extern "C"
