// PDF readers want the outlines of a font's own kind in files of their own kind, with other rules for codes.
// Turned into TrueType outlines, such a font can be cut down and shown like every other.
//
// A record of 'glyf' with all coordinates in 16 bits:
//   i16 contours, i16 left, bottom, right, top, u16 last point of each contour, u16 0 instructions,
//   a flag a point (1 on the curve), x distances, y distances
#include <algorithm>
#include <cmath>
#include <utility>

#include "pdf/fonts/font_program.h"
#include "pdf/fonts/subset.h"

namespace vexa {
namespace {

struct GlyphPoint {
  int32_t x, y;
  bool onCurve;
  bool SamePlace(const GlyphPoint& other) const { return x == other.x && y == other.y; }
};

class OutlineConverter {
 public:
  explicit OutlineConverter(const GlyphPath& path) {
    constexpr uint8_t kClose = 1, kMove = 6, kBezier = 4;
    for (size_t i = 0; i < path.points.size(); ++i) {
      const uint8_t type = path.types[i] & ~kClose;
      if (type == kMove) {
        EndContour();
        Add(path.points[i].x, -path.points[i].y, true);
      } else if (type == kBezier && i + 2 < path.points.size()) {
        AddCurve(path.points[i - 1], path.points[i], path.points[i + 1], path.points[i + 2]);
        i += 2;
      } else {
        Add(path.points[i].x, -path.points[i].y, true);
      }
    }
    EndContour();
  }

  // Empty for a blank.
  std::vector<uint8_t> Record(int16_t& left) const {
    std::vector<uint8_t> record;
    if (points.empty()) return record;
    const auto [lowX, highX] = std::minmax_element(points.begin(), points.end(),
                                                   [](const auto& a, const auto& b) { return a.x < b.x; });
    const auto [lowY, highY] = std::minmax_element(points.begin(), points.end(),
                                                   [](const auto& a, const auto& b) { return a.y < b.y; });
    left = static_cast<int16_t>(lowX->x);
    for (int32_t value : {static_cast<int32_t>(ends.size()), lowX->x, lowY->y, highX->x, highY->y})
      Append(record, value);
    for (size_t end : ends) Append(record, static_cast<int32_t>(end));
    Append(record, 0);
    for (const GlyphPoint& point : points) record.push_back(point.onCurve);
    int32_t last = 0;
    for (const GlyphPoint& point : points) Append(record, point.x - std::exchange(last, point.x));
    last = 0;
    for (const GlyphPoint& point : points) Append(record, point.y - std::exchange(last, point.y));
    return record;
  }

 private:
  static void Append(std::vector<uint8_t>& record, int32_t value) {
    AppendBig16(record, static_cast<uint32_t>(value));
  }
  void Add(double x, double y, bool onCurve) {
    points.push_back({static_cast<int32_t>(std::lround(x)), static_cast<int32_t>(std::lround(y)), onCurve});
  }

  void EndContour() {
    const size_t start = ends.empty() ? 0 : ends.back() + 1;
    // The way back to the first point is drawn by itself.
    if (points.size() > start + 1 && points.back().onCurve && points.back().SamePlace(points[start]))
      points.pop_back();
    if (points.size() > start) ends.push_back(points.size() - 1);
  }

  // Curves of the second degree, as many as keep within half a unit of the one of the third.
  void AddCurve(TQXPoint from, TQXPoint control1, TQXPoint control2, TQXPoint to) {
    constexpr double kTolerance = 0.5, kErrorFactor = 0.0481;  // sqrt(3) / 36
    const double x[] = {double(from.x), double(control1.x), double(control2.x), double(to.x)};
    const double y[] = {-double(from.y), -double(control1.y), -double(control2.y), -double(to.y)};
    const auto third = [](const double* c) { return c[3] - 3 * c[2] + 3 * c[1] - c[0]; };
    const double error = std::hypot(third(x), third(y)) * kErrorFactor;
    const int parts = std::clamp(static_cast<int>(std::ceil(std::cbrt(error / kTolerance))), 1, 16);
    const auto at = [](const double* c, double t) {
      const double u = 1 - t;
      return u * u * u * c[0] + 3 * u * u * t * c[1] + 3 * u * t * t * c[2] + t * t * t * c[3];
    };
    const auto slope = [](const double* c, double t) {
      const double u = 1 - t;
      return 3 * (u * u * (c[1] - c[0]) + 2 * u * t * (c[2] - c[1]) + t * t * (c[3] - c[2]));
    };
    const double step = 1.0 / parts;
    for (int i = 0; i < parts; ++i) {
      const double start = i * step, end = start + step;
      // The mean of the two points that the ends' directions ask for.
      const auto control = [&](const double* c) {
        return (at(c, start) + at(c, end)) / 2 + (slope(c, start) - slope(c, end)) * step / 4;
      };
      Add(control(x), control(y), false);
      Add(at(x, end), at(y, end), true);
    }
  }

  std::vector<GlyphPoint> points;
  std::vector<size_t> ends;
};

}  // namespace

std::vector<uint8_t> ConvertOutlines(const Font& font, const std::vector<bool>& used) {
  FontProgramWriter writer;
  for (size_t glyph = 0; glyph < used.size(); ++glyph) {
    std::vector<uint8_t> record;
    int16_t left = 0;
    uint16_t advance = 0;
    if (used[glyph]) {
      record = OutlineConverter(font.GlyphOutline(static_cast<uint16_t>(glyph))).Record(left);
      advance = static_cast<uint16_t>(font.GlyphAdvance(static_cast<uint16_t>(glyph)));
    }
    writer.Add(record, advance, left);
  }
  return writer.Finish(ReadFontTables(font.FontFile(), 0), true);
}

}  // namespace vexa
