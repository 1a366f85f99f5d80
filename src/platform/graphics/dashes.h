// The dashes of pens that have a style of them: the same on a page and on a bitmap.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "platform/graphics/device_state.h"

namespace vexa {

// Dashes and gaps in turn, in logical units. They lie here, so that nothing is allocated for them.
struct Dashes {
  int32_t lengths[6] = {};
  size_t count = 0;
  std::span<const int32_t> All() const { return {lengths, count}; }
};

// For a thin line by the length of three dots of the device; a thick pen has longer ones.
Dashes DashesOf(PenStyle style, int32_t threeDots, int32_t penWidth);

}  // namespace vexa
