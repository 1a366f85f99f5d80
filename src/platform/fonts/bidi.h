// The order in which a text of mixed writing directions is seen.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vexa {

// A text by characters, each with the place of its first code unit.
struct Characters {
  std::u32string text;
  std::vector<uint32_t> units;  // one more than characters: the length of the text
  explicit Characters(std::u16string_view utf16);
};

// Even levels run left to right, odd ones right to left; a higher level lies inside a lower one.
struct BidiLevels {
  std::vector<uint32_t> types;  // FriBidi's class of each character
  std::vector<int8_t> levels;
  BidiLevels(std::u32string_view text, bool rightToLeft);
};

}  // namespace vexa
