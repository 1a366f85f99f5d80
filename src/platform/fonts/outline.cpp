// Outlines for drawing: curves of the second degree become Beziers, and the styles that a face lacks are
// added.
#include <ft2build.h>

#include "platform/fonts/simulated_bold.h"
#include "platform/fonts/sized_face.h"
#include "platform/runtime/numbers.h"
#include FT_OUTLINE_H

namespace vexa {
namespace {

constexpr double kSlant = 0.2126;  // 12 degrees

struct Point {
  double x, y;
};

class PathBuilder {
 public:
  explicit PathBuilder(const SizedFace& sized)
      : x_(static_cast<double>(sized.across) / static_cast<double>(sized.acrossOf)),
        y_(static_cast<double>(sized.up) / static_cast<double>(sized.upOf)),
        slant_(sized.simulatedItalic ? kSlant : 0) {}

  void Move(Point to) {
    CloseFigure();
    Add(to, kPointMove);
  }
  void Line(Point to) { Add(to, kPointLine); }
  void Quadratic(Point control, Point to) {
    Cubic({last_.x + (control.x - last_.x) * 2 / 3, last_.y + (control.y - last_.y) * 2 / 3},
          {to.x + (control.x - to.x) * 2 / 3, to.y + (control.y - to.y) * 2 / 3}, to);
  }
  void Cubic(Point control1, Point control2, Point to) {
    Add(control1, kPointBezier);
    Add(control2, kPointBezier);
    Add(to, kPointBezier);
  }
  GlyphPath Take() {
    CloseFigure();
    return std::move(path_);
  }

 private:
  void Add(Point point, uint8_t type) {
    if (type == kPointMove) start_ = path_.points.size();
    last_ = point;
    path_.points.push_back({Round((point.x + point.y * slant_) * x_), Round(-point.y * y_)});
    path_.types.push_back(type);
  }

  void CloseFigure() {
    // Closing draws the line back to the start by itself.
    while (path_.points.size() > start_ + 1 && path_.types.back() == kPointLine &&
           path_.points.back() == path_.points[start_]) {
      path_.points.pop_back();
      path_.types.pop_back();
    }
    if (path_.points.size() > start_ + 1) {
      path_.types.back() |= kPointCloses;
    } else {
      path_.points.resize(start_);  // a lone point shows nothing
      path_.types.resize(start_);
    }
    start_ = path_.points.size();
  }

  double x_, y_, slant_;
  GlyphPath path_;
  Point last_{};
  size_t start_ = 0;
};

Point From(const FT_Vector* vector) {
  return {static_cast<double>(vector->x), static_cast<double>(vector->y)};
}
PathBuilder& Builder(void* user) {
  return *static_cast<PathBuilder*>(user);
}

constexpr FT_Outline_Funcs kFunctions = {
    [](const FT_Vector* to, void* user) { return Builder(user).Move(From(to)), 0; },
    [](const FT_Vector* to, void* user) { return Builder(user).Line(From(to)), 0; },
    [](const FT_Vector* control, const FT_Vector* to, void* user) {
      return Builder(user).Quadratic(From(control), From(to)), 0;
    },
    [](const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* user) {
      return Builder(user).Cubic(From(control1), From(control2), From(to)), 0;
    },
    0,
    0};

}  // namespace

GlyphPath ReadOutline(const SizedFace& sized, uint16_t glyph) {
  PathBuilder builder(sized);
  sized.face->WithOutline(glyph, [&](FT_Outline& outline) {
    if (sized.simulatedBold) {
      const bool hasIdeographs = sized.face->Characters().Glyph(kAnyIdeograph) != 0;
      const FT_Pos strength = sized.face->Metrics().unitsPerEm / BoldPart(hasIdeographs);
      FT_Outline_Embolden(&outline, strength);
      FT_Outline_Translate(&outline, -strength / 2, -strength / 2);  // it grows to the right and up
    }
    FT_Outline_Decompose(&outline, &kFunctions, &builder);
  });
  return builder.Take();
}

}  // namespace vexa
