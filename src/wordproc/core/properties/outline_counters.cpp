#include "wordproc/core/properties/outline_counters.h"

#include <algorithm>

namespace vexa {

int ListOf(const NumberingInfo& item) {
  if (!item.element) return 0;
  return item.element->Group() > 0 ? item.element->Group() : -item.element->ID();
}

int OutlineCounters::Count(const TQXRTFNumberStyleCollection& styles, const NumberingInfo& item,
                           std::optional<int> start) {
  const int id = ListOf(item);
  if (id != current_.id) ChangeTo(id);
  const int level = item.level;
  auto& numbers = current_.numbers;
  if (level == current_.lastLevel && item.style != current_.lastStyle) numbers[level].reset();
  if (level < current_.lastLevel) std::fill(numbers.begin() + level + 1, numbers.end(), std::nullopt);
  current_.lastLevel = level;
  current_.lastStyle = item.style;

  const auto first = [](const TQXTextStyle* style, int least) {
    return std::max(style ? style->AGetDef(attr::Number_STARTAT, 1) : 1, least);
  };
  // An item shows the first numbers of the levels above it that have had none, and so uses them up.
  for (int above = 1; above < level && id > 0; ++above)
    if (!numbers[above]) {
      const TQXRTFNumberingStyle* style = styles.FindLevel(id, above);
      numbers[above] = first(style ? &style->TextStyle() : nullptr, 0);
    }
  numbers[level] = start.value_or(numbers[level] ? *numbers[level] + 1 : first(item.style, 1));
  return *numbers[level];
}

void OutlineCounters::ChangeTo(int id) {
  constexpr int kGroupsOfShelf = 32;
  auto shelves = others_ ? std::make_shared<Shelves>(*others_) : std::make_shared<Shelves>();
  const auto shelfOf = [&](int wanted) {
    return std::ranges::lower_bound(*shelves, wanted / kGroupsOfShelf, {}, &Shelf::number);
  };
  const auto placeIn = [](auto& groups, int wanted) {
    return std::ranges::lower_bound(groups, wanted, {}, &Group::id);
  };
  if (current_.lastLevel > 0) {
    auto shelf = shelfOf(current_.id);
    const int number = current_.id / kGroupsOfShelf;
    if (shelf == shelves->end() || shelf->number != number)
      shelf = shelves->insert(shelf, {number, std::make_shared<Groups>()});
    const auto groups = std::make_shared<Groups>(*shelf->groups);
    if (const auto at = placeIn(*groups, current_.id); at != groups->end() && at->id == current_.id)
      *at = current_;
    else
      groups->insert(at, current_);
    shelf->groups = groups;
  }
  current_ = {.id = id};
  if (const auto shelf = shelfOf(id); shelf != shelves->end() && shelf->number == id / kGroupsOfShelf)
    if (const auto at = placeIn(*shelf->groups, id); at != shelf->groups->end() && at->id == id)
      current_ = *at;
  others_ = std::move(shelves);
}

bool OutlineCounters::Shelf::operator==(const Shelf& other) const {
  return number == other.number && (groups == other.groups || *groups == *other.groups);
}

bool OutlineCounters::operator==(const OutlineCounters& other) const {
  if (current_ != other.current_ || others_ == other.others_) return current_ == other.current_;
  static const Shelves& kNone = *new Shelves;
  return (others_ ? *others_ : kNone) == (other.others_ ? *other.others_ : kNone);
}

}  // namespace vexa
