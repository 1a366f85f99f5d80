// Scaling lengths and sizes in whole numbers.
#pragma once

#include <cstdint>
#include <limits>

namespace vexa {

// a * b / c without an overflow in between, cut toward zero and to the range; 0 for a zero divisor. Twips,
// pixels and percentages are scaled with it, so that one length gives the same pixels everywhere.
constexpr int32_t QXMulDiv(int32_t a, int32_t b, int32_t c) {
  if (c == 0) return 0;
  const int64_t result = int64_t{a} * b / c;
  if (result > std::numeric_limits<int32_t>::max()) return std::numeric_limits<int32_t>::max();
  if (result < std::numeric_limits<int32_t>::min()) return std::numeric_limits<int32_t>::min();
  return static_cast<int32_t>(result);
}

// Makes a size as large as fits into a box and keeps its proportions. A limit below 1 is none. Answers by
// what the size was divided: 1 for an empty size, which stays.
float QXFitSizeAspect(int32_t& width, int32_t& height, int32_t maxWidth, int32_t maxHeight);

}  // namespace vexa
