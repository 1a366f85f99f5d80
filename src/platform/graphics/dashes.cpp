#include "platform/graphics/dashes.h"

#include <algorithm>
#include <initializer_list>

#include "platform/runtime/numbers.h"

namespace vexa {

Dashes DashesOf(PenStyle style, int32_t threeDots, int32_t penWidth) {
  // A dot, which is half a unit, is at least as long as the pen is wide.
  const int32_t ofPen = Round(penWidth * (style == PenStyle::Dash ? 4.0 / 3 : 2));
  const int32_t unit = std::max(threeDots, ofPen);
  Dashes dashes;
  const auto add = [&](std::initializer_list<double> parts) {
    for (double part : parts) dashes.lengths[dashes.count++] = std::max(Round(part * unit), 1);
  };
  switch (style) {
    case PenStyle::Dash: add({4.5, 1.5}); break;
    case PenStyle::Dot: add({0.5, 1}); break;
    case PenStyle::DashDot: add({3, 2, 0.5, 2}); break;
    case PenStyle::DashDotDot: add({4, 1, 0.5, 1, 0.5, 1}); break;
    default: break;
  }
  return dashes;
}

}  // namespace vexa
