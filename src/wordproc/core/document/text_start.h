// Where another text begins on a page of its own: one that was appended, or a record of a report. Both may go
// to somebody else than the text before.
#pragma once

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

enum class TextStart { Appended = 1, Record = 2 };  // attr::BeginsText of its first paragraph

// The room above an appended text stays at the top of its page, as on the first page of a document.
inline bool BeginsText(const TParagraph& par) {
  return par.AGetDef(attr::BeginsText, 0) == static_cast<int>(TextStart::Appended);
}

// No footnote of the text before goes on below this one.
inline bool LeavesFootnotesBehind(const TParagraph& par) {
  return par.AHasAttrib(attr::BeginsText);
}

inline void MarkStart(TParagraph& par, TextStart start) {
  par.ASet(attr::BeginsText, static_cast<int>(start));
}

}  // namespace vexa
