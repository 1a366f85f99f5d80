// The first paragraph of a text that was appended with pages of its own. The room above it stays at the top
// of its page, as on the first page of a document.
#pragma once

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

constexpr uint8_t kBeginsTextCode = 216;  // has no name, and is never stored

inline bool BeginsText(const TParagraph& par) {
  return par.AHasAttrib(kBeginsTextCode);
}

}  // namespace vexa
