#include "wordproc/core/paragraph/typed_label.h"

namespace vexa {
namespace {

// "1.", "(a)", "iv)" or "2.3".
bool IsCount(std::u16string_view label) {
  if (label.starts_with(u'(')) label.remove_prefix(1);
  const bool closed = label.ends_with(u'.') || label.ends_with(u')');
  if (closed) label.remove_suffix(1);
  auto consistsOf = [&](std::u16string_view set) { return label.find_first_not_of(set) == label.npos; };
  if (label.empty()) return false;
  if (consistsOf(u"0123456789.")) return closed || label.find(u'.') != label.npos;
  return closed && (label.size() == 1 || consistsOf(u"ivxlc") || consistsOf(u"IVXLC"));
}

}  // namespace

bool IsBullet(std::u16string_view label) {
  // Word processors make their hollow bullet of the letter o.
  return label.size() == 1 && (label[0] > u'~' || std::u16string_view(u"o-*").find(label[0]) != label.npos);
}

std::u16string_view TypedLabelOf(const TParagraph& par) {
  constexpr size_t kLongestLabel = 12;
  std::u16string_view text = par.CharItem();
  while (!text.empty() && text[0] <= kClosingObjectChar) text.remove_prefix(1);
  const size_t tab = text.substr(0, kLongestLabel + 1).find(u'\t');
  if (tab == text.npos || par.AGetDefInherited(attr::IndentFirst, 0) >= 0) return {};
  const std::u16string_view label = text.substr(0, tab);
  return IsBullet(label) || IsCount(label) ? label : std::u16string_view();
}

}  // namespace vexa
