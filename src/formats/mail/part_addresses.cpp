#include "formats/mail/part_addresses.h"

#include <algorithm>

#include "formats/html/reading.h"
#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"

namespace vexa::mail {
namespace {

size_t EndOfScheme(std::u16string_view address) {
  const size_t colon = address.find_first_of(u":/?#");
  const bool isDrive = colon == 1;
  return colon != address.npos && address[colon] == u':' && !isDrive ? colon + 1 : 0;
}

// What stands before an address that a page names as seen from its own.
std::u16string StartOfAddress(std::u16string_view relative, std::u16string_view ofPage) {
  const size_t scheme = EndOfScheme(ofPage);
  if (relative.starts_with(u"//")) return std::u16string(ofPage.substr(0, scheme));
  const size_t host = ofPage.substr(scheme).starts_with(u"//") ? scheme + 2 : scheme;
  const size_t path = scheme == 0 ? 0 : std::min(ofPage.find(u'/', host), ofPage.size());
  std::u16string start(ofPage.substr(0, path));
  if (relative.starts_with(u'/')) return start;
  const std::u16string_view ofPath = ofPage.substr(path, ofPage.find(u'?') - path);
  start += ofPath.substr(0, ofPath.rfind(u'/') + 1);
  return scheme > 0 && start.size() == path ? start + u'/' : start;
}

// Without the folders "." and "..".
std::u16string WithoutDots(std::u16string_view address) {
  if (address.starts_with(u"./")) address.remove_prefix(2);
  std::u16string plain;
  for (const char16_t c : address) {
    plain += c;
    if (c != u'/') continue;
    if (plain.ends_with(u"/./")) plain.erase(plain.size() - 2);
    if (plain.size() > 4 && plain.ends_with(u"/../")) plain.erase(plain.rfind(u'/', plain.size() - 5) + 1);
  }
  return plain;
}

}  // namespace

std::u16string WholeAddress(std::u16string_view address, std::u16string_view ofPage) {
  std::u16string whole(Trim(address.substr(0, address.find(u'#'))));
  std::ranges::replace(whole, u'\\', u'/');
  if (EndOfScheme(whole) == 0) whole.insert(0, StartOfAddress(whole, ofPage));
  whole = html::WithoutPercentEscapes(whole);
  return FoldAscii(WithoutDots(whole));
}

std::u16string ContentAddress(std::u16string_view id) {
  constexpr std::u16string_view kScheme = u"cid:";
  return FoldAscii(html::WithoutPercentEscapes(StartsWithText(id, kScheme) ? id.substr(kScheme.size()) : id));
}

}  // namespace vexa::mail
