#include "platform/graphics/link_targets.h"

#include "platform/runtime/blanks.h"

namespace vexa {

bool BeginsWithAddress(std::u16string_view text) {
  return text.size() > 7 && (text.starts_with(u"http://") || text.starts_with(u"https://"));
}

size_t AddressLength(std::u16string_view text) {
  size_t length = 0;
  while (length < text.size() && !IsBlank(text[length]) && text[length] != u'\u00A0') ++length;
  constexpr std::u16string_view kEndOfSentence = u".,;:!?)]}>\"'";
  while (length > 0 && kEndOfSentence.find(text[length - 1]) != kEndOfSentence.npos) --length;
  return length;
}

std::u16string AddressAtStart(std::u16string_view text) {
  constexpr std::u16string_view kMayEndLine = u"\u00AD\u200B\u2060\uFEFF";
  std::u16string address(text.substr(0, AddressLength(text)));
  std::erase_if(address, [&](char16_t c) { return kMayEndLine.find(c) != kMayEndLine.npos; });
  return address;
}

}  // namespace vexa
