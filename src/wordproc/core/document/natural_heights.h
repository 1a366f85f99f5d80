// Whether lines stand as far apart as their font asks, and rows are as high as their text and one border. A
// document says it for its text, and what was joined to it from others keeps what was said there.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

bool HasNaturalHeights(const TParagraph& par, bool ofDocument);
// From this paragraph on, all come from another document.
void KeepNaturalHeights(TParagraph* first, bool ofTheirs, bool ofDocument);

}  // namespace vexa
