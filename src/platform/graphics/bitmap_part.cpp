/*
 * Copies the part of a bitmap that lies inside a rectangle into a new one, row by row: as whole
 * bytes where the first pixel starts on a byte, pixel by pixel where it does not.
 */
#include "platform/graphics/bitmap_part.h"

#include <algorithm>
#include <cstring>

namespace vexa {

TBitmap CutOut(const TBitmap& bitmap, const TQXRect& part) {
  int32_t left = std::max(part.left, 0), right = std::min(part.right, bitmap.Width());
  int32_t top = std::max(part.top, 0), bottom = std::min(part.bottom, bitmap.Height());
  if (left >= right || top >= bottom) return {};
  TBitmap result(right - left, bottom - top, bitmap.Format());
  result.Palette() = bitmap.Palette();
  result.SetHasAlpha(bitmap.HasAlpha());
  size_t bits = static_cast<size_t>(bitmap.Format());
  for (int32_t y = top; y < bottom; ++y) {
    const uint8_t* from = bitmap.Row(y);
    uint8_t* to = result.Row(y - top);
    if (bits >= 8 || left * bits % 8 == 0) {
      // The 7 rounds up to whole bytes: 3 pixels of 1 bit take one.
      std::memcpy(to, from + left * bits / 8, (size_t(right - left) * bits + 7) / 8);
      continue;
    }
    // Pixels that share bytes and start inside one.
    std::fill_n(to, (size_t(right - left) * bits + 7) / 8, uint8_t{0});
    unsigned mask = (1u << bits) - 1;
    for (size_t x = left; x < size_t(right); ++x) {
      size_t source = x * bits, target = (x - left) * bits;
      // The leftmost pixel has the highest bits. At 4 bits, x = 3 starts at bit 12: byte 1,
      // shifted by 8 - 4 - 4 = 0.
      unsigned pixel = from[source / 8] >> (8 - bits - source % 8) & mask;
      to[target / 8] |= static_cast<uint8_t>(pixel << (8 - bits - target % 8));
    }
  }
  return result;
}

}  // namespace vexa
