// Ellipses, arcs and what is made of them: pages have no arcs, so all become cubic Bezier curves.
//
// Angles are counted counterclockwise as a page shows them. Where logical units count upward, a drawing's own
// counterclockwise runs the other way.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "pdf/device/ps_device.h"
#include "platform/graphics/matrix.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr double kQuarter = std::numbers::pi / 2;
constexpr double kCircle = std::numbers::pi * 2;
constexpr double kSmallestSweep = 0.0001;
constexpr int32_t kPenDrawsNothing = 11;  // raster mode

// The curves of one arc, in the coordinates of the page.
class ArcPath {
 public:
  ArcPath(double cx, double cy, double rx, double ry)
      : cx_(cx), cy_(cy), rx_(rx > 0 ? rx : 0.001), ry_(ry > 0 ? ry : 0.001) {}

  // Continues with a piece of at most a third of a circle.
  void Add(double start, double sweep) {
    // The curve around angle 0, then turned to its place.
    double c = std::cos(sweep / 2), s = std::sin(sweep / 2);
    double k = 4 * (1 - c) / 3;
    double x = c + k, y = s - k * c / s;
    double middle = start + sweep / 2;
    double cosine = std::cos(middle), sine = std::sin(middle);
    auto put = [&](double px, double py) {
      points_[count_++] = {cx_ + rx_ * (px * cosine - py * sine) + 0.001,
                           cy_ + ry_ * (px * sine + py * cosine) + 0.001};
    };
    if (count_ == 0) put(c, -s);
    put(x, -y);
    put(x, y);
    put(c, s);
  }

  // In quarters, and what remains.
  void AddQuarters(double start, double sweep) {
    double quarter = std::copysign(kQuarter, sweep);
    for (; std::abs(sweep) > kQuarter + kSmallestSweep; sweep -= quarter, start += quarter)
      Add(start, quarter);
    if (std::abs(sweep) >= kSmallestSweep) Add(start, sweep);
  }

  std::span<const PointF> Points() const { return {points_, count_}; }
  PointF Centre() const { return {cx_, cy_}; }

  // Arcs lie on whole units, as lines do, unless these are so coarse that the arc would lose its shape.
  void RoundToUnits(double pointsOfUnit) {
    constexpr double kCoarse = 0.25;
    if (pointsOfUnit >= kCoarse) return;
    const auto whole = [](PointF point) { return PointF{double(Round(point.x)), double(Round(point.y))}; };
    for (size_t i = 0; i < count_; ++i) points_[i] = whole(points_[i]);
    cx_ = Round(cx_);
    cy_ = Round(cy_);
  }

 private:
  double cx_, cy_, rx_, ry_;
  PointF points_[1 + 3 * 5];
  size_t count_ = 0;
};

double PointsOfUnit(const TQXXFORM& world) {
  const Matrix page = Matrix::From(world);
  return std::max(std::hypot(page.m11, page.m12), std::hypot(page.m21, page.m22));
}

// A dot of the page in the units of a drawing: boxes leave it out at their right and bottom. It is one of
// these units, unless a small picture is shown many times as large.
double DotInUnits(double pointsOfUnit) {
  constexpr double kCoarse = 1.5;
  return pointsOfUnit > kCoarse ? 1 / pointsOfUnit : 1;
}

