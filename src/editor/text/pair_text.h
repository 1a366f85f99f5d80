// What a program types between the two halves of a link, bookmark or field.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

// Without the two keys that delete: they would take away the pair itself, and the text around it.
inline std::u16string PairText(std::u16string_view text) {
  std::u16string typed(text);
  std::erase_if(typed, [](char16_t c) { return c == u'\b' || c == u'\x7F'; });
  return typed;
}

}  // namespace vexa
