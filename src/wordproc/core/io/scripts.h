// The kinds of writing for which other programs keep a font, a size, a weight and a slant of their own.
#pragma once

#include <algorithm>
#include <string_view>

#include "platform/text/east_asian.h"

namespace vexa {

// Hebrew, Arabic, the scripts of India and South-East Asia, and forms of their letters.
inline bool HasComplexScript(std::u16string_view text) {
  return std::ranges::any_of(text, [](char16_t c) {
    return (c >= 0x590 && c < 0x10A0) || (c >= 0x1780 && c < 0x18B0) || (c >= 0xFB1D && c < 0xFE00) ||
           (c >= 0xFE70 && c < 0xFEFF);
  });
}

// Chinese, Japanese and Korean, with their signs and wide letters.
inline bool HasEastAsianScript(std::u16string_view text) {
  return std::ranges::any_of(text, IsEastAsian);
}

}  // namespace vexa
