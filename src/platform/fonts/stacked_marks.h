// Thai letters carry a vowel above or below them and a tone above that. A font has several forms of such a
// mark, and says which one fits.
#pragma once

#include <string_view>
#include <vector>

#include "platform/fonts/font.h"

namespace vexa {

struct StackedMark {
  size_t unit;     // in the text
  uint16_t glyph;  // for it
  int32_t x, y;    // from where it would stand, in thousandths of the font size
};

// The marks for which the font wants another form or another place than that of the character alone.
std::vector<StackedMark> StackedMarks(const Font& font, std::u16string_view text);

}  // namespace vexa
