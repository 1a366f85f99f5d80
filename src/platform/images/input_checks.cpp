#include "platform/images/input_checks.h"

#include "platform/images/formats.h"
#include "platform/metafile/records.h"
#include "platform/metafile/wmf.h"

namespace vexa {
namespace {

bool StartsWith(std::span<const uint8_t> bytes, std::string_view start) {
  return bytes.size() >= start.size() && std::memcmp(bytes.data(), start.data(), start.size()) == 0;
}

}  // namespace

bool IsSizeSound(int64_t width, int64_t height, int bitCount, uint64_t dataBytes, uint32_t pixelsPerByte) {
  constexpr int64_t kMostBytes = int64_t(1) << 30, kLongestSide = 1 << 20;
  constexpr uint64_t kFreePixels = 20'000'000;  // a page at 400 dots an inch
  if (width <= 0 || height <= 0 || width > kLongestSide || height > kLongestSide) return false;
  if (DibStride(width, bitCount) * height > kMostBytes) return false;
  const uint64_t pixels = uint64_t(width) * height;
  return pixels <= kFreePixels || pixels / pixelsPerByte <= dataBytes;
}

std::span<const uint8_t> FindJpeg(std::span<const uint8_t> bytes) {
  constexpr size_t kMostJunk = 1024;
  constexpr uint8_t kStart[] = {0xFF, 0xD8, 0xFF};
  const auto area = bytes.first(std::min(bytes.size(), kMostJunk + sizeof kStart));
  const auto at = std::search(area.begin(), area.end(), std::begin(kStart), std::end(kStart));
  return at == area.end() ? std::span<const uint8_t>() : bytes.subspan(at - area.begin());
}

ImageKind DetectImage(std::span<const uint8_t> bytes) {
  if (StartsWith(bytes, "\xFF\xD8\xFF")) return ImageKind::Jpeg;
  if (StartsWith(bytes, "\x89PNG\r\n\x1A\n")) return ImageKind::Png;
  if (StartsWith(bytes, "GIF87a") || StartsWith(bytes, "GIF89a")) return ImageKind::Gif;
  if (StartsWith(bytes, "BM") && bytes.size() >= 26) return ImageKind::Bmp;
  if (ReadEmfHeader(bytes)) return ImageKind::Emf;
  if (ReadWmfHeader(bytes)) return ImageKind::Wmf;
  return ReadJpegInfo(bytes) ? ImageKind::Jpeg : ImageKind::Unknown;
}

}  // namespace vexa
