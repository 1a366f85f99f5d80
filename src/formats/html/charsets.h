// The names by which pages and messages call their code page.
#pragma once

#include <optional>
#include <string_view>

namespace vexa {

// In any letter case. It is enough that the text starts with a known name: "us-ascii" counts as "us".
std::optional<int> CodePageOfCharset(std::string_view charset);
// That of the name behind a word in small letters, such as "encoding" in <?xml encoding="windows-1251"?>.
std::optional<int> CodePageBehind(std::string_view word, std::string_view declaration);

// Whether the code page spells other characters with the bytes of ASCII, "<" among them. Then a text has to
// be decoded as a whole.
constexpr bool HasShifts(int codePage) {
  constexpr int kIso2022Japanese = 50220, kIso2022Korean = 50225, kShiftedChinese = 52936, kUtf7 = 65000;
  return codePage == kIso2022Japanese || codePage == kIso2022Korean || codePage == kShiftedChinese ||
         codePage == kUtf7;
}

}  // namespace vexa
