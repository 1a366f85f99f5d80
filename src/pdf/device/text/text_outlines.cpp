// Texts as outlines: they look right in every reader, but are no text to it.

#include <algorithm>
#include <utility>

#include "pdf/device/text/text_call.h"
#include "pdf/fonts/joined_letters.h"
#include "platform/graphics/outline_text.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr int32_t kOutlineEm = 1000;

void Enclose(TQXRect& box, const GlyphPath& outline, TQXPoint origin) {
  for (const TQXPoint& point : outline.points) {
    const TQXPoint at{origin.x + point.x, origin.y - point.y};
    if (box == TQXRect()) box = {at.x, at.y, at.x, at.y};
    box = {std::min(box.left, at.x), std::max(box.top, at.y), std::max(box.right, at.x),
           std::min(box.bottom, at.y)};
  }
}

// How far above its origin the baseline of a Type 3 glyph lies.
int32_t BaselineOfGlyphs(const Font& font) {
  if (TextGlobals.GlobalOutlineOriginTop || !TextGlobals.GlobalOutlineOriginNone) return 0;
  return kOutlineEm - font.Metrics().tmAscent;
}

// A path that others paint has the units of the page. Points are whole numbers, so they are taken large and
// written small.
void JoinPath(TQXPDFDeviceWorkBuffer& buffer, const GlyphPath& outline, PointF origin, const Matrix& toPage) {
  constexpr double kFine = 100;  // two digits behind the point
  std::vector<TQXPoint> points;
  for (const TQXPoint& point : outline.points) {
    const PointF at = toPage.Map(origin.x + point.x, origin.y - point.y);
    points.push_back({Round(at.x * kFine), Round(at.y * kFine)});
  }
  TQXGenericPSDevice::PSWritePointPath(points, outline.types, buffer, 1 / kFine, -1 / kFine, 0, 0);
}

}  // namespace

int32_t TQXGenericPSDevice::RenderGlyphOutlines(std::u16string_view text, const LogFont& font,
                                                TQXPDFDeviceWorkBuffer& buffer) {
  LogFont request = font;
  request.lfHeight = -kOutlineEm;
  request.lfWidth = request.lfEscapement = request.lfOrientation = 0;
  const std::shared_ptr<const Font> face = Font::Create(request);
  const OutlineText outline = OutlineGlyphs(face, text, false);
  NoteMissing(outline.missing);
  const int32_t baseline = BaselineOfGlyphs(*face);
  int32_t width = 0;
  buffer.bbox = {};
  for (const OutlineText::Glyph& glyph : outline.glyphs) {
    if (glyph.index != kMissingGlyph) {
      const GlyphPath& path = outline.faces[glyph.face]->GlyphOutline(glyph.index);
      const TQXPoint origin{width + glyph.x, baseline + glyph.y};
      PSWritePointPath(path.points, path.types, buffer, 1, 1, origin.x, origin.y);
      Enclose(buffer.bbox, path, origin);
    }
    width += glyph.advance;
  }
  return width;
}

void TQXGenericPSDevice::NoteMissing(std::u32string_view letters) {
  for (char32_t letter : letters) FMissingLetters.insert(TypedLetter(letter));
}

void TQXTextCall::BeginOutlines(const Matrix& letters) {
  const double divisor = std::max(buffer.QuickZoomLevel, 1);
  buffer.QuickZoomLevel = 1;
  buffer.Append("q ");
  buffer.AppendFloats({letters.m11 / divisor, letters.m12 / divisor, letters.m21 / divisor,
                       letters.m22 / divisor, letters.dx / divisor, letters.dy / divisor},
                      7);
  buffer.Append(" cm ");
  buffer.AppendColor(state.fTextColor, device.FFontColor, qxsFillColor);
}

void TQXTextCall::AddMark(const Font& shown, const StackedMark& mark) {
  if (mark.glyph == kMissingGlyph) return;
  const GlyphPath& path = shown.GlyphOutline(mark.glyph);
  if (path.points.empty()) return;
  marks.push_back({device.PSLetterForm(path), {pen * kEm / (size * scaling) + mark.x, double(mark.y)}});
}

