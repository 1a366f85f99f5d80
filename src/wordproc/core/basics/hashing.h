// A quick running hash, for telling whether many small values are still what they were.
#pragma once

#include <cstdint>

namespace vexa {

constexpr uint64_t MixHash(uint64_t hash, uint64_t value) {
  return (hash ^ hash >> 29 ^ value) * 0x9E3779B97F4A7C15;  // 2^64 divided by the golden ratio
}

}  // namespace vexa
