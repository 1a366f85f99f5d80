/*
 * Draws on a DeviceContext with a pen, a brush and a font that the canvas holds itself. Shape and
 * Text select these into the context anew before each operation they run, so what counts is their
 * state at that moment. Shapes take pen and brush, texts take brush and font, while pixels,
 * bitmaps and pictures go to the context without any selection. The context keeps what was
 * selected last.
 */
#include "platform/canvas/canvas.h"

#include "platform/playback/metafile.h"

namespace vexa {

TCanvas::TCanvas(DeviceContext& context) : context_(context) {
  font_.SetPixelsPerInch(context.DotsPerInch().y);
  font_.SetSize(10);
}

void TCanvas::SelectPen() {
  vexa::Pen pen;
  pen.style = pen_.Style();
  pen.width = pen_.Width();
  pen.colour = pen_.Colour();
  context_.SelectPen(pen);
  context_.SetRasterMode(pen_.Mode());
}

void TCanvas::SelectBrush() {
  vexa::Brush brush;
  TBrushStyle style = brush_.Style();
  brush.colour = brush_.Colour();
  if (style == TBrushStyle::Clear) {
    brush.style = BrushStyle::Clear;
  } else if (style != TBrushStyle::Solid) {
    brush.style = BrushStyle::Hatched;
    // Horizontal becomes 0, the style after it 1 and so on, so both enumerations must list the
    // hatches in the same order.
    brush.hatch = static_cast<Hatch>(static_cast<int>(style) - static_cast<int>(TBrushStyle::Horizontal));
  }
  context_.SelectBrush(brush);
  // Gaps of texts and lines are filled with a solid brush only.
  bool solid = brush.style == BrushStyle::Solid;
  context_.SetOpaque(solid);
  context_.SetBackColour(solid ? brush.colour : 0xFFFFFF);
}

void TCanvas::SelectFont() {
  context_.SelectFont(font_.Request());
  context_.SetTextColour(font_.Colour());
}

// The operation runs before this returns, so the lambdas may capture the caller's arguments by
// reference.
template <class Operation>
void TCanvas::Shape(Operation operation) {
  SelectPen();
  SelectBrush();
  operation();
}

// Texts need the brush too, since SelectBrush sets whether their background is filled and in which
// colour.
template <class Operation>
void TCanvas::Text(Operation operation) {
  SelectBrush();
  SelectFont();
  operation();
}

void TCanvas::LineTo(int32_t x, int32_t y) {
  Shape([&] { context_.LineTo(x, y); });
}

void TCanvas::Polyline(std::span<const TQXPoint> points) {
  Shape([&] { context_.Polyline(points); });
}

void TCanvas::Polygon(std::span<const TQXPoint> points) {
  Shape([&] { context_.Polygon(points); });
}

void TCanvas::Rectangle(int32_t left, int32_t top, int32_t right, int32_t bottom) {
  Shape([&] { context_.Rectangle({left, top, right, bottom}); });
}

void TCanvas::RoundRect(const TQXRect& rect, int32_t cornerWidth, int32_t cornerHeight) {
  Shape([&] { context_.RoundRect(rect, cornerWidth, cornerHeight); });
}

void TCanvas::Ellipse(const TQXRect& box) {
  Shape([&] { context_.Ellipse(box); });
}

void TCanvas::FillRect(const TQXRect& rect) {
  Shape([&] { context_.FillRect(rect); });
}

void TCanvas::SetPixel(int32_t x, int32_t y, vexa::Colour colour) {
  context_.SetPixel(x, y, ColourToRgb(colour));
}

void TCanvas::TextOut(int32_t x, int32_t y, std::u16string_view text) {
  Text([&] { context_.TextOut(x, y, text); });
}

void TCanvas::TextOut(int32_t x, int32_t y, std::u16string_view text, std::span<const int32_t> advances,
                      const TQXRect* clip) {
  // Without a clip rectangle the option has to be off as well, since the pointer handed on is then
  // null.
  Text([&] { context_.ExtTextOut(x, y, clip ? uint32_t{kTextClipped} : 0, clip, text, advances); });
}

void TCanvas::ExtTextOut(int32_t x, int32_t y, uint32_t options, std::u16string_view text,
                         std::span<const int32_t> advances) {
  Text([&] { context_.ExtTextOut(x, y, options, nullptr, text, advances); });
}

void TCanvas::PaintPath(bool stroke, bool fill) {
  Shape([&] { context_.PaintPath(stroke, fill); });
}

TQXSize TCanvas::TextExtent(std::u16string_view text) {
  // Measuring needs just the font, so pen, brush and background stay as they were.
  SelectFont();
  return context_.TextExtent(text);
}

void TCanvas::Draw(int32_t x, int32_t y, const TPicture& picture) {
  StretchDraw({x, y, x + picture.Width(), y + picture.Height()}, picture);
}

void TCanvas::StretchDraw(const TQXRect& rect, const TPicture& picture) {
  if (picture.Empty()) return;
  // Metafiles are played into the rectangle, while pictures of other kinds are stretched as
  // bitmaps.
  switch (picture.Kind()) {
    case ImageKind::Emf:
    case ImageKind::Wmf: PlayOn(context_, picture.Bytes(), rect); break;
    default: context_.StretchBitmap(rect, picture.Bitmap());
  }
}

void TCanvas::Draw(int32_t x, int32_t y, const TBitmap& bitmap) {
  context_.DrawBitmap(x, y, bitmap);
}

void TCanvas::StretchDraw(const TQXRect& rect, const TBitmap& bitmap) {
  context_.StretchBitmap(rect, bitmap);
}

void TCanvas::CopyRect(const TQXRect& target, const TBitmap& source, const TQXRect& part) {
  // A part given backwards turns the target round.
  TQXRect to = target, from = part;
  // Each axis is put in order on its own. A part from 10 to 0 with a target from 0 to 20 becomes 0
  // to 10 with a target from 20 to 0, so the copy is still mirrored.
  if (from.left > from.right) {
    std::swap(from.left, from.right);
    std::swap(to.left, to.right);
  }
  if (from.top > from.bottom) {
    std::swap(from.top, from.bottom);
    std::swap(to.top, to.bottom);
  }
  context_.TransferBitmap(to, source, from, kRasterCopy);
}

}  // namespace vexa
