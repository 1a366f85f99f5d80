// A link has a record for each line that it covers. A long target is in the first of them, "\x01" number "="
// target, and the others only name its number: "\x01" number.
#pragma once

#include <cstddef>

namespace vexa {

constexpr char16_t kNumberedTarget = 1;
constexpr size_t kLongTarget = 200;

}  // namespace vexa
