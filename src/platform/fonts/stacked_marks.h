// Thai letters carry a vowel above or below them and a tone above that, Hebrew ones points around them and in
// them, Arabic ones vowels above and below them and above each other. A font may have several forms of such a
// mark, and says which one fits, and where.
#pragma once

#include <string_view>
#include <vector>

#include "platform/fonts/font.h"

namespace vexa {

struct StackedMark {
  size_t unit;     // in the text
  uint16_t glyph;  // for it; kMissingGlyph when the letter has it already
  int32_t x, y;    // from where it would stand, in thousandths of the font size
};

bool HasStackedMarks(std::u16string_view text);

// The marks for which the font wants another form or another place than that of the character alone, in a
// text in visual order; also Hebrew letters for which it has a form with their points.
std::vector<StackedMark> StackedMarks(const Font& font, std::u16string_view text);

}  // namespace vexa
