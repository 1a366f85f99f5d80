// Blanks around texts, and texts of the form name=value.
#pragma once

#include <string_view>
#include <type_traits>

namespace vexa {

// The space and every control character.
template <class Char>
constexpr bool IsBlank(Char c) {
  return static_cast<std::make_unsigned_t<Char>>(c) <= ' ';
}

constexpr std::u16string_view TrimLeft(std::u16string_view text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
  return text;
}
constexpr std::string_view TrimLeft(std::string_view text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
  return text;
}
constexpr std::u16string_view TrimRight(std::u16string_view text) {
  while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
  return text;
}
constexpr std::string_view TrimRight(std::string_view text) {
  while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
  return text;
}
constexpr std::u16string_view Trim(std::u16string_view text) {
  return TrimLeft(TrimRight(text));
}
constexpr std::string_view Trim(std::string_view text) {
  return TrimLeft(TrimRight(text));
}

// A text cut at its first separator. Without one, all of it is the name. Both halves look into the text.
template <class Char>
struct NameValue {
  std::basic_string_view<Char> name;
  std::basic_string_view<Char> value;
  bool hasValue = false;
};
constexpr NameValue<char16_t> SplitNameValue(std::u16string_view text, char16_t separator = u'=') {
  size_t at = text.find(separator);
  if (at == text.npos) return {text, {}, false};
  return {text.substr(0, at), text.substr(at + 1), true};
}
constexpr NameValue<char> SplitNameValue(std::string_view text, char separator = '=') {
  size_t at = text.find(separator);
  if (at == text.npos) return {text, {}, false};
  return {text.substr(0, at), text.substr(at + 1), true};
}

}  // namespace vexa
