#include "platform/images/page_shade.h"

#include <algorithm>
#include <cmath>

namespace vexa {
namespace {

constexpr int32_t kSize = 3 * kPageShadeTile;
constexpr int32_t kFirst = kPageShadeTile / 2, kEnd = kSize - kPageShadeTile / 2;  // of the page
constexpr int32_t kDrop = 2, kReach = 5;  // the shadow lies lower right and fades over so many pixels
constexpr int kDesk = 0xD0, kDark = 0x80;
constexpr Colour kFrame = Rgb(0x30, 0x70, 0xC0);

// How far a pixel is from the page moved by an offset; 0 inside.
double Away(int32_t x, int32_t y, int32_t offset) {
  const auto beyond = [offset](int32_t at) {
    return std::max({0, kFirst + offset - at, at - (kEnd + offset - 1)});
  };
  return std::hypot(beyond(x), beyond(y));
}

TBitmap Make(bool selected) {
  TBitmap bitmap(kSize, kSize);
  for (int32_t y = 0; y < kSize; ++y) {
    for (int32_t x = 0; x < kSize; ++x) {
      const double fromPage = Away(x, y, 0);
      if (fromPage == 0) continue;  // white
      const double light = std::min(Away(x, y, kDrop) / kReach, 1.0);
      const auto gray = static_cast<uint8_t>(kDark + (kDesk - kDark) * light);
      bitmap.SetPixel(x, y, selected && fromPage < 3 ? kFrame : Rgb(gray, gray, gray));
    }
  }
  return bitmap;
}

}  // namespace

const TBitmap& PageShade(bool selected) {
  static const TBitmap plain = Make(false), framed = Make(true);
  return selected ? framed : plain;
}

}  // namespace vexa
