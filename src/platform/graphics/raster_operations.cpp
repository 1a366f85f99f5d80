#include "platform/graphics/raster_operations.h"

#include <algorithm>

namespace vexa {

uint8_t TableOfRasterMode(int32_t mode) {
  // A mode less one holds the results for (pen, there) = 00, 01, 10, 11 in its bits.
  int bits = std::clamp(mode, 1, 16) - 1;
  int table = 0;
  for (int i = 0; i < 8; ++i) {
    int pen = i >> 2, there = i & 1;
    if (bits >> (pen * 2 + there) & 1) table |= 1 << i;
  }
  return static_cast<uint8_t>(table);
}

void CombineRow(uint8_t table, const uint32_t* pattern, const uint32_t* source, const uint32_t* there,
                std::span<uint32_t> result) {
  // Sources and patterns that do not matter are read as zeros.
  const uint32_t mask[8] = {table & 1u ? ~0u : 0,  table & 2u ? ~0u : 0,  table & 4u ? ~0u : 0,
                            table & 8u ? ~0u : 0,  table & 16u ? ~0u : 0, table & 32u ? ~0u : 0,
                            table & 64u ? ~0u : 0, table & 128u ? ~0u : 0};
  for (size_t i = 0; i < result.size(); ++i) {
    uint32_t p = pattern ? pattern[i] : 0, s = source ? source[i] : 0, d = there[i];
    uint32_t none = (mask[0] & ~d) | (mask[1] & d), sourceOnly = (mask[2] & ~d) | (mask[3] & d);
    uint32_t patternOnly = (mask[4] & ~d) | (mask[5] & d), both = (mask[6] & ~d) | (mask[7] & d);
    result[i] = (~p & ((~s & none) | (s & sourceOnly))) | (p & ((~s & patternOnly) | (s & both)));
  }
}

}  // namespace vexa
