// Most texts are ASCII for long stretches, whose bytes and UTF-16 units differ in width only. They are copied
// in blocks between the characters that need a closer look.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>
#include <type_traits>

namespace vexa {

constexpr size_t kAsciiBlock = 16;

inline uint64_t LoadBits(const void* from) {
  uint64_t bits;
  std::memcpy(&bits, from, sizeof bits);
  return bits;
}

inline bool IsAsciiBlock(const char* bytes) {
  return ((LoadBits(bytes) | LoadBits(bytes + 8)) & 0x8080808080808080) == 0;
}

inline bool IsAsciiBlock(const char16_t* units) {
  uint64_t bits = LoadBits(units) | LoadBits(units + 4) | LoadBits(units + 8) | LoadBits(units + 12);
  return (bits & 0xFF80FF80FF80FF80) == 0;
}

inline bool IsAscii(std::u16string_view text) {
  size_t i = 0;
  for (; i + kAsciiBlock <= text.size(); i += kAsciiBlock)
    if (!IsAsciiBlock(text.data() + i)) return false;
  uint32_t rest = 0;
  for (; i < text.size(); ++i) rest |= text[i];
  return rest < 0x80;
}

// A test of comparisons joined by "|" looks at the units of a whole block at once.
template <class Unit, class Test>
bool HasNone(std::basic_string_view<Unit> text, Test test) {
  std::make_unsigned_t<Unit> found = 0;
  const auto look = [&](Unit unit) { found = static_cast<decltype(found)>(found | test(unit)); };
  const Unit* at = text.data();
  const Unit* const end = at + text.size();
  for (; size_t(end - at) >= kAsciiBlock; at += kAsciiBlock)
    for (size_t i = 0; i < kAsciiBlock; ++i) look(at[i]);
  for (; at != end; ++at) look(*at);
  return found == 0;
}

inline bool IsPrintableAscii(std::u16string_view text) {
  return HasNone(text, [](char16_t c) { return (c < u' ') | (c > u'~'); });
}

// Copies whole blocks as long as they are ASCII, moves both places behind them, and answers the end of the
// next block: what lies before it is to be looked at one by one.
template <class From, class To>
const From* CopyAsciiBlocks(const From*& in, const From* end, To*& out) {
  while (size_t(end - in) >= kAsciiBlock && IsAsciiBlock(in)) {
    // Through a local copy: for all the compiler knows, out may overlap in.
    To block[kAsciiBlock];
    for (size_t i = 0; i < kAsciiBlock; ++i) block[i] = static_cast<To>(in[i]);
    std::memcpy(out, block, sizeof block);
    in += kAsciiBlock;
    out += kAsciiBlock;
  }
  return size_t(end - in) > kAsciiBlock ? in + kAsciiBlock : end;
}

}  // namespace vexa
