// What the codes of Symbol, Wingdings and the like show, for text that is searched, copied or read by
// programs without these fonts.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace vexa {

class SymbolCharacters {
 public:
  // Any other face leaves characters as they are.
  explicit SymbolCharacters(std::u16string_view face);
  char32_t Of(char32_t character) const;
  // All that show a code, best first. U+FFFD stands for none.
  std::u32string_view Showing(uint8_t code) const { return words[code]; }

 private:
  bool known = false;
  std::array<std::u32string_view, 256> words{};
  std::array<char32_t, 256> signs{};
};

}  // namespace vexa
