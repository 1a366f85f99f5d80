#include "formats/html/selectors.h"

#include <algorithm>
#include <utility>

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa::html {
namespace {

constexpr size_t kMostParts = 16;
constexpr size_t kMostKnownPaths = 10'000;

bool IsOfName(char16_t c) {
  return c > 0x7F || c == u'-' || c == u'_' || (c >= u'0' && c <= u'9') || (c >= u'a' && c <= u'z');
}

constexpr std::u16string_view kFirstChild = u":first-child", kNthChild = u":nth-child(", kLink = u":link";

// In small letters, and without the blanks in brackets.
std::u16string Normalized(std::u16string_view selector) {
  std::u16string text;
  int brackets = 0;
  for (const char16_t c : selector) {
    brackets += (c == u'(') - (c == u')');
    if (brackets == 0 || !IsBlank(c)) text += FoldAscii(c);
  }
  return text;
}

}  // namespace

ContextRules::ContextRules() {
  KindOfNumbers({});
}

bool ContextRules::IsFor(const TQXCSSParserStyle& rule) {
  const std::u16string name = Normalized(rule.Name);
  return !rule.selector.isSingle || name.find(kFirstChild) != name.npos ||
         name.find(kNthChild) != name.npos || name.find(kLink) != name.npos;
}

int ContextRules::NumberOf(const std::u16string& name) {
  const auto [known, isNew] = numbers_.try_emplace(name, static_cast<int>(byName_.size()));
  if (isNew) byName_.emplace_back();
  return known->second;
}

bool ContextRules::Places::Has(int place) const {
  const int steps = place - offset;
  return place > 0 && (step == 0 ? steps == 0 : steps % step == 0 && steps / step >= 0);
}

// "odd", "3" or "2n+1".
std::optional<int> ContextRules::ReadPlaces(std::u16string_view text) {
  Places places{.name = NumberOf(std::u16string(kNthChild).append(text))};
  if (std::ranges::count(places_, places.name, &Places::name) > 0) return places.name;
  const size_t n = text.find(u'n');
  const auto number = [](std::u16string_view digits, int ofSign) {
    if (digits.starts_with(u'+')) digits.remove_prefix(1);
    if (digits.empty() || digits == u"-") return std::optional(digits.empty() ? ofSign : -ofSign);
    const int value = StrToIntDef(digits, INT16_MAX);
    return std::abs(value) < INT16_MAX ? std::optional(value) : std::nullopt;
  };
  if (text == u"odd" || text == u"even") {
    places.step = 2;
    places.offset = text == u"odd";
  } else {
    const auto step = n == text.npos ? std::optional(0) : number(text.substr(0, n), 1);
    const auto offset = number(text.substr(n == text.npos ? 0 : n + 1), 0);
    if (!step || !offset) return std::nullopt;
    places.step = *step;
    places.offset = *offset;
  }
  places_.push_back(places);
  return places.name;
}

// False for what is no part.
bool ContextRules::ReadPart(std::u16string_view text, ContextRule& rule, SelectorPart& part) {
  rule.element.clear();
  while (!text.empty()) {
    if (text.starts_with(kLink)) {
      part.names.push_back(NumberOf(std::u16string(kLink)));
      rule.weight += kWeightOfClass;
      text.remove_prefix(kLink.size());
      continue;
    }
    if (text[0] == u':') {
      const bool isFirst = text.starts_with(kFirstChild);
      const size_t end = isFirst ? kFirstChild.size() - 1 : text.find(u')');
      if ((!isFirst && !text.starts_with(kNthChild)) || end == text.npos) return false;
      const std::optional<int> places =
          ReadPlaces(isFirst ? u"1" : text.substr(kNthChild.size(), end - kNthChild.size()));
      if (!places) return false;
      part.names.push_back(*places);
      rule.weight += kWeightOfClass;
      text.remove_prefix(end + 1);
      continue;
    }
    const bool isMarked = text[0] == u'.' || text[0] == u'#';
    const size_t end = std::ranges::find_if_not(text.substr(isMarked), IsOfName) - text.begin();
    if (end == size_t{isMarked}) return false;
    const std::u16string name(text.substr(0, end));
    if (!isMarked) rule.element = name;
    part.names.push_back(NumberOf(name));
    rule.weight += !isMarked ? kWeightOfTag : name[0] == u'.' ? kWeightOfClass : kWeightOfId;
    text.remove_prefix(end);
  }
  return true;
}

ContextRule* ContextRules::Add(std::u16string_view selector, TQXRTFProps& props, int order) {
  ContextRule rule{.order = order, .look = std::make_unique<TQXTextStyle>(&props)};
  const std::u16string text = Normalized(selector);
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
        !ReadPart(std::u16string_view(text).substr(start, at - start), rule, part))
      return nullptr;
    // These may be left out of a page, and everything stands in them.
    if (part.names.size() == 1 && (rule.element == u"html" || rule.element == u"body")) {
      if (at == text.size()) return nullptr;
      continue;
    }
    std::ranges::sort(part.names);
    part.names.erase(std::unique(part.names.begin(), part.names.end()), part.names.end());
    rule.parts.push_back(std::move(part));
  }
  if (rule.parts.empty()) return nullptr;
  rule.parts.front().isChild = false;
  // By the name that the fewest rules ask for: thousands may end in "p".
  int rarest = rule.parts.back().names.front();
  for (const SelectorPart& part : rule.parts)
    for (const int name : part.names)
      if (byName_[name].size() < byName_[rarest].size()) rarest = name;
  rules_.push_back(std::move(rule));
  byName_[rarest].push_back(&rules_.back());
  known_.clear();
  return &rules_.back();
}

