// The first paragraph of a text that was appended with pages of its own. The room above it stays at the top
// of its page, as on the first page of a document.
#pragma once

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

inline bool BeginsText(const TParagraph& par) {
  return par.AHasAttrib(attr::BeginsText);
}

}  // namespace vexa
