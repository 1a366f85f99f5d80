// BMP files:
//   0 "BM"  2 size of the file (u32)  6 zeros  10 start of the rows (u32)
//   14 a bitmap description with its colours
#include "platform/images/dib.h"
#include "platform/images/formats.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/record_view.h"

namespace vexa {
namespace {

constexpr uint32_t kFileHeaderSize = 14;

}  // namespace

TBitmap ReadBmp(std::span<const uint8_t> bytes) {
  const RecordView file(bytes);
  const auto info =
      bytes.size() > kFileHeaderSize ? bytes.subspan(kFileHeaderSize) : std::span<const uint8_t>();
  const auto dib = ReadDibInfo(info);
  if (file.U16(0) != 0x4D42 || !dib) throw Error("This is not a bitmap picture");
  uint64_t bitsAt = file.U32(10);
  if (bitsAt <= kFileHeaderSize || bitsAt >= bytes.size()) bitsAt = kFileHeaderSize + PackedDibBitsAt(*dib);
  if (bitsAt >= bytes.size()) throw Error("The bitmap picture has no pixels");
  auto bitmap =
      TBitmap::FromDib(bytes.subspan(kFileHeaderSize, bitsAt - kFileHeaderSize), bytes.subspan(bitsAt));
  if (!bitmap) throw Error("The bitmap picture is damaged or too large");
  return *std::move(bitmap);
}

std::vector<uint8_t> WriteBmp(const TBitmap& bitmap) {
  if (bitmap.Empty()) throw Error("Cannot write an empty picture");
  BitmapInfoHeader header;
  header.biWidth = bitmap.Width();
  header.biHeight = bitmap.Height();
  header.biBitCount = static_cast<uint16_t>(bitmap.Format());
  header.biSizeImage = static_cast<uint32_t>(bitmap.Stride()) * bitmap.Height();
  header.biXPelsPerMeter = header.biYPelsPerMeter = Round(bitmap.dotsPerInch / 0.0254);
  header.biClrUsed = static_cast<uint32_t>(bitmap.Palette().size());
  // Alpha needs the longer description that names its bits.
  constexpr uint32_t kLongHeader = 108, kBitFields = 3;
  const std::array<uint32_t, 5> alphaFields = {0xFF0000, 0xFF00, 0xFF, 0xFF000000, 0x73524742};  // "sRGB"
  if (bitmap.HasAlpha()) {
    header.biSize = kLongHeader;
    header.biCompression = kBitFields;
  }
  const uint32_t bitsAt = kFileHeaderSize + header.biSize + 4 * header.biClrUsed;

  std::vector<uint8_t> out(size_t(bitsAt) + header.biSizeImage);
  size_t at = 0;
  const auto put = [&](const auto& value) {
    std::memcpy(out.data() + at, &value, sizeof value);
    at += sizeof value;
  };
  put(uint16_t(0x4D42));
  put(uint32_t(out.size()));
  put(uint32_t(0));
  put(bitsAt);
  put(header);
  if (bitmap.HasAlpha()) put(alphaFields);
  at = kFileHeaderSize + header.biSize;
  for (const Colour colour : bitmap.Palette())
    put(uint32_t(RedOf(colour) << 16 | GreenOf(colour) << 8 | BlueOf(colour)));
  for (int32_t y = bitmap.Height() - 1; y >= 0; --y, at += bitmap.Stride())
    std::memcpy(out.data() + at, bitmap.Row(y), bitmap.Stride());
  return out;
}

}  // namespace vexa
