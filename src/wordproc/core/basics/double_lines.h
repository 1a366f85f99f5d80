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

// The width of a line as CSS has it, and back. Double lines of up to a point look alike on our pages, but
// keep different widths in CSS. A browser draws them as one line where they have less than three pixels.
inline int CssWidthOfLine(int32_t type, int width) {
  if (type != kLineDouble) return width;
  return width > kTwipsPerPoint ? std::max(width, kUsualDoubleLine) : std::max(3 * width, 3 * kPixelOfCss);
}

inline int WidthOfCssLine(int32_t type, int cssWidth) {
  return type != kLineDouble || cssWidth > kUsualDoubleLine ? cssWidth : std::max(cssWidth / 3, kPixelOfCss);
}

// The width of a line as word processors have it.
inline int WidthOfEachLine(int32_t type, int width) {
  return type == kLineDouble && width > kUsualDoubleLine ? width / 3 : width;
}

}  // namespace vexa
