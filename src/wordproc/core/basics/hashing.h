// Quick hashes, for telling whether many small values are still what they were.
#pragma once

#include <cstdint>
#include <span>

namespace vexa {

// Adds a value to a running hash.
constexpr uint64_t MixHash(uint64_t hash, uint64_t value) {
  return (hash ^ hash >> 29 ^ value) * 0x9E3779B97F4A7C15;  // 2^64 divided by the golden ratio
}

// A hash of 16 bits over bytes.
constexpr uint16_t QXHash16(std::span<const uint8_t> bytes) {
  uint16_t hash = 0;
  for (uint8_t byte : bytes) hash = static_cast<uint16_t>((hash << 5 | hash >> 11) ^ byte);
  return hash;
}

}  // namespace vexa
