#include "platform/graphics/snapping.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace vexa {
namespace {

constexpr double kLevel = 0.05;  // pixels that an edge may rise and still count as level

struct Shift {
  double x = 0, y = 0;
  bool hasX = false, hasY = false;
};

// Whether two neighbours among the edges would come much nearer or farther apart.
bool Distorts(std::vector<double>& edges) {
  std::sort(edges.begin(), edges.end());
  for (size_t i = 1; i < edges.size(); ++i) {
    const double gap = edges[i] - edges[i - 1];
    if (gap >= kLevel && std::abs(std::round(edges[i]) - std::round(edges[i - 1]) - gap) > gap / 2)
      return true;
  }
  return false;
}

Path Snap(const Path& path, double offset, bool isArea) {
  const std::vector<PointF>& points = path.Points();
  std::vector<double> upright, level;  // where the edges of an area lie
  std::vector<Shift> shifts(points.size());
  auto snap = [&](size_t from, size_t to) {
    const PointF &a = points[from], &b = points[to];
    for (size_t i : {from, to}) {
      // Both ends of an edge go to the same place, though they may differ a little.
      if (std::abs(a.y - b.y) < kLevel && !shifts[i].hasY) {
        shifts[i].y = std::round(a.y) - points[i].y;
        shifts[i].hasY = true;
        if (isArea) level.push_back(a.y);
      }
      if (std::abs(a.x - b.x) < kLevel && !shifts[i].hasX) {
        shifts[i].x = std::round(a.x) - points[i].x;
        shifts[i].hasX = true;
        if (isArea) upright.push_back(a.x);
      }
    }
  };
  size_t next = 0, figure = 0;
  for (Path::Step step : path.Steps()) {
    switch (step) {
      case Path::Step::Move: figure = next++; break;
      case Path::Step::Line:
        snap(next - 1, next);
        ++next;
        break;
      case Path::Step::Curve: next += 3; break;
      case Path::Step::Close:
        if (next - 1 > figure) snap(next - 1, figure);
        break;
    }
  }
  if (Distorts(upright))
    for (Shift& shift : shifts) shift.x = 0;
  if (Distorts(level))
    for (Shift& shift : shifts) shift.y = 0;

  Path result;
  next = 0;
  auto at = [&](size_t i, const Shift& by) {
    return PointF{points[i].x + by.x + offset, points[i].y + by.y + offset};
  };
  for (Path::Step step : path.Steps()) {
    switch (step) {
      case Path::Step::Move:
        result.MoveTo(at(next, shifts[next]));
        ++next;
        break;
      case Path::Step::Line:
        result.LineTo(at(next, shifts[next]));
        ++next;
        break;
      case Path::Step::Curve: {
        // The controls go with the ends that they belong to.
        Shift start = next > 0 ? shifts[next - 1] : Shift{};
        result.CurveTo(at(next, start), at(next + 1, shifts[next + 2]), at(next + 2, shifts[next + 2]));
        next += 3;
        break;
      }
      case Path::Step::Close: result.Close(); break;
    }
  }
  return result;
}

}  // namespace

Path SnapLines(const Path& path, double offset) {
  return Snap(path, offset, false);
}
Path SnapArea(const Path& path) {
  return Snap(path, 0, true);
}

Path WithoutLastPixels(const Path& path) {
  Path result;
  const std::vector<Path::Step>& steps = path.Steps();
  const PointF* p = path.Points().data();
  for (size_t i = 0; i < steps.size(); ++i) {
    switch (steps[i]) {
      case Path::Step::Move: result.MoveTo(*p++); break;
      case Path::Step::Line: {
        PointF end = *p++;
        if (i + 1 == steps.size() || steps[i + 1] == Path::Step::Move) {
          PointF from = result.Current();
          double length = std::max(std::abs(end.x - from.x), std::abs(end.y - from.y));
          // A line of one pixel keeps a trace of its length, or its ends would not be painted either.
          constexpr double kTrace = 1.0 / 256;
          double keep = length > 1 + kTrace ? (length - 1) / length : 0;
          end = keep > 0     ? PointF{from.x + (end.x - from.x) * keep, from.y + (end.y - from.y) * keep}
                : length > 0 ? PointF{from.x + kTrace, from.y}
                             : from;
        }
        result.LineTo(end);
        break;
      }
      case Path::Step::Curve:
        result.CurveTo(p[0], p[1], p[2]);
        p += 3;
        break;
      case Path::Step::Close: result.Close(); break;
    }
  }
  return result;
}

}  // namespace vexa
