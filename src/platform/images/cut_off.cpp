#include "platform/images/cut_off.h"

#include <cstdint>
#include <cstdlib>

#include "platform/runtime/little_endian.h"

namespace vexa {
namespace {

// 0 beyond the end.
template <class Number>
Number FieldAt(std::string_view bytes, size_t at) {
  return at + sizeof(Number) <= bytes.size() ? ReadLittleEndian<Number>(bytes, at) : 0;
}

// Segments are passed over up to the first scan, since they may hold a thumbnail with an end of its own.
bool JpegIsCutOff(std::string_view bytes) {
  constexpr uint8_t kMarker = 0xFF, kStartOfScan = 0xDA;
  const auto byte = [&](size_t at) { return FieldAt<uint8_t>(bytes, at); };
  size_t at = bytes.find("\xFF\xD8") + 2;
  while (byte(at) == kMarker && byte(at + 1) != kStartOfScan)
    at += byte(at + 1) == kMarker ? 1 : 2 + (byte(at + 2) << 8 | byte(at + 3));
  return bytes.find("\xFF\xD9", at) == bytes.npos;
}

// Only the first picture counts.
bool GifIsCutOff(std::string_view bytes) {
  const auto byte = [&](size_t at) { return FieldAt<uint8_t>(bytes, at); };
  const auto paletteSize = [&](size_t flagsAt) {
    return byte(flagsAt) & 0x80 ? 6 << (byte(flagsAt) & 7) : 0;
  };
  const auto afterBlocks = [&](size_t at) {
    while (byte(at) != 0) at += 1 + byte(at);
    return at + 1;
  };
  constexpr size_t kScreenFlags = 10, kScreenSize = 13, kPictureFlags = 9, kPictureHeaderSize = 11;
  size_t at = kScreenSize + paletteSize(kScreenFlags);
  while (byte(at) == '!') at = afterBlocks(at + 2);
  return afterBlocks(at + kPictureHeaderSize + paletteSize(at + kPictureFlags)) > bytes.size();
}

// The size in the file's header is often wrong, so the rows are counted.
bool BmpIsCutOff(std::string_view bytes) {
  constexpr size_t kPixelsOffset = 10, kHeaderSize = 14, kWidth = 18, kHeight = 22, kBitCount = 28,
                   kCompression = 30;
  constexpr uint32_t kInfoHeaderSize = 40;
  if (FieldAt<uint32_t>(bytes, kHeaderSize) < kInfoHeaderSize || FieldAt<uint32_t>(bytes, kCompression) != 0)
    return false;
  const uint64_t rowSize =
      (uint64_t{FieldAt<uint32_t>(bytes, kWidth)} * FieldAt<uint16_t>(bytes, kBitCount) + 31) / 32 * 4;
  const uint64_t rows = std::abs(int64_t{FieldAt<int32_t>(bytes, kHeight)});
  return FieldAt<uint32_t>(bytes, kPixelsOffset) + rowSize * rows > bytes.size();
}

// Some programs count the placeable header in the size, so that is never added.
bool WmfIsCutOff(std::string_view bytes) {
  constexpr size_t kPlaceableSize = 22, kSizeInWords = 6;
  const size_t header = bytes.starts_with("\xD7\xCD\xC6\x9A") ? kPlaceableSize : 0;
  return uint64_t{FieldAt<uint32_t>(bytes, header + kSizeInWords)} * 2 > bytes.size();
}

}  // namespace

bool IsCutOff(ImageKind kind, std::string_view bytes) {
  constexpr size_t kEmfSize = 48;
  switch (kind) {
    case ImageKind::Png: return bytes.rfind("IEND") == bytes.npos;
    case ImageKind::Jpeg: return JpegIsCutOff(bytes);
    case ImageKind::Gif: return GifIsCutOff(bytes);
    case ImageKind::Bmp: return BmpIsCutOff(bytes);
    case ImageKind::Emf: return FieldAt<uint32_t>(bytes, kEmfSize) > bytes.size();
    case ImageKind::Wmf: return WmfIsCutOff(bytes);
    case ImageKind::Unknown: break;
  }
  return false;
}

}  // namespace vexa
