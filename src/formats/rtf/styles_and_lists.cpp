#include "formats/rtf/styles_and_lists.h"

#include <algorithm>
#include <utility>

#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa::rtf {
namespace {

// Of a longer sheet, the rest is added only where the text uses it.
constexpr size_t kMostUnusedStyles = 500;
// The document searches its styles by name. No word processor writes so many.
constexpr size_t kMostStyles = 5000;

}  // namespace

void StyleSheet::EndEntry(std::u16string_view name) {
  if (name.ends_with(u';')) name.remove_suffix(1);
  const size_t index = entries_.size() - 1;
  Entry& entry = entries_.back();
  entry.name = name.empty() ? u"Style-" + IntToStr16(static_cast<int64_t>(index)) : std::u16string(name);
  entry.complete = true;
  indexes_.try_emplace(entry.number, index);
  if (!options_.Has(loAddOnlyUsedStyles) && index < kMostUnusedStyles) Get(entry.number);
}

// A number that no entry carries counts the entries.
size_t StyleSheet::IndexOf(int number) const {
  const auto found = indexes_.find(number);
  const size_t index = found != indexes_.end() ? found->second : static_cast<size_t>(number);
  return index < entries_.size() && entries_[index].complete ? index : entries_.size();
}

int StyleSheet::Get(int number) {
  const size_t index = IndexOf(number);
  if (index == entries_.size() || index >= kMostStyles) return 0;
  Entry& entry = entries_[index];
  if (entry.usedAs != 0) return entry.usedAs;

  TQXRTFStyleCollection& styles = props_.ParStyles();
  const bool keepsOwn = options_.Has(loDontOverwriteExistingStyles);
  const TQXRTFStyleElement* known = styles.FindStyle(entry.name);
  if (known && (keepsOwn || known->Locked().Has(qxLoadDoesNotOverride))) {
    overruled_[known->ID()] = &entry.style;
    return entry.usedAs = known->ID();
  }
  if (keepsOwn && options_.Has(loIgnoreUnknownStyles)) return 0;
  entry.element = styles.Add(entry.name);
  entry.element->SetTextStyle(&entry.style);
  return entry.usedAs = entry.element->ID();
}

const TQXTextStyle* StyleSheet::AttributesOf(int number) const {
  const size_t index = IndexOf(number);
  return index < entries_.size() ? &entries_[index].style : nullptr;
}

TQXCharAttr StyleSheet::CharactersOf(int number) const {
  constexpr int kDeepestStyle = 20;
  TQXCharAttr characters;
  for (int depth = 0; depth < kDeepestStyle; ++depth) {
    const size_t index = IndexOf(number);
    if (index == entries_.size()) break;
    const Entry& entry = entries_[index];
    const auto bits = [&](uint8_t code) {
      return WrtStyle::FromBits(static_cast<uint16_t>(entry.style.AGetDef(code, 0)));
    };
    characters.DecideStyles(bits(attr::CharStyleMask) - characters.StyleMask(), bits(attr::CharStyleON));
    for (uint8_t code = attr::CharFont; code <= attr::kLastChar; ++code)
      if (const std::optional<int> value = entry.style.AGet(code); value && !characters.Has(code))
        characters.Set(code, *value);
    number = entry.basedOn;
  }
  return characters;
}

const TQXTextStyle* StyleSheet::OverruledAttributes(int id) const {
  const auto found = overruled_.find(id);
  return found != overruled_.end() ? found->second : nullptr;
}

std::u16string_view StyleSheet::NameOf(int number) const {
  const auto found = indexes_.find(number);
  return number > 0 && found != indexes_.end() ? entries_[found->second].name : std::u16string_view();
}

void StyleSheet::Link() {
  for (const Entry& entry : entries_) {
    if (!entry.element) continue;
    const std::u16string_view next = NameOf(entry.next), base = NameOf(entry.basedOn);
    if (!next.empty()) entry.element->SetNextStyleName(next);
    if (!base.empty() && !SameText(base, entry.name)) entry.element->TextStyle().SetABaseStyleName(base);
    if (entry.isDefault) entry.element->SetIsDefault(true);
  }
}

