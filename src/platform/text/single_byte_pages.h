// Code pages with one byte a character: the codes above 127 as tables.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace vexa {

struct SingleBytePage {
  struct Code {
    char16_t character;
    uint8_t byte;
  };
  int number;
  std::array<char16_t, 256> characters;  // U+FFFD where a page has none
  std::array<Code, 128> codes;           // of the bytes above 127, sorted by character
};

const SingleBytePage* FindSingleBytePage(int codePage);  // nullptr when unknown

std::u16string DecodeSingleByte(std::string_view bytes, const SingleBytePage& page);
std::string EncodeSingleByte(std::u16string_view text, const SingleBytePage& page, bool& lost);

}  // namespace vexa
