// Part of a bitmap as one of its own.
#pragma once

#include "platform/images/bitmap.h"

namespace vexa {

// What lies outside of the bitmap is left out. Pixel format, colours and alpha stay.
TBitmap CutOut(const TBitmap& bitmap, const TQXRect& part);

}  // namespace vexa
