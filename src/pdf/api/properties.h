// The numbered settings of an environment and its device.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "pdf/fwd.h"

namespace vexa {

struct TVEXA_Enviroment;

// False for ids that do not exist.
bool VEXA_ApplySProp(TVEXA_Enviroment& environment, int32_t id, std::u16string_view text);
bool VEXA_ApplyIProp(TVEXA_Enviroment& environment, int32_t id, intptr_t value);

// Bits 0 to 10 of the options, which the initialization record and property 9 share.
void ApplyOptionBits(TVEXA_Enviroment& environment, uint32_t bits);
void ApplyThumbnails(TVEXA_Enviroment& environment, int32_t value);
// 0 off, 1 to 5 from small to good, negative: the quality itself; above 5 as said.
void ApplyJpegCompression(TQXPDFDevice& device, int32_t value, bool above5IsBest);

// Copied by the converter into every page that it paints.
extern std::atomic<bool> ConverterPageSwitch;

std::vector<std::u16string> CommaItems(std::u16string_view text);
std::u16string CommaTextOf(const std::vector<std::u16string>& items);

// A byte-sized setting takes the low byte of any number; what names no member counts as the first one.
template <class Enum>
Enum MemberOf(intptr_t value, Enum last) {
  auto byte = static_cast<uint8_t>(value);
  return byte <= static_cast<uint8_t>(last) ? static_cast<Enum>(byte) : Enum{};
}

}  // namespace vexa
