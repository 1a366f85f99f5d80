// Whether a line is drawn between two paragraphs with borders. The formatter keeps room for it, and the
// painter draws it.
#pragma once

#include "wordproc/core/attributes/border.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

// Paragraphs that follow each other with the same frame stand in one box. In a web page each has its own.
inline bool ShareBox(const TParagraph* upper, const TParagraph* lower) {
  if (!upper || !lower || upper->Has(qxstLoadedFromHTML) || upper->Hidden() || lower->Hidden() ||
      upper->ParagraphType() != lower->ParagraphType() ||
      upper->AGetDefOrStyle(attr::BorderFlags, 0) & kLastOfBorderRun)
    return false;
  for (uint8_t indent : {attr::IndentLeft, attr::IndentRight, attr::IndentFirst})
    if (upper->AGetDefInherited(indent, 0) != lower->AGetDefInherited(indent, 0)) return false;
  TBorder above, below;
  return upper->AGetBorder(above) && lower->AGetBorder(below) && above == below &&
         above.LineType.HasAny({BlLeft, BlRight}) && !above.LineType.Has(BlInsideH);
}

}  // namespace vexa
