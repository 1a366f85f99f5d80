// The 8-bit fonts of signs that documents name but Linux does not have: which characters show their codes.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace vexa {

// OpenSymbol keeps most signs of these fonts at private characters, in the order of their codes.
struct OpenSymbolRange {
  uint8_t first, last;
  char16_t character;
};

struct SymbolFont {
  std::u16string_view name;
  std::string_view postScriptName;
  // A word for each code from 0x21 on: the characters that show it, best first. U+FFFD stands for none.
  const char32_t* signs;
  std::span<const OpenSymbolRange> openSymbol;
  // The cell for an em of 2048 units, as lines of authors had it.
  uint16_t ascent, descent;
  bool letters;  // has text letters, so a serif face suits it best
};

// nullptr for every other font. Letter case does not matter.
const SymbolFont* FindSymbolFont(std::u16string_view name);

}  // namespace vexa
