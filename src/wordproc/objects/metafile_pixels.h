// Metafiles for those who can only take pixels.
#pragma once

#include "platform/canvas/picture.h"

namespace vexa {

// On white. A size that no page could use is made smaller.
TBitmap QXMetafilePixels(const TPicture& metafile, TQXSize size);

}  // namespace vexa
