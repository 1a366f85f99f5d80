// The rows of a PNG file as they were compressed, with a filter each. A PDF can take them over.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/images/bitmap.h"

namespace vexa {

struct PngRows {
  int32_t width = 0, height = 0;
  int colourType = 0;  // 0 gray, 2 truecolour, 3 palette
  int bitDepth = 0;    // 1 to 8
  std::vector<Colour> palette;
  std::string data;
  std::string alpha;  // a byte for each pixel, packed and filtered, too; empty for an opaque picture
};
// Nothing for a file that is interlaced or transparent in some place, or has no sound row. Those behind the
// first that is damaged are white. Alpha of 8 bits for each pixel can be split off, unless there is damage.
std::optional<PngRows> ReadPngRows(std::span<const uint8_t> bytes, bool splitsAlpha = false);
// Whether it can be, without looking at the pixels.
bool IsPngTransparent(std::span<const uint8_t> bytes);

}  // namespace vexa
