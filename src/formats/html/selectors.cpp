#include "formats/html/selectors.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"

namespace vexa::html {
namespace {

constexpr size_t kMostParts = 16;
constexpr size_t kMostRulesOfAName = 200;
constexpr int kFarthestAncestor = 100;

bool IsOfName(char16_t c) {
  return c > 0x7F || c == u'-' || c == u'_' || (c >= u'0' && c <= u'9') || (c >= u'a' && c <= u'z');
}

// False for what is no part.
bool ReadPart(std::u16string_view text, SelectorPart& part) {
  while (!text.empty()) {
    const char16_t mark = text[0];
    if (mark == u'.' || mark == u'#') text.remove_prefix(1);
    const size_t length = std::ranges::find_if_not(text, IsOfName) - text.begin();
    if (length == 0) return false;
    const std::u16string name(text.substr(0, length));
    if (mark == u'.')
      part.classes.push_back(name);
    else
      (mark == u'#' ? part.id : part.tag) = name;
    text.remove_prefix(length);
  }
  return true;
}

bool Fits(const SelectorPart& part, const ElementNames& element) {
  return (part.tag.empty() || part.tag == element.tag) && (part.id.empty() || part.id == element.id) &&
         std::ranges::all_of(part.classes,
                             [&](const auto& each) { return std::ranges::count(element.classes, each) > 0; });
}

bool Fits(const ContextRule& rule, const ElementNames& element, const OpenTags& around) {
  if (!Fits(rule.parts.back(), element)) return false;
  if (rule.inTableBody)
    for (const char16_t* part : {u"thead", u"tfoot"})
      if (around.Innermost(part) > around.Innermost({Element::Table})) return false;
  int at = around.Count(), steps = 0;
  for (size_t part = rule.parts.size() - 1; part-- > 0;) {
    do {
      do --at;
      while (at >= 0 && around.At(at).closed);
      if (at < 0 || ++steps > kFarthestAncestor) return false;
      if (Fits(rule.parts[part], around.At(at).names)) break;
    } while (!rule.parts[part + 1].isChild);
    if (!Fits(rule.parts[part], around.At(at).names)) return false;
  }
  return true;
}

}  // namespace

bool ContextRules::IsFor(std::u16string_view selector) {
  selector = Trim(selector);
  return std::ranges::any_of(selector, [](char16_t c) { return IsBlank(c) || c == u'>'; }) ||
         std::ranges::count_if(selector, [](char16_t c) { return c == u'.' || c == u'#'; }) > 1;
}

ContextRule* ContextRules::Add(std::u16string_view selector, TQXRTFProps& props) {
  ContextRule rule{.order = static_cast<int>(rules_.size()), .look = std::make_unique<TQXTextStyle>(&props)};
  const std::u16string text = FoldAscii(selector);
  bool isChild = false;
  for (size_t at = 0; at < text.size();) {
    if (IsBlank(text[at]) || text[at] == u'>') {
      isChild |= text[at++] == u'>';
      continue;
    }
    const size_t start = at;
    while (at < text.size() && !IsBlank(text[at]) && text[at] != u'>') ++at;
    SelectorPart part{.isChild = std::exchange(isChild, false)};
    if (rule.parts.size() == kMostParts ||
        !ReadPart(std::u16string_view(text).substr(start, at - start), part))
      return nullptr;
    rule.weight += kWeightOfTag * !part.tag.empty() + kWeightOfClass * static_cast<int>(part.classes.size()) +
                   kWeightOfId * !part.id.empty();
    // These may be left out of a page, and everything stands in them.
    const bool isPlain = part.classes.empty() && part.id.empty();
    const bool isTableBody = part.tag == u"tbody";
    rule.inTableBody |= isTableBody;
    if (isTableBody || (isPlain && (part.tag == u"html" || part.tag == u"body"))) {
      if (at == text.size()) return nullptr;
      continue;
    }
    rule.parts.push_back(std::move(part));
  }
  if (rule.parts.empty()) return nullptr;
  rule.parts.front().isChild = false;
  const SelectorPart& last = rule.parts.back();
  auto& ofName = byLastPart_[!last.classes.empty() ? u'.' + last.classes[0]
                             : !last.id.empty()    ? u'#' + last.id
                                                   : last.tag];
  if (ofName.size() == kMostRulesOfAName) return nullptr;
  rules_.push_back(std::move(rule));
  ofName.push_back(&rules_.back());
  return &rules_.back();
}

std::vector<const ContextRule*> ContextRules::For(const ElementNames& element, const OpenTags& around) const {
  std::vector<const ContextRule*> found;
  const auto look = [&](const std::u16string& name) {
    const auto ofName = byLastPart_.find(name);
    if (ofName == byLastPart_.end()) return;
    for (const ContextRule* rule : ofName->second)
      if (Fits(*rule, element, around)) found.push_back(rule);
  };
  look(element.tag);
  if (!element.id.empty()) look(u'#' + element.id);
  for (const std::u16string& each : element.classes) look(u'.' + each);
  std::ranges::sort(found, std::greater(),
                    [](const ContextRule* rule) { return std::pair(rule->weight, rule->order); });
  return found;
}

}  // namespace vexa::html
