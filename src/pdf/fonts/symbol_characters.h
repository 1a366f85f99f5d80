// What the codes of Symbol, Wingdings and the like show, for text that is searched or copied.
#pragma once

#include <array>
#include <string_view>

namespace vexa {

class SymbolCharacters {
 public:
  // Any other face leaves characters as they are.
  explicit SymbolCharacters(std::u16string_view face);
  char32_t Of(char32_t character) const;

 private:
  bool known = false;
  std::array<char32_t, 256> signs{};
};

}  // namespace vexa
