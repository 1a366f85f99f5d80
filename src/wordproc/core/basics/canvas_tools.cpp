#include "wordproc/core/basics/canvas_tools.h"

#include <cmath>

#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

uint8_t Between(uint8_t from, uint8_t to, int64_t step, int64_t steps) {
  return static_cast<uint8_t>(from + (to - from) * step / steps);
}

}  // namespace

void QXGradientFill(DeviceContext& dc, const TQXRect& rect, Colour from, Colour to, bool horizontal) {
  from = ColourToRgb(from);
  to = ColourToRgb(to);
  const int64_t first = horizontal ? rect.left : rect.top;
  const int64_t steps = (horizontal ? rect.right : rect.bottom) - first;
  auto colourAt = [&](int64_t step) {
    return Rgb(Between(RedOf(from), RedOf(to), step, steps), Between(GreenOf(from), GreenOf(to), step, steps),
               Between(BlueOf(from), BlueOf(to), step, steps));
  };

  // Lines of one colour are one rectangle: at printer resolution they are many.
  for (int64_t start = 0, end; start < steps; start = end) {
    const Colour colour = colourAt(start + 1);
    for (end = start + 1; end < steps && colourAt(end + 1) == colour;) ++end;
    TQXRect band = rect;
    (horizontal ? band.left : band.top) = static_cast<int32_t>(first + start);
    (horizontal ? band.right : band.bottom) = static_cast<int32_t>(first + end);
    dc.FillRect(band, colour);
  }
}

void QXTileGraphic(TCanvas& canvas, const TQXRect& rect, const TPicture& picture, double zoom) {
  if (picture.Empty()) return;
  const bool natural = std::abs(zoom - 1) < 0.01;
  const int32_t width = natural ? picture.Width() : Round(picture.Width() * zoom);
  const int32_t height = natural ? picture.Height() : Round(picture.Height() * zoom);
  for (int64_t y = rect.top; y < rect.bottom; y += std::max(height, 1))
    for (int64_t x = rect.left; x < rect.right; x += std::max(width, 1)) {
      const auto left = static_cast<int32_t>(x), top = static_cast<int32_t>(y);
      if (natural)
        canvas.Draw(left, top, picture);
      else
        canvas.StretchDraw({left, top, left + width, top + height}, picture);
    }
}

void QXDrawRectFrame(TCanvas& canvas, int32_t x, int32_t y, int32_t width, int32_t height, int32_t penWidth,
                     Colour colour) {
  QXKeep pen(canvas.Pen());
  QXKeep brush(canvas.Brush());
  canvas.Pen().SetStyle(PenStyle::Solid);
  canvas.Pen().SetWidth(penWidth);
  canvas.Pen().SetColour(colour);
  canvas.Brush().SetStyle(TBrushStyle::Clear);
  canvas.Rectangle(x, y, x + width, y + height);
}

void QXDrawDashes(DeviceContext& dc, const QXDashedLine& line) {
  dc.SelectPen({.style = line.dashes.empty() ? PenStyle::Solid : PenStyle::User,
                .width = line.width,
                .colour = line.colour,
                .cap = line.cap,
                .geometric = true,
                .dashes = line.dashes});
  dc.MoveTo(line.from.x, line.from.y);
  dc.LineTo(line.to.x, line.to.y);
}

void QXPaintPatternLine(TCanvas& canvas, int32_t resolution, TQXPoint start, TQXPoint end, int32_t divisor,
                        QXLinePattern pattern) {
  const double dx = double(end.x) - start.x, dy = double(end.y) - start.y;
  const double length = std::hypot(dx, dy);
  if (length == 0) return;
  const double step = std::max(2.0, double(resolution) / std::max(divisor, 1));
  const int32_t steps = Round(length / step);
  const int32_t gap = divisor <= 16 ? 1 : divisor <= 32 ? 2 : 3;
  auto pointAt = [&](int32_t i) {
    const double part = std::min(i * step / length, 1.0);
    return TQXPoint{Round(start.x + part * dx), Round(start.y + part * dy)};
  };

  bool dash = pattern == QXLinePattern::Dashed;
  for (int32_t i = 0; i <= steps;) {
    if (pattern == QXLinePattern::DashDot) dash = !dash;
    const TQXPoint from = pointAt(i++);
    const TQXPoint to = dash ? pointAt(i) : TQXPoint{from.x + 1, from.y + 1};
    if (from != to) {
      canvas.MoveTo(from.x, from.y);
      canvas.LineTo(to.x, to.y);
    }
    if (dash) i += gap;
  }
}

}  // namespace vexa