void TQXTextCall::DrawMarks() {
  if (marks.empty()) return;
  Matrix letters = Matrix::Scale(size * scaling / kOutlineEm, size / kOutlineEm).Then(frame);
  letters.dx = frame.dx;
  letters.dy = frame.dy;
  device.PSStartGraphic(false);
  Restored zoom(buffer.QuickZoomLevel);
  BeginOutlines(letters);
  TQXPoint moved;
  for (const auto& [form, place] : std::exchange(marks, {})) {
    const TQXPoint at{Round(place.x), Round(place.y)};
    buffer.Append("1 0 0 1 ");
    buffer.AppendInt(int64_t{at.x} - moved.x);
    buffer.AppendInt(int64_t{at.y} - moved.y);
    buffer.Append("cm" + form + " Do\n");
    moved = at;
  }
  buffer.Append("Q ");
}

void TQXTextCall::DrawOutlines(size_t from, size_t to) {
  const double unit = size * scaling / kOutlineEm;
  Matrix letters = Matrix::Scale(unit, size / kOutlineEm).Then(frame);
  const PointF start = frame.Map(pen, 0);
  letters.dx = start.x;
  letters.dy = start.y;

  const bool inPath = device.fPathLevel > 0;
  device.PSStartGraphic(false);
  const int32_t before = buffer.Pos();
  Restored zoom(buffer.QuickZoomLevel);
  if (!inPath) BeginOutlines(letters);

  bool drawn = false, referred = false;
  double x = 0;
  PointF moved;
  const auto add = [&](const Font& shown, uint16_t glyph, PointF at) {
    if (glyph == kMissingGlyph) return;
    const GlyphPath& path = shown.GlyphOutline(glyph);
    if (path.points.empty()) return;
    if (const std::string form = inPath ? std::string() : device.PSLetterForm(path); !form.empty()) {
      buffer.AppendFloats({1, 0, 0, 1, at.x - moved.x, at.y - moved.y}, 2);
      moved = at;
      buffer.Append(" cm " + form + " Do ");
      referred = true;
      return;
    }
    drawn = true;
    if (inPath)
      JoinPath(buffer, path, at, letters);
    else
      TQXGenericPSDevice::PSWritePointPath(path.points, path.types, buffer, 1, 1, at.x, at.y);
  };
  const auto measured = [&](size_t i) { return advances.empty() ? 0 : advances[i] / unit; };

  if (options & kTextGlyphIndex) {
    for (size_t i = from; i < to; ++i) {
      add(*font, text[i], {x, 0});
      x += advances.empty() ? font->GlyphAdvance(text[i]) : measured(i);
    }
  } else {
    // Simulated italic has its slant in the frame already.
    const auto& selected = font->Request().lfItalic == state.fFontData.lfItalic ? font : device.TextFace();
    const std::u16string_view part = text.substr(from, to - from);
    const bool ordered = text.data() == room.visual.data();
    const OutlineText outline = ordered ? OutlineOrderedGlyphs(selected, part)
                                        : OutlineGlyphs(selected, part, options & kTextRightToLeft);
    device.NoteMissing(outline.missing);
    for (const OutlineText::Glyph& glyph : outline.glyphs) {
      add(*outline.faces[glyph.face], glyph.index, {x + glyph.x, double(glyph.y)});
      const size_t i = from + glyph.unit;
      const bool pair = IsHighSurrogate(text[i]) && i + 1 < to;
      x += advances.empty() ? glyph.advance : measured(i) + (pair ? measured(i + 1) : 0);
    }
  }
  pen += x * unit;

  if (inPath) {
    if (drawn) device.FNeedStrokeFill = true;
  } else if (drawn || referred) {
    buffer.Append(drawn ? "f\nQ " : "Q\n");
  } else {
    buffer.SetPos(before);
  }
}

}  // namespace vexa
