// The drawing operations of a device context that come down to lines, curves and fills.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/graphics/device_context.h"
#include "platform/graphics/region.h"
#include "platform/graphics/text_layout.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// A rectangle as a centre and two radii, in logical units.
struct Oval {
  PointF centre;
  double radiusX, radiusY;
};

double Angle(const Oval& oval, TQXPoint towards) {
  double x = (towards.x - oval.centre.x) / std::max(oval.radiusX, 1e-9);
  double y = (towards.y - oval.centre.y) / std::max(oval.radiusY, 1e-9);
  return x == 0 && y == 0 ? 0 : std::atan2(-y, x);
}

}  // namespace

void DeviceContext::PaintOrCollect(const Path& path, bool stroke, bool fill) {
  if (inPath_) {
    path_.Append(path);
    return;
  }
  stroke = stroke && state_.pen.style != PenStyle::Clear;
  fill = fill && state_.brush.style != BrushStyle::Clear;
  if ((stroke || fill) && state_.rasterMode != kDrawNothing) Paint(path, stroke, fill);
}

void DeviceContext::ContinuePath(Path& path) {
  PointF at = ToDevice().Map(state_.position.x, state_.position.y);
  if (!path.HasCurrent() || path.Current() != at) path.MoveTo(at);
}

void DeviceContext::MoveTo(int32_t x, int32_t y) {
  state_.position = {x, y};
  if (inPath_) path_.MoveTo(ToDevice().Map(x, y));
}

void DeviceContext::LineTo(int32_t x, int32_t y) {
  TQXPoint end{x, y};
  Extend({&end, 1}, false);
}

void DeviceContext::PolylineTo(std::span<const TQXPoint> points) {
  Extend(points, false);
}

void DeviceContext::PolyBezierTo(std::span<const TQXPoint> points) {
  Extend(points.first(points.size() / 3 * 3), true);
}

// From the current point on, which moves to the end.
void DeviceContext::Extend(std::span<const TQXPoint> points, bool curves) {
  if (points.empty()) return;
  Path own;
  Path& path = inPath_ ? path_ : own;
  ContinuePath(path);
  auto at = [&](size_t i) { return ToDevice().Map(points[i].x, points[i].y); };
  for (size_t i = 0; i < points.size(); i += curves ? 3 : 1) {
    if (curves)
      path.CurveTo(at(i), at(i + 1), at(i + 2));
    else
      path.LineTo(at(i));
  }
  state_.position = points.back();
  if (!inPath_) PaintOrCollect(own, true, false);
}

// One figure for each count.
Path DeviceContext::Figures(std::span<const TQXPoint> points, std::span<const uint32_t> counts,
                            bool closed) const {
  Path path;
  for (uint32_t count : counts) {
    if (count > points.size()) break;
    for (uint32_t i = 0; i < count; ++i) {
      PointF p = ToDevice().Map(points[i].x, points[i].y);
      i == 0 ? path.MoveTo(p) : path.LineTo(p);
    }
    if (closed) path.Close();
    points = points.subspan(count);
  }
  return path;
}

void DeviceContext::Polyline(std::span<const TQXPoint> points) {
  auto count = static_cast<uint32_t>(points.size());
  DeviceContext::PolyPolyline(points, {&count, 1});
}

void DeviceContext::PolyPolyline(std::span<const TQXPoint> points, std::span<const uint32_t> counts) {
  PaintOrCollect(Figures(points, counts, false), true, false);
}

void DeviceContext::PolyBezier(std::span<const TQXPoint> points) {
  if (points.size() < 4) return;
  Path path;
  auto at = [&](size_t i) { return ToDevice().Map(points[i].x, points[i].y); };
  path.MoveTo(at(0));
  for (size_t i = 1; i + 2 < points.size(); i += 3) path.CurveTo(at(i), at(i + 1), at(i + 2));
  PaintOrCollect(path, true, false);
}

void DeviceContext::PolyDraw(std::span<const TQXPoint> points, std::span<const uint8_t> types) {
  Path own;
  Path& path = inPath_ ? path_ : own;
  auto at = [&](size_t i) { return ToDevice().Map(points[i].x, points[i].y); };
  size_t count = std::min(points.size(), types.size());
  for (size_t i = 0; i < count; ++i) {
    uint8_t kind = types[i] & ~kPointCloses;
    if (kind == kPointMove) {
      path.MoveTo(at(i));
    } else if (kind == kPointLine) {
      ContinuePath(path);
      path.LineTo(at(i));
    } else if (kind == kPointBezier && i + 2 < count) {
      ContinuePath(path);
      path.CurveTo(at(i), at(i + 1), at(i + 2));
      i += 2;
    } else {
      break;
    }
    state_.position = points[i];
    if (types[i] & kPointCloses) path.Close();
  }
  if (!inPath_) PaintOrCollect(own, true, false);
}

