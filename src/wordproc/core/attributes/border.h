// The borders of a paragraph, cell or table in one record, as the formatter and the painter want them.
#pragma once

#include <array>

#include "wordproc/core/basics/border_types.h"

namespace vexa {

constexpr int kBorderSideCount = BLBar + 1;

// Set in a value of attr::BorderFlags that AGetDefOrStyle took from a base style.
constexpr int kBorderFlagsFromStyle = 0x400000;

struct TBorder {
  using Sides = std::array<int, kBorderSideCount>;  // by TOneBorderType, from BlLeft to BLBar

  TBorderTypes LineType;  // the sides that are drawn, and BlEnabled when there are border flags at all
  Sides BorderType{};
  Sides BorderColor{};        // indexes into the colour table
  Sides BorderWidth{};        // twips
  bool UseAllBorder = false;  // the three values below hold for every side
  int AllBorderType = 0;
  int AllBorderColor = 0;
  int AllBorderWidth = 0;

  bool operator==(const TBorder&) const = default;
};

}  // namespace vexa
