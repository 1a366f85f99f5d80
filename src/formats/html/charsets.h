// The names by which pages and messages call their code page.
#pragma once

#include <optional>
#include <string_view>

namespace vexa {

// In any letter case. It is enough that the text starts with a known name: "us-ascii" counts as "us".
std::optional<int> CodePageOfCharset(std::string_view charset);

// Its characters are spelt with the bytes of ASCII, "<" among them, so a text has to be decoded as a whole.
constexpr bool HasShifts(int codePage) {
  return codePage == 50220 || codePage == 50225;
}

}  // namespace vexa
