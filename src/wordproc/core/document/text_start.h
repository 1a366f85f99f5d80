// The first paragraph of a text that was appended on a page of its own, which is laid out as the first page of
// a document: room above paragraphs stays at the top of its columns, and the page begins also if this one is
// hidden.
#pragma once

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

constexpr uint8_t kBeginsTextCode = 216;  // has no name; only the native format stores it

inline bool BeginsText(const TParagraph& par) {
  return par.AHasAttrib(kBeginsTextCode);
}

}  // namespace vexa
