/*
 * Gives a path's contours directions that let it share one nonzero path with others. The text is
 * parsed into points and segment sizes, signed areas and nesting decide which contours to reverse,
 * and the result is written out again. A nonzero path that already has a total area of 0 or more
 * comes back unchanged.
 */
#include "pdf/device/state/clip_union.h"

#include <algorithm>
#include <charconv>
#include <string_view>
#include <vector>

#include "pdf/device/state/work_buffer.h"
#include "platform/graphics/matrix.h"

namespace vexa {
namespace {

// Its points in order, with those that bend curves, and for each segment how many it has.
struct Contour {
  std::vector<PointF> points;
  std::vector<uint8_t> segments;

  // Twice of it; above 0 for one that runs to the left.
  double Area() const {
    // Shoelace sum, closed from the last point to the first: (0,0) (1,0) (1,1) (0,1) gives 2.
    // Points that bend curves count as corners, so curves are only approximated.
    double sum = 0;
    PointF last = points.back();
    for (const PointF& point : points) {
      sum += last.x * point.y - point.x * last.y;
      last = point;
    }
    return sum;
  }

  bool Surrounds(const PointF& place) const {
    bool inside = false;
    PointF last = points.back();
    for (const PointF& point : points) {
      // Counts the edges crossed to the right of the place; an odd number means inside. The first
      // test also rules out level edges, so the division is never by zero.
      if ((point.y > place.y) != (last.y > place.y) &&
          place.x < (last.x - point.x) * (place.y - point.y) / (last.y - point.y) + point.x)
        inside = !inside;
      last = point;
    }
    return inside;
  }

  void TurnRound() {
    std::ranges::reverse(points);
    // Must turn with the points: sizes 1, 3 become 3, 1, or a curve would take the points of a
    // line.
    std::ranges::reverse(segments);
  }
};

std::vector<Contour> ReadContours(std::string_view path) {
  std::vector<Contour> contours;
  std::vector<double> numbers;
  for (const char *at = path.data(), *last = at + path.size(); at < last;) {
    double number = 0;
    if (const auto read = std::from_chars(at, last, number); read.ptr != at) {
      numbers.push_back(number);
      at = read.ptr;
      continue;
    }
    const char command = *at++;
    const size_t points = command == 'm' || command == 'l' ? 1 : command == 'c' ? 3 : 0;
    // Spaces and "h" also end up here and leave the numbers waiting for their command. "re" is not
    // understood, so rectangles must arrive as lines.
    if (points == 0 || numbers.size() < 2 * points) continue;
    if (command == 'm' || contours.empty()) contours.emplace_back();
    Contour& contour = contours.back();
    for (size_t i = 0; i < points; ++i) contour.points.push_back({numbers[2 * i], numbers[2 * i + 1]});
    // The point of an "m" only opens the contour and is no segment.
    if (contour.points.size() > 1) contour.segments.push_back(static_cast<uint8_t>(points));
    numbers.clear();
  }
  return contours;
}

}  // namespace

std::string WoundToTheLeft(const std::string& path, bool evenOdd) {
  constexpr size_t kMostNested = 32;  // every one is compared with all others
  constexpr int32_t kDigits = 5;
  std::vector<Contour> contours = ReadContours(path);
  if (evenOdd && contours.size() <= kMostNested) {
    // One that lies in another is a hole, and one in a hole is none.
    std::vector<bool> isHole(contours.size());
    for (size_t i = 0; i < contours.size(); ++i)
      isHole[i] = std::ranges::count_if(contours,
                                        [&](const Contour& other) {
                                          // Tests one point only, which presumes that contours do
                                          // not cross.
                                          return &other != &contours[i] &&
                                                 other.Surrounds(contours[i].points.front());
                                        }) %
                      2 !=
                  0;
    for (size_t i = 0; i < contours.size(); ++i)
      if ((contours[i].Area() < 0) != isHole[i]) contours[i].TurnRound();
  } else {
    double area = 0;
    for (const Contour& contour : contours) area += contour.Area();
    if (area >= 0) return path;
    // Turning all of them keeps their directions relative to each other, so holes stay holes.
    for (Contour& contour : contours) contour.TurnRound();
  }
  TQXPDFDeviceWorkBuffer turned;
  for (const Contour& contour : contours) {
    const PointF* point = contour.points.data();
    turned.AppendFloats({point->x, point->y}, kDigits);
    turned.Append(" m ");
    ++point;
    for (const uint8_t count : contour.segments) {
      for (size_t i = 0; i < count; ++i, ++point) {
        turned.AppendFloats({point->x, point->y}, kDigits);
        turned.Append(" ");
      }
      turned.Append(count == 3 ? "c " : "l ");
    }
    // Reading drops "h", so each contour is closed here.
    turned.Append("h ");
  }
  return turned.Contents();
}

}  // namespace vexa
