// Word processors anchor a box, a picture or a note in the nearest paragraph. In a template that may be a
// marker, which is not printed itself.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

bool HasAnchored(const TParagraph& marker);
void MoveAnchored(TParagraph& marker, TParagraph& receiver);  // before its first text

}  // namespace vexa
