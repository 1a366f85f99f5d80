#include "platform/text/unicode.h"

#include <algorithm>

namespace vexa {
namespace {

template <class Char>
constexpr Char Lower(Char c) {
  return c >= Char('A') && c <= Char('Z') ? static_cast<Char>(c + 32) : c;
}

template <class Char>
constexpr Char Upper(Char c) {
  return c >= Char('a') && c <= Char('z') ? static_cast<Char>(c - 32) : c;
}

template <class Char, class Change>
std::basic_string<Char> Changed(std::basic_string_view<Char> text, Change change) {
  std::basic_string<Char> result(text);
  for (Char& c : result) c = change(c);
  return result;
}

template <class Char>
bool Same(std::basic_string_view<Char> a, std::basic_string_view<Char> b) {
  return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(),
                                            [](Char x, Char y) { return x == y || Lower(x) == Lower(y); });
}

}  // namespace

char16_t FoldAscii(char16_t c) {
  return Lower(c);
}
std::u16string FoldAscii(std::u16string_view text) {
  return Changed(text, Lower<char16_t>);
}
std::string FoldAscii(std::string_view text) {
  return Changed(text, Lower<char>);
}
std::u16string UpperAscii(std::u16string_view text) {
  return Changed(text, Upper<char16_t>);
}
std::string UpperAscii(std::string_view text) {
  return Changed(text, Upper<char>);
}

bool SameText(std::u16string_view a, std::u16string_view b) {
  return Same(a, b);
}
bool SameText(std::string_view a, std::string_view b) {
  return Same(a, b);
}
bool StartsWithText(std::u16string_view text, std::u16string_view start) {
  return Same(text.substr(0, start.size()), start);
}
bool StartsWithText(std::string_view text, std::string_view start) {
  return Same(text.substr(0, start.size()), start);
}

char32_t NextCodePoint(std::u16string_view text, size_t& index) {
  char16_t c = text[index++];
  if (!IsHighSurrogate(c) || index >= text.size() || !IsLowSurrogate(text[index])) return c;
  return 0x10000 + ((char32_t(c) - 0xD800) << 10) + (char32_t(text[index++]) - 0xDC00);
}

void AppendCodePoint(std::u16string& text, char32_t codePoint) {
  if (codePoint > 0x10FFFF) codePoint = 0xFFFD;
  if (codePoint < 0x10000) {
    text += static_cast<char16_t>(codePoint);
  } else {
    text += static_cast<char16_t>(0xD800 + ((codePoint - 0x10000) >> 10));
    text += static_cast<char16_t>(0xDC00 + (codePoint & 0x3FF));
  }
}

}  // namespace vexa
