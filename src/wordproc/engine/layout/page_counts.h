// Fields that say how many pages there are. They are measured while the pages are still being made.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa::layout {

// Gives them the text that readers and saved files get, now that all pages are there: those in headers, notes
// and boxes, and if there are any, in the body. The painter makes room for it by itself.
void UpdatePageCounts(TQXRTFDataBlock& body, bool inBody);

}  // namespace vexa::layout
