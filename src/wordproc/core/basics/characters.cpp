#include "wordproc/core/basics/characters.h"

#include <algorithm>

#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {

int32_t QXCharsetToCodePage(int32_t charset) {
  return CharsetToCodePageNumber(charset);
}

int32_t QXCodePageToCharset(int32_t codePage) {
  constexpr int32_t kLastCharset = 256;
  for (int32_t charset = 0; charset <= kLastCharset; ++charset)
    if (CharsetToCodePageNumber(charset) == codePage) return charset;
  return -1;
}

std::u16string QXMultiByteToString(int32_t codePage, std::string_view bytes) {
  if (codePage != 0) {
    std::u16string text = DecodeText(bytes, codePage);
    if (!text.empty()) return text;
  }
  return FromSystem(bytes);
}

char16_t QXAnsiCharacter(uint8_t code) {
  static const std::u16string& characters = *[] {
    std::string codes(256, '\0');
    for (int i = 0; i < 256; ++i) codes[i] = static_cast<char>(i);
    return new std::u16string(DecodeText(codes, 1252));
  }();
  return characters.at(code);
}

std::u16string QXCodePointToString(uint32_t codePoint) {
  std::u16string text;
  AppendCodePoint(text, codePoint);
  return text;
}

char16_t QXCharUpperLower(char16_t c, bool upper) {
  if (!upper) return ToLowerLetter(c);
  constexpr std::u16string_view kAccented = u"άέήίόύώΐΰ", kCapitals = u"ΑΕΗΙΟΥΩΪΫ";
  const size_t accented = kAccented.find(c);
  return accented < kCapitals.size() ? kCapitals[accented] : ToUpperLetter(c);
}

std::u16string_view QXNameOfNameValue(std::u16string_view text) {
  return text.substr(0, text.find(u'='));
}

void QXSplitCommaList(TStringList& list, std::u16string_view text) {
  list.BeginUpdate();
  list.Clear();
  while (!text.empty()) {
    const std::u16string_view name = text.substr(0, text.find(u','));
    if (!name.empty()) list.Add(name);
    text.remove_prefix(std::min(name.size() + 1, text.size()));
  }
  list.EndUpdate();
}

}  // namespace vexa