// The arc of a box from the ray through one point to the ray through another.
ArcPath ArcBetween(TQXGenericPSDevice& device, double pointsOfUnit, const TQXRect& box, TQXPoint start,
                   TQXPoint end) {
  const double dot = DotInUnits(pointsOfUnit);
  bool up = device.Stack().fBottomUpY;
  double cx = (double(box.left) + box.right) / 2, cy = (double(box.top) + box.bottom) / 2;
  double rx = std::max((std::abs(double(box.left) - box.right) - dot) / 2, 1e-5);
  double ry = std::max((std::abs(double(box.top) - box.bottom) - dot) / 2, 1e-5);
  auto angle = [&](TQXPoint point) {
    double y = up ? point.y - cy : cy - point.y;
    return std::atan2(y * rx, (point.x - cx) * ry);
  };
  double first = angle(start);
  double sweep = start == end ? 0 : angle(end) - first;
  bool clockwise = device.DCData().fArcDirectionClockWise != up;
  if (clockwise) sweep = -sweep;
  if (sweep <= 0) sweep += kCircle;
  if (clockwise) sweep = -sweep;

  ArcPath path(cx, up ? device.ToPDFY(0) + cy : device.ToPDFY(0) - cy, rx, ry);
  int pieces = std::abs(sweep) < kQuarter - 1e-6 ? 1 : 3;
  for (int i = 0; i < pieces; ++i) path.Add(first + i * sweep / pieces, sweep / pieces);
  path.RoundToUnits(pointsOfUnit);
  return path;
}

void WritePlace(TQXPDFDeviceWorkBuffer& buffer, PointF point, std::string_view command) {
  buffer.AppendFloatXY(point.x);
  buffer.AppendFloatXY(point.y);
  buffer.Append(command);
}

// Without the point where they start.
void WriteCurves(TQXPDFDeviceWorkBuffer& buffer, const ArcPath& path) {
  for (size_t i = 1; i < path.Points().size(); ++i)
    WritePlace(buffer, path.Points()[i], i % 3 == 0 ? "c " : "");
}

}  // namespace

void TQXGenericPSDevice::Ellipse(int32_t x0, int32_t y0, int32_t x1, int32_t y1, bool filled) {
  PSStartGraphic(false);
  PSStartFigureCheck(true, true);
  const double cy = (double(y0) + y1) / 2, dot = DotInUnits(PointsOfUnit(FStack->World()));
  ArcPath path((double(x0) + x1) / 2, FStack->fBottomUpY ? CoordinateYOff + cy : CoordinateYOff - cy,
               (std::abs(double(x0) - x1) - dot) / 2, (std::abs(double(y0) - y1) - dot) / 2);
  path.AddQuarters(0, kCircle);
  WritePlace(*FBuffer, path.Points().front(), "m ");
  WriteCurves(*FBuffer, path);
  FBuffer->Append("h ");
  FNeedMoveTo = true;
  PSPaintIfNoPath(true, filled);
}

void TQXGenericPSDevice::RoundRect(int32_t X, int32_t Y, int32_t x1, int32_t y1, int32_t Width,
                                   int32_t height) {
  PSStartGraphic(false);
  PSStartFigureCheck(true, true);
  double left = std::min(X, x1), right = std::max(X, x1);
  double bottom = std::min(ToPDFY(Y), ToPDFY(y1)), top = std::max(ToPDFY(Y), ToPDFY(y1));
  // A quarter of the corner's ellipse: the corner begins two of them from the edge, its curve bends at one.
  const bool coarse = DotInUnits(PointsOfUnit(FStack->World())) < 1;
  const auto quarter = [&](double corner) { return coarse ? corner / 4 : std::trunc(corner / 4); };
  const double rw = quarter(std::min(std::abs(double(Width)), right - left));
  const double rh = quarter(std::min(std::abs(double(height)), top - bottom));
  auto point = [this](double x, double y, std::string_view command) {
    FBuffer->AppendFloatXY(x);
    FBuffer->AppendFloatXY(y);
    FBuffer->Append(command);
  };
  point(left + 2 * rw, top, "m ");
  point(right - 2 * rw, top, "l ");
  point(right - rw, top, {});
  point(right, top - rh, {});
  point(right, top - 2 * rh, "c ");
  point(right, bottom + 2 * rh, "l ");
  point(right, bottom + rh, {});
  point(right - rw, bottom, {});
  point(right - 2 * rw, bottom, "c ");
  point(left + 2 * rw, bottom, "l ");
  point(left + rw, bottom, {});
  point(left, bottom + rh, {});
  point(left, bottom + 2 * rh, "c ");
  point(left, top - 2 * rh, "l ");
  point(left, top - rh, {});
  point(left + rw, top, {});
  point(left + 2 * rw, top, "c ");
  FNeedMoveTo = true;
  PSPaintIfNoPath(true, true);
}

