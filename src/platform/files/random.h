// The system's random bytes, and identifiers made of them.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>

namespace vexa {

void RandomBytes(std::span<uint8_t> bytes);  // good enough for keys
std::array<uint8_t, 16> CreateGuid();
std::string GuidToString(const std::array<uint8_t, 16>& guid);  // {8-4-4-4-12}, upper-case

}  // namespace vexa
