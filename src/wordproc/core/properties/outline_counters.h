// The numbers that lists of several levels have reached. Each list counts by itself.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "wordproc/core/properties/number_styles.h"

namespace vexa {

// The list that an item belongs to: the group of its levels, or a style outside of any group, whose number is
// negative here; 0 where styles control the numbering.
int ListOf(const NumberingInfo& item);

class OutlineCounters {
 public:
  // The number of the next item; start is one that its paragraph sets.
  int Count(const TQXRTFNumberStyleCollection& styles, const NumberingInfo& item, std::optional<int> start);
  bool operator==(const OutlineCounters& other) const;

 private:
  struct Group {
    int id = 0;
    int lastLevel = 0;
    const TQXTextStyle* lastStyle = nullptr;
    std::array<std::optional<int>, kOutlineLevels + 1>
        numbers;  // by level, from 1; none before its first item
    bool operator==(const Group&) const = default;
  };
  // Lists with neighbouring ids, in the order of these.
  using Groups = std::vector<Group>;
  struct Shelf {
    int number = 0;
    std::shared_ptr<const Groups> groups;
    bool operator==(const Shelf& other) const;
  };
  using Shelves = std::vector<Shelf>;
  void ChangeTo(int id);

  Group current_;
  // All lists but the current one. The formatter copies counters often, and seldom changes these. A change
  // copies one shelf.
  std::shared_ptr<const Shelves> others_;
};

}  // namespace vexa
