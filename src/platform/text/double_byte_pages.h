// Code pages of East Asia, with one or two bytes a character.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

bool IsDoubleBytePage(int codePage);

// Bytes that the page does not know become U+FFFD.
std::u16string DecodeDoubleByte(std::string_view bytes, int codePage);
std::string EncodeDoubleByte(std::u16string_view text, int codePage, bool& lost);

}  // namespace vexa
