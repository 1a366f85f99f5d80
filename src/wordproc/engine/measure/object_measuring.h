// Inline objects keep the size at which they were last measured.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

// Twips. Unlike a change of size by anybody else, this does not make the object's paragraph stale.
void StoreMeasuredSize(TQXTextObj& object, int width, int height);

}  // namespace vexa
