#include "formats/rtf/list_table.h"

#include <algorithm>
#include <utility>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa::rtf {

void ListTable::SetListId(int id) {
  if (lists_.empty()) return;
  lists_.back().id = id;
  byId_[id] = &lists_.back();
}

TQXTextStyle* ListTable::BeginLevel() {
  if (lists_.empty() || lists_.back().levels.size() == kOutlineLevels) return nullptr;
  TQXTextStyle& level = *lists_.back().levels.emplace_back(std::make_unique<TQXTextStyle>(&props_));
  level.ASet(attr::NumberMode, kNumberDecimal);  // where the file names no other
  return &level;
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

ListTable::List* ListTable::FindUnused(int overrideNumber, const TQXRTFNumberingStyle& other) const {
  const Override* found = Find(overrideNumber);
  if (!found || !found->list || found->list->usedAs != 0) return nullptr;
  for (int level = 1; level <= std::ssize(found->list->levels); ++level)
    if (!props_.NumberStyles().FindLevel(other.Group(), level)) return nullptr;
  return found->list;
}

void ListTable::GiveWay(int overrideNumber, const TQXRTFNumberingStyle& toList) {
  List* list = FindUnused(overrideNumber, toList);
  const TQXRTFNumberingStyle* first = props_.NumberStyles().FindLevel(toList.Group(), 1);
  if (list && first) list->usedAs = first->ID();
}

void ListTable::LookLike(int overrideNumber, const TQXRTFNumberingStyle& other) {
  List* list = FindUnused(overrideNumber, other);
  for (int level = 0; list && level < std::ssize(list->levels); ++level)
    list->levels[level] =
        props_.NumberStyles().FindLevel(other.Group(), level + 1)->TextStyle().CreateStyleCopy();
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