// The lines of a shape run inside its rectangle: one device pixel short of the right and bottom edge, and
// half a thick pen further in when the pen asks for it.
RectF DeviceContext::LineBox(const TQXRect& rect) const {
  RectF box{double(std::min(rect.left, rect.right)), double(std::min(rect.top, rect.bottom)),
            double(std::max(rect.left, rect.right)), double(std::max(rect.top, rect.bottom))};
  if (state_.pen.style == PenStyle::Clear) return box;
  const Matrix& m = ToDevice();
  double pixelX = 1 / std::max(std::hypot(m.m11, m.m12), 1e-9);
  double pixelY = 1 / std::max(std::hypot(m.m21, m.m22), 1e-9);
  // Which edges are the right and bottom ones is seen on the device.
  if (!state_.wholeEdges) {
    (m.m11 + m.m12 < 0 ? box.left : box.right) += m.m11 + m.m12 < 0 ? pixelX : -pixelX;
    (m.m21 + m.m22 < 0 ? box.top : box.bottom) += m.m21 + m.m22 < 0 ? pixelY : -pixelY;
  }
  if (state_.pen.style == PenStyle::InsideFrame) {
    double insetX = std::max(state_.pen.width - pixelX, 0.0) / 2,
           insetY = std::max(state_.pen.width - pixelY, 0.0) / 2;
    box = {box.left + insetX, box.top + insetY, box.right - insetX, box.bottom - insetY};
  }
  box.right = std::max(box.left, box.right);
  box.bottom = std::max(box.top, box.bottom);
  return box;
}

void DeviceContext::Polygon(std::span<const TQXPoint> points) {
  auto count = static_cast<uint32_t>(points.size());
  DeviceContext::PolyPolygon(points, {&count, 1});
}

void DeviceContext::PolyPolygon(std::span<const TQXPoint> points, std::span<const uint32_t> counts) {
  PaintOrCollect(Figures(points, counts, true), true, true);
}

void DeviceContext::Rectangle(const TQXRect& rect) {
  if (rect.left == rect.right || rect.top == rect.bottom) return;
  Path path;
  path.Rectangle(ToDevice(), LineBox(rect));
  PaintOrCollect(path, true, true);
}

void DeviceContext::RoundRect(const TQXRect& rect, int32_t cornerWidth, int32_t cornerHeight) {
  if (cornerWidth == 0 || cornerHeight == 0) return DeviceContext::Rectangle(rect);
  if (rect.left == rect.right || rect.top == rect.bottom) return;
  RectF b = LineBox(rect);
  double rx = std::min(std::abs(double(cornerWidth)), b.right - b.left) / 2;
  double ry = std::min(std::abs(double(cornerHeight)), b.bottom - b.top) / 2;
  constexpr double kQuarter = std::numbers::pi / 2;
  Path path;
  path.Arc(ToDevice(), {b.right - rx, b.top + ry}, rx, ry, 0, kQuarter, false);
  path.Arc(ToDevice(), {b.left + rx, b.top + ry}, rx, ry, kQuarter, kQuarter, true);
  path.Arc(ToDevice(), {b.left + rx, b.bottom - ry}, rx, ry, 2 * kQuarter, kQuarter, true);
  path.Arc(ToDevice(), {b.right - rx, b.bottom - ry}, rx, ry, 3 * kQuarter, kQuarter, true);
  path.Close();
  PaintOrCollect(path, true, true);
}

void DeviceContext::Ellipse(const TQXRect& box) {
  if (box.left == box.right || box.top == box.bottom) return;
  RectF b = LineBox(box);
  Path path;
  path.Ellipse(ToDevice(), {(b.left + b.right) / 2, (b.top + b.bottom) / 2}, (b.right - b.left) / 2,
               (b.bottom - b.top) / 2);
  PaintOrCollect(path, true, true);
}

// Turns as logical units see it: the other way on a page that counts them upward. Answers the end of the arc.
TQXPoint DeviceContext::AppendArc(Path& path, const TQXRect& box, TQXPoint start, TQXPoint end,
                                  bool connect) const {
  RectF b = LineBox(box);
  Oval oval{{(b.left + b.right) / 2, (b.top + b.bottom) / 2}, (b.right - b.left) / 2, (b.bottom - b.top) / 2};
  const bool clockwise = state_.arcClockwise;
  double from = Angle(oval, start), to = Angle(oval, end);
  constexpr double kTurn = 2 * std::numbers::pi;
  double sweep = clockwise ? from - to : to - from;
  while (sweep <= 1e-9) sweep += kTurn;
  if (clockwise) sweep = -sweep;
  path.Arc(ToDevice(), oval.centre, oval.radiusX, oval.radiusY, from, sweep, connect);
  return {Round(oval.centre.x + oval.radiusX * std::cos(to)),
          Round(oval.centre.y - oval.radiusY * std::sin(to))};
}

