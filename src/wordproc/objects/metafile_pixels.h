// Metafiles for those who can only take pixels.
#pragma once

#include "platform/canvas/picture.h"
#include "platform/graphics/device_context.h"

namespace vexa {

// How many a box has in print, which may be turned.
TQXSize QXPixelsOnPaper(const DeviceContext& dc, const TQXRect& box);

// On white. A size that no page could use is made smaller.
TBitmap QXMetafilePixels(const TPicture& metafile, TQXSize size);

}  // namespace vexa
