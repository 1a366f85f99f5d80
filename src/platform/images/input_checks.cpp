/*
 * Turns away picture sizes that are over the limits or too large for their data, finds where a
 * JPEG file begins, and sorts failures of the libraries by their texts.
 */
#include "platform/images/input_checks.h"

#include <algorithm>
#include <new>

#include "platform/images/dib.h"
#include "platform/runtime/limits.h"

namespace vexa {

bool IsSizeSound(int64_t width, int64_t height, int bitCount, uint64_t dataBytes, uint32_t pixelsPerByte) {
  constexpr uint64_t kFreePixels = 1'000'000;  // of files that were cut off
  if (width <= 0 || height <= 0 || width > kMaxPictureSide || height > kMaxPictureSide) return false;
  if (DibStride(width, bitCount) * height > kMaxPictureBytes) return false;
  const uint64_t pixels = uint64_t(width) * height;
  // At 512 pixels a byte, 4,000,000 pixels need at least 7812 bytes; up to 1,000,000 need none.
  return pixels <= kFreePixels || pixels / pixelsPerByte <= dataBytes;
}

std::span<const uint8_t> FindJpeg(std::span<const uint8_t> bytes) {
  constexpr size_t kMostJunk = 1024;
  constexpr uint8_t kStart[] = {0xFF, 0xD8, 0xFF};
  // The start may lie at offset 1024 at most.
  const auto area = bytes.first(std::min(bytes.size(), kMostJunk + sizeof kStart));
  const auto at = std::search(area.begin(), area.end(), std::begin(kStart), std::end(kStart));
  return at == area.end() ? std::span<const uint8_t>() : bytes.subspan(at - area.begin());
}

// The first two texts lack their first letter, so that either case matches.
void ThrowIfOutOfMemory(std::string_view reason) {
  // libpng and zlib, libjpeg, and giflib.
  for (const std::string_view known : {"ut of memory", "nsufficient memory", "Failed to allocate"})
    if (reason.find(known) != reason.npos) throw std::bad_alloc();
}

}  // namespace vexa
