// Cuts a picture in place, so that only the part that is shown goes into the file.
#pragma once

#include <cstdint>
#include <span>

#include "platform/images/bitmap.h"

namespace vexa {

// Moves the rectangle of a 24-bit bitmap to the front of its bits and says its size in the header, whose
// height becomes positive. y counts the rows as they are stored. False, with the bits as they were, when
// nothing is cut: the rectangle holds the whole picture or starts outside, or the bits are fewer than the
// header says.
bool CropDIBits(std::span<uint8_t> bits, BitmapInfoHeader& Info, int32_t x, int32_t y, int32_t w, int32_t h);

}  // namespace vexa
