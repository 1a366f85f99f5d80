// How the bits of a pattern, a source and what is there make new ones.
#pragma once

#include <cstdint>
#include <span>

namespace vexa {

constexpr uint32_t kRasterBrushInvert = 0x005A0049;  // the brush inverts what is there

// An operation is a table of eight bits: its bit p * 4 + s * 2 + d is the result for the bits p, s and d. In
// the codes of bitmap transfers it stands in bits 16 to 23.
constexpr uint8_t TableOf(uint32_t rasterCode) {
  return static_cast<uint8_t>(rasterCode >> 16);
}
// That of a pen or brush that meets what is there (1 to 16).
uint8_t TableOfRasterMode(int32_t mode);

constexpr bool UsesPattern(uint8_t table) {
  return (table >> 4) != (table & 15);
}
constexpr bool UsesSource(uint8_t table) {
  return (table >> 2 & 0x33) != (table & 0x33);
}

// Operands that the operation does not use may be missing.
void CombineRow(uint8_t table, const uint32_t* pattern, const uint32_t* source, const uint32_t* there,
                std::span<uint32_t> result);

}  // namespace vexa