void DeviceContext::Arc(const TQXRect& box, TQXPoint start, TQXPoint end) {
  Path path;
  AppendArc(path, box, start, end, false);
  PaintOrCollect(path, true, false);
}

void DeviceContext::ArcTo(const TQXRect& box, TQXPoint start, TQXPoint end) {
  Path own;
  Path& path = inPath_ ? path_ : own;
  ContinuePath(path);
  state_.position = AppendArc(path, box, start, end, true);
  if (!inPath_) PaintOrCollect(own, true, false);
}

TQXPoint DeviceContext::AppendAngleArc(Path& path, TQXPoint centre, uint32_t radius, float startAngle,
                                       float sweepAngle) const {
  if (!std::isfinite(startAngle) || !std::isfinite(sweepAngle)) return state_.position;
  double start = std::fmod(startAngle, 360.0) / 180 * std::numbers::pi;
  double sweep = std::clamp<double>(sweepAngle, -360, 360) / 180 * std::numbers::pi;
  path.Arc(ToDevice(), {double(centre.x), double(centre.y)}, radius, radius, start, sweep, true);
  return {Round(centre.x + radius * std::cos(start + sweep)),
          Round(centre.y - radius * std::sin(start + sweep))};
}

void DeviceContext::AngleArc(TQXPoint centre, uint32_t radius, float startAngle, float sweepAngle) {
  Path own;
  Path& path = inPath_ ? path_ : own;
  ContinuePath(path);
  state_.position = AppendAngleArc(path, centre, radius, startAngle, sweepAngle);
  if (!inPath_) PaintOrCollect(own, true, false);
}

void DeviceContext::Chord(const TQXRect& box, TQXPoint start, TQXPoint end) {
  Path path;
  AppendArc(path, box, start, end, false);
  path.Close();
  PaintOrCollect(path, true, true);
}

void DeviceContext::Pie(const TQXRect& box, TQXPoint start, TQXPoint end) {
  RectF b = LineBox(box);
  Path path;
  path.MoveTo(ToDevice().Map((b.left + b.right) / 2, (b.top + b.bottom) / 2));
  AppendArc(path, box, start, end, true);
  path.Close();
  PaintOrCollect(path, true, true);
}

void DeviceContext::FillRect(const TQXRect& rect, Colour colour) {
  struct KeepBrush {
    Brush& brush;
    Brush kept = std::move(brush);
    ~KeepBrush() { brush = std::move(kept); }
  } keep{state_.brush};
  SelectBrush({BrushStyle::Solid, colour, {}, {}, false});
  PatternFill(rect, kRasterBrush);
}

void DeviceContext::PatternFill(const TQXRect&, uint32_t) {}

void DeviceContext::FillRegion(std::span<const TQXRect> rects) {
  for (const TQXRect& rect : rects) PatternFill(rect, kRasterBrush);
}

void DeviceContext::FrameRegion(std::span<const TQXRect> rects, int32_t width, int32_t height) {
  FillRegion(Region(rects).Frame(width, height).Rects());
}

void DeviceContext::InvertRegion(std::span<const TQXRect> rects) {
  for (const TQXRect& rect : rects) PatternFill(rect, kRasterFlip);
}

void DeviceContext::GradientFill(std::span<const GradientVertex>, std::span<const uint32_t>, GradientMode) {}
void DeviceContext::SetPixel(int32_t, int32_t, Colour) {}
void DeviceContext::FloodFill(int32_t, int32_t, Colour, bool) {}
void DeviceContext::TransferBitmap(const TQXRect&, const TBitmap&, const TQXRect&, uint32_t) {}
void DeviceContext::AlphaBlend(const TQXRect&, const TBitmap&, const TQXRect&, uint8_t) {}
void DeviceContext::TransparentTransfer(const TQXRect&, const TBitmap&, const TQXRect&, Colour) {}
void DeviceContext::Comment(std::span<const uint8_t>) {}

void DeviceContext::DrawBitmap(int32_t x, int32_t y, const TBitmap& bitmap) {
  StretchBitmap({x, y, x + bitmap.Width(), y + bitmap.Height()}, bitmap);
}

void DeviceContext::StretchBitmap(const TQXRect& target, const TBitmap& bitmap) {
  TQXRect all{0, 0, bitmap.Width(), bitmap.Height()};
  if (bitmap.HasAlpha())
    AlphaBlend(target, bitmap, all, 255);
  else
    TransferBitmap(target, bitmap, all, kRasterCopy);
}

}  // namespace vexa
