// What the readers of picture files ask before they take memory for one.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "platform/runtime/types.h"

namespace vexa {

// Whether a picture of this size may be read: there is a limit, and a large one must come with some data.
// pixelsPerByte is the best that its compression can do.
bool IsSizeSound(int64_t width, int64_t height, int bitCount, uint64_t dataBytes, uint32_t pixelsPerByte);

// The size that the head of a PNG file tells, which may be beyond all that can be read. Nothing is decoded.
struct ClaimedSize {
  int64_t width = 0, height = 0;
};
ClaimedSize ReadPngSize(std::span<const uint8_t> bytes);

// The size of a GIF picture with the screen that it lies on. Raises the Error that ReadGif would, but decodes
// only one row.
TQXSize ReadGifSize(std::span<const uint8_t> bytes);

// The JPEG file in the bytes, which may begin with a little junk of a mail; empty when there is none.
std::span<const uint8_t> FindJpeg(std::span<const uint8_t> bytes);

// The libraries tell of missing memory by their texts, as of damage. But a sound picture must not be left out
// for that: this raises std::bad_alloc, which ends the whole work.
void ThrowIfOutOfMemory(std::string_view reason);

}  // namespace vexa
