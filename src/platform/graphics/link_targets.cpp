#include "platform/graphics/link_targets.h"

#include "platform/runtime/blanks.h"

namespace vexa {

bool BeginsWithAddress(std::u16string_view text) {
  return text.size() > 7 && (text.starts_with(u"http://") || text.starts_with(u"https://"));
}

size_t AddressLength(std::u16string_view text) {
  constexpr std::u16string_view kEndOfSentence = u".,;:!?)]}>\"'", kOpening = u"([{", kClosing = u")]}";
  size_t length = 0;
  int open = 0;
  for (size_t i = 0; i < text.size() && !IsBlank(text[i]) && text[i] != u'\u00A0'; ++i) {
    // As in "C_(language)".
    const bool closes = open > 0 && kClosing.find(text[i]) != kClosing.npos;
    if (closes) --open;
    if (kOpening.find(text[i]) != kOpening.npos) ++open;
    if (closes || kEndOfSentence.find(text[i]) == kEndOfSentence.npos) length = i + 1;
  }
  return length;
}

std::u16string AddressAtStart(std::u16string_view text) {
  constexpr std::u16string_view kMayEndLine = u"\u00AD\u200B\u2060\uFEFF";
  std::u16string address(text.substr(0, AddressLength(text)));
  std::erase_if(address, [&](char16_t c) { return kMayEndLine.find(c) != kMayEndLine.npos; });
  return address;
}

}  // namespace vexa
