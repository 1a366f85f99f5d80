// Where the characters of a line stand. The formatter has counted in the order of the text. Where letters run
// from right to left, the same room is shared out in the order in which it is seen.
#pragma once

#include <cstdint>
#include <vector>

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

struct CharacterPlace {
  int x;
  int advance;
  int8_t level;  // odd from right to left

  int Start() const { return level & 1 ? x + advance : x; }  // the side on which it is read first
};

// The formatter lays such a paragraph out as in a mirror, and tells the painter where its characters start.
inline bool RunsRightToLeft(const TParagraph& par) {
  return par.Has(paprRightToLeft) && par.Has(qxstHasArabicText);
}

// At the end of a line such a character takes no room, and hangs over the edge. Tabs can be seen: they make
// the lines to sign on.
inline bool HangsAtLineEnd(const TParagraph& par, int pos) {
  const char16_t c = par.CharItem(pos);
  return par.CharPos()[pos].width == 0 || (c > u'\t' && c <= u' ');
}

// The line has the characters from one position to another, and its text area begins at x. Returns the x
// behind the last character that is seen.
int PlaceCharacters(const TParagraph& par, int first, int end, int x, std::vector<CharacterPlace>& places);

}  // namespace vexa
