// How wide a double line is. Our pages draw it three points wide, or as wide as it says where that is more.
// To word processors the width is that of each of its lines, and in CSS that of the whole.
#pragma once

#include <algorithm>
#include <cstdint>

#include "wordproc/core/basics/border_types.h"
#include "wordproc/core/basics/units.h"

namespace vexa {

constexpr int kUsualDoubleLine = 3 * kTwipsPerPoint;
constexpr int kPixelOfCss = 15;  // twips

// Lines of up to a point are told apart there, though they look alike on our pages. In less than three pixels
// a browser draws only one.
inline int CssWidthOfLine(int32_t type, int width) {
  if (type != kLineDouble) return width;
  return width > kTwipsPerPoint ? std::max(width, kUsualDoubleLine) : std::max(3 * width, 3 * kPixelOfCss);
}

inline int WidthOfCssLine(int32_t type, int cssWidth) {
  return type != kLineDouble || cssWidth > kUsualDoubleLine ? cssWidth : std::max(cssWidth / 3, kPixelOfCss);
}

// For word processors.
inline int WidthOfEachLine(int32_t type, int width) {
  return type == kLineDouble && width > kUsualDoubleLine ? width / 3 : width;
}

}  // namespace vexa