void TQXGenericPSDevice::Arc(int32_t x0, int32_t y0, int32_t x1, int32_t y1, int32_t start_x, int32_t start_y,
                             int32_t end_x, int32_t end_y, bool _to) {
  PSStartGraphic(false);
  ArcPath path =
      ArcBetween(*this, PointsOfUnit(FStack->World()), {x0, y0, x1, y1}, {start_x, start_y}, {end_x, end_y});
  bool draws = DCData().fROP2 != kPenDrawsNothing;
  if (draws) {
    PSStartFigureCheck(true, false);
    if (_to) CheckMove();
    WritePlace(*FBuffer, path.Points().front(), _to ? "l " : "m ");
    WriteCurves(*FBuffer, path);
  }
  if (_to) MoveBehind(path.Points().back().x, path.Points().back().y);
  FNeedMoveTo = !_to || !draws;
  if (draws) PSPaintIfNoPath(true, false);
}

void TQXGenericPSDevice::AngleArc(int32_t X, int32_t Y, uint32_t radius, float StartAngle, float SweepAngle) {
  if (!std::isfinite(StartAngle) || !std::isfinite(SweepAngle)) return;
  double turn = kCircle / 360;
  double start = std::fmod(double(StartAngle), 360) * turn;
  double sweep = std::clamp(double(SweepAngle), -360.0, 360.0) * turn;
  if (std::abs(sweep) < kSmallestSweep) return;
  PSStartGraphic(false);
  PSStartFigureCheck(true, false);
  double direction = FStack->fBottomUpY ? -1 : 1;
  ArcPath path(X, ToPDFY(Y), radius, radius);
  path.AddQuarters(start * direction, sweep * direction);
  path.RoundToUnits(PointsOfUnit(FStack->World()));
  CheckMove();
  WritePlace(*FBuffer, path.Points().front(), "l ");
  WriteCurves(*FBuffer, path);
  MoveBehind(path.Points().back().x, path.Points().back().y);
  PSPaintIfNoPath(true, false);
}

void TQXGenericPSDevice::Pie(int32_t x0, int32_t y0, int32_t x1, int32_t y1, int32_t start_x, int32_t start_y,
                             int32_t end_x, int32_t end_y) {
  PSStartGraphic(false);
  PSStartFigureCheck(true, true);
  ArcPath path =
      ArcBetween(*this, PointsOfUnit(FStack->World()), {x0, y0, x1, y1}, {start_x, start_y}, {end_x, end_y});
  const PointF centre = path.Centre();
  WritePlace(*FBuffer, centre, "m ");
  WritePlace(*FBuffer, path.Points().front(), "l ");
  WriteCurves(*FBuffer, path);
  WritePlace(*FBuffer, centre, "l ");
  FNeedMoveTo = true;
  PSPaintIfNoPath(true, true);
}

void TQXGenericPSDevice::Chord(int32_t x0, int32_t y0, int32_t x1, int32_t y1, int32_t start_x,
                               int32_t start_y, int32_t end_x, int32_t end_y) {
  PSStartGraphic(false);
  PSStartFigureCheck(true, true);
  ArcPath path =
      ArcBetween(*this, PointsOfUnit(FStack->World()), {x0, y0, x1, y1}, {start_x, start_y}, {end_x, end_y});
  WritePlace(*FBuffer, path.Points().front(), "m ");
  WriteCurves(*FBuffer, path);
  FBuffer->Append("h ");
  FNeedMoveTo = true;
  PSPaintIfNoPath(true, true);
}

void TQXGenericPSDevice::MoveBehind(double x, double y) {
  FCurrentXPos = Round(x);
  FCurrentYPos = FStack->fBottomUpY ? SubCoordinateYOff(Round(y)) : ToPDFY(Round(y));
  FNeedMoveTo = false;
}

}  // namespace vexa
