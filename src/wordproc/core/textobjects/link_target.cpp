#include "wordproc/core/textobjects/link_target.h"

namespace vexa {
namespace {

std::u16string WithSingleBackslashes(std::u16string_view text) {
  std::u16string single;
  for (size_t at = 0; at < text.size(); ++at) {
    single += text[at];
    if (text.substr(at).starts_with(u"\\\\")) ++at;
  }
  return single;
}

}  // namespace

AddressOrBookmark ReadLinkTarget(TQXStringBuilder& words, bool keepsSignOfBookmarks) {
  std::u16string address, mark;
  for (std::u16string word; !(word = words.GetNext()).empty();) {
    if (word == u"\\l")
      mark = words.GetNext();
    else if (word == u"\\o" || word == u"\\t" || word == u"\\*")
      words.GetNext();
    else if (address.empty() && !(word.size() == 2 && word[0] == u'\\'))
      address = word;
  }
  address = WithSingleBackslashes(address);
  if (address.starts_with(u'#')) return {address.substr(1), true};
  if (mark.empty()) return {address};
  if (address.empty() && !keepsSignOfBookmarks) return {mark, true};
  return {address + u'#' + mark};
}

}  // namespace vexa
