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
  // The table as a sum without carry of those products of the operands that it needs: a product counts when
  // an odd number of results over its operands is set.
  uint32_t sum[8];
  for (int product = 0; product < 8; ++product) {
    bool odd = false;
    for (int bits = 0; bits < 8; ++bits)
      if ((bits & ~product) == 0) odd ^= table >> bits & 1;
    sum[product] = odd ? ~0u : 0;
  }
  const auto combine = [&](auto patternAt, auto sourceAt) {
    for (size_t i = 0; i < result.size(); ++i) {
      const uint32_t p = patternAt(i), s = sourceAt(i), d = there[i];
      result[i] = sum[0] ^ (sum[1] & d) ^ (s & (sum[2] ^ (sum[3] & d))) ^
                  (p & (sum[4] ^ (sum[5] & d) ^ (s & (sum[6] ^ (sum[7] & d)))));
    }
  };
  // Operands that do not matter are read as zeros. Each case has a loop without choices, which takes several
  // pixels at a time.
  const auto none = [](size_t) { return 0u; };
  const auto patterns = [&](size_t i) { return pattern[i]; };
  const auto sources = [&](size_t i) { return source[i]; };
  if (pattern && source) return combine(patterns, sources);
  if (pattern) return combine(patterns, none);
  if (source) return combine(none, sources);
  combine(none, none);
}

}  // namespace vexa
