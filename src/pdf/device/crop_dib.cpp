#include "pdf/device/crop_dib.h"

#include <algorithm>
#include <cstring>

namespace vexa {

bool CropDIBits(std::span<uint8_t> bits, BitmapInfoHeader& Info, int32_t x, int32_t y, int32_t w, int32_t h) {
  constexpr int kPixel = 3;
  int64_t width = std::abs(int64_t(Info.biWidth)), height = std::abs(int64_t(Info.biHeight));
  Info.biWidth = static_cast<int32_t>(std::min<int64_t>(width, INT32_MAX));
  Info.biHeight = static_cast<int32_t>(std::min<int64_t>(height, INT32_MAX));
  if (Info.biBitCount != 8 * kPixel || x < 0 || y < 0) return false;
  if (x == 0 && y == 0 && width <= w && height <= h) return false;

  int64_t newWidth = std::min<int64_t>(w, width - x), newHeight = std::min<int64_t>(h, height - y);
  int64_t stride = DibStride(width, Info.biBitCount), newStride = DibStride(newWidth, Info.biBitCount);
  if (newWidth <= 0 || newHeight <= 0 || (y + newHeight) * stride > std::ssize(bits)) return false;
  uint8_t* target = bits.data();
  const uint8_t* source = bits.data() + y * stride + int64_t(x) * kPixel;
  for (int64_t row = 0; row < newHeight; ++row, target += newStride, source += stride)
    std::memmove(target, source, static_cast<size_t>(newWidth * kPixel));
  Info.biWidth = static_cast<int32_t>(newWidth);
  Info.biHeight = static_cast<int32_t>(newHeight);
  return true;
}

}  // namespace vexa
