#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

void MakeLinesHigher(TParagraph& par);  // as high as what stands in them
// Twips. Of the highest words or fields, and of the number before them, which looks as the paragraph's end.
int HeightOfText(const TParagraph& par);

}  // namespace vexa