int ContextRules::KindOfNumbers(std::vector<int> numbers) {
  std::ranges::sort(numbers);
  const auto [known, isNew] = kinds_.try_emplace(std::move(numbers), static_cast<int>(namesOfKind_.size()));
  if (isNew) namesOfKind_.push_back(&known->first);
  return known->second;
}

int ContextRules::KindOf(const OpenTag& element) {
  if (Empty()) return 0;
  std::vector<int> numbers;
  for (const std::u16string& name : element.names)
    if (const auto known = numbers_.find(name); known != numbers_.end()) numbers.push_back(known->second);
  for (const Places& places : places_)
    if (places.Has(element.place)) numbers.push_back(places.name);
  return KindOfNumbers(std::move(numbers));
}

bool ContextRules::Fits(const SelectorPart& part, char32_t kind) {
  return std::ranges::all_of(part.names,
                             [&](int name) { return std::ranges::binary_search(*namesOfKind_[kind], name); });
}

bool ContextRules::Fits(const ContextRule& rule, const Path& path) {
  if (!Fits(rule.parts.back(), path[0])) return false;
  size_t at = 0;
  for (size_t part = rule.parts.size() - 1; part > 0; --part) {
    const SelectorPart &inner = rule.parts[part], &outer = rule.parts[part - 1];
    do {
      if (++at == path.size()) return false;
    } while (!inner.isChild && !Fits(outer, path[at]));
    if (inner.isChild && !Fits(outer, path[at])) return false;
  }
  return true;
}

const std::vector<const ContextRule*>& ContextRules::For(int kind, const OpenTags& around) {
  Path path(1, static_cast<char32_t>(kind));
  for (int at = around.Count() - 1; at >= 0 && around.Count() - at <= kFarthestAncestor; --at) {
    if (!around.At(at).closed) path += static_cast<char32_t>(around.At(at).kind);
  }
  if (known_.size() >= kMostKnownPaths) known_.clear();
  const auto [known, isNew] = known_.try_emplace(std::move(path));
  std::vector<const ContextRule*>& found = known->second;
  if (!isNew) return found;
  std::vector<bool> isDone(byName_.size());
  for (const char32_t each : known->first) {
    for (const int name : *namesOfKind_[each]) {
      if (isDone[name]) continue;
      isDone[name] = true;
      for (const ContextRule* rule : byName_[name])
        if (Fits(*rule, known->first)) found.push_back(rule);
    }
  }
  return found;
}

}  // namespace vexa::html
