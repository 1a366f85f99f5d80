// What the readers of picture files ask before they take memory for one.
#pragma once

#include <cstdint>
#include <span>

#include "platform/runtime/types.h"

namespace vexa {

// Whether a picture of this size may be read: there is a limit, and a large one must come with some data.
// pixelsPerByte is the best that its compression can do.
bool IsSizeSound(int64_t width, int64_t height, int bitCount, uint64_t dataBytes, uint32_t pixelsPerByte);

// The size of a GIF picture with the screen that it lies on. Raises the Error that ReadGif would, but decodes
// only one row.
TQXSize ReadGifSize(std::span<const uint8_t> bytes);

// The JPEG file in the bytes, which may begin with a little junk of a mail; empty when there is none.
std::span<const uint8_t> FindJpeg(std::span<const uint8_t> bytes);

}  // namespace vexa
