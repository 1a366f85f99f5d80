// What is put in at the cursor is there to be read, whatever its place looks like.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

// Before something is put in at the caret. The ground of the paragraph before may have stayed behind, also
// where a host has made the words bold.
void LetBeSeen(TQXRTFDataCursor& cursor);
// Only its paragraph: what a file hides as a whole then hides only its own words. In a merge, values are
// hidden with their fields.
void LetBeSeen(TParagraph& par);

}  // namespace vexa
