// Small services of the system: random bytes, identifiers, the log.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

namespace vexa {

void RandomBytes(std::span<uint8_t> bytes);  // good enough for keys
std::array<uint8_t, 16> CreateGuid();
std::string GuidToString(const std::array<uint8_t, 16>& guid);  // {8-4-4-4-12}, upper-case

// Texts for a developer, 8-bit ones in UTF-8. They go nowhere until a hook is set; any thread may call.
void DebugOutput(std::u16string_view text);
void DebugOutput(std::string_view text);
void SetDebugOutputHook(std::function<void(std::u16string_view)> hook);

}  // namespace vexa
