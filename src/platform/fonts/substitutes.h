// Fonts that documents name most, and what stands in for them on Linux.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace vexa {

struct Substitute {
  std::u16string_view name;
  // Of the same widths: lines break as they did for the author, so the font counts as found.
  std::array<std::u16string_view, 2> equal;
  // Otherwise the nearest ones, best first.
  std::array<std::u16string_view, 2> near;
  int32_t minWeight = 0;  // for families that are heavy by themselves
  // The named font is of a time when an average width was that of all glyphs, no longer that of English text.
  bool averageOfGlyphs = false;
};

// nullptr when nothing is known about the family. Letter case does not matter.
const Substitute* FindSubstitute(std::u16string_view family);

// What old names end with: "Arial Cyr".
struct NamedScript {
  std::u16string_view ending;
  uint8_t charset;
};
const NamedScript* ScriptInFontName(std::u16string_view family);  // nullptr for most

}  // namespace vexa