// A file repeats in each style all that its base says, and would keep a change of the base from reaching it.
void StyleSheet::DropWhatBasesSay() {
  for (Entry& entry : entries_) {
    TQXTextStyle* style = entry.element ? &entry.element->TextStyle() : nullptr;
    const TQXTextStyle* base = style ? style->ABaseStyle() : nullptr;
    if (!base) continue;
    // Those of a list would take the place of the base's.
    const std::optional<int> first = style->AGet(attr::IndentFirst), left = style->AGet(attr::IndentLeft);
    style->ADeleteEqualSettings(Flattened(*base).get());
    if (!style->AHasAttrib(attr::NumberStyle)) continue;
    if (first) style->ASet(attr::IndentFirst, *first);
    if (left) style->ASet(attr::IndentLeft, *left);
  }
}

void ListTable::SetListId(int id) {
  if (lists_.empty()) return;
  lists_.back().id = id;
  byId_[id] = &lists_.back();
}

TQXTextStyle* ListTable::BeginLevel() {
  if (lists_.empty() || lists_.back().levels.size() == kOutlineLevels) return nullptr;
  return lists_.back().levels.emplace_back(std::make_unique<TQXTextStyle>(&props_)).get();
}

TQXTextStyle* ListTable::CurrentLevel() {
  return lists_.empty() || lists_.back().levels.empty() ? nullptr : lists_.back().levels.back().get();
}

void ListTable::SetOverriddenList(int id) {
  const auto found = byId_.find(id);
  if (!overrides_.empty() && found != byId_.end()) overrides_.back().list = found->second;
}

void ListTable::BeginOverriddenLevel() {
  if (!overrides_.empty() && overrides_.back().starts.size() < kOutlineLevels)
    overrides_.back().starts.emplace_back();
}

void ListTable::StartAnew(std::optional<int> number) {
  if (overrides_.empty() || overrides_.back().starts.empty()) return;
  std::optional<int>& start = overrides_.back().starts.back();
  if (!number || start) start = std::max(number.value_or(1), 0);
}

const ListTable::Override* ListTable::Find(int overrideNumber) const {
  const size_t index = static_cast<size_t>(overrideNumber) - 1;
  return index < overrides_.size() ? &overrides_[index] : nullptr;
}

const TQXTextStyle* ListTable::LevelOf(int overrideNumber, int level) const {
  const Override* found = Find(overrideNumber);
  const size_t index = static_cast<size_t>(level);
  return found && found->list && index < found->list->levels.size() ? found->list->levels[index].get()
                                                                    : nullptr;
}

int ListTable::Get(int overrideNumber) {
  const Override* found = Find(overrideNumber);
  if (!found || !found->list) return 0;
  if (found->list->usedAs == 0) AddNumberStyles(*found->list);
  return found->list->usedAs;
}

bool ListTable::StartsAnew(int overrideNumber) const {
  const Override* found = Find(overrideNumber);
  return found && std::ranges::any_of(found->starts, [](const auto& start) { return start.has_value(); });
}

std::optional<int> ListTable::TakeStart(int overrideNumber, int level) {
  const Override* found = Find(overrideNumber);
  if (!found || level < 0 || level >= std::ssize(found->starts)) return std::nullopt;
  return std::exchange(overrides_[overrideNumber - 1].starts[level], std::nullopt);
}

// Each list is a group of its own, so that it counts by itself.
void ListTable::AddNumberStyles(List& list) {
  TQXRTFNumberStyleCollection& styles = props_.NumberStyles();
  // The search for an unused group passes every style, so only the first list asks for it.
  lastGroup_ = lastGroup_ == 0 ? props_.NewOutlineGroup() : props_.NumStyleGroup() + 1;
  props_.SetNumStyleGroup(lastGroup_);
  int level = 0;
  for (const std::unique_ptr<TQXTextStyle>& attributes : list.levels) {
    ++level;
    TQXRTFNumberingStyle* style = styles.Add();  // the group is new, so there is none to look for
    style->SetGroup(lastGroup_);
    style->SetLevelInGroup(level);
    style->marks.rtfId = list.id;
    style->SetTextStyle(attributes.get());
    style->TextStyle().ASet(attr::NumberLevel, level);
    style->SetName(u"Outline_" + IntToStr16(level));
    if (level == 1) list.usedAs = style->ID();
  }
  if (level == 1) simpleLists_.insert(list.usedAs);
}

}  // namespace vexa::rtf
