// BMP files:
//   0 "BM"  2 size of the file (u32)  6 zeros  10 start of the rows (u32)
//   14 a bitmap description with its colours
#include <algorithm>

#include "platform/images/dib.h"
#include "platform/images/formats.h"
#include "platform/images/input_checks.h"
#include "platform/images/picture_rows.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/record_view.h"

namespace vexa {
namespace {

constexpr uint32_t kFileHeaderSize = 14;

// The rows of a file that is not compressed.
class BmpPicture : public PictureRows {
 public:
  explicit BmpPicture(const BmpParts& parts) : dib_(parts.dib), bits_(parts.bits) {
    width = static_cast<int32_t>(dib_.width);
    height = static_cast<int32_t>(dib_.height);
    dotsPerInch = dib_.dotsPerInch;
    if (dib_.bitCount > 8) return;
    channels = 1;
    palette = ReadDibColours(dib_, parts.info);
    palette.resize(size_t{1} << dib_.bitCount, Colour{palette.front()});
  }

  // Their order is blue, green and red.
  void Next(uint8_t* pixels, uint8_t* /*alpha*/) override {
    const int64_t y = y_++, stride = DibStride(dib_.width, dib_.bitCount);
    const int64_t at = (dib_.topDown ? y : dib_.height - 1 - y) * stride;
    const uint8_t* from = bits_.data() + at;
    if (channels == 1) return SplitNumbers(from, dib_.bitCount, width, pixels);
    const int step = dib_.bitCount / 8;
    for (int32_t x = 0; x < width; ++x, from += step, pixels += 3) std::reverse_copy(from, from + 3, pixels);
  }

 private:
  DibInfo dib_;
  std::span<const uint8_t> bits_;
  int64_t y_ = 0;
};

}  // namespace

BmpParts ReadBmpParts(std::span<const uint8_t> bytes) {
  const RecordView file(bytes);
  const auto info =
      bytes.size() > kFileHeaderSize ? bytes.subspan(kFileHeaderSize) : std::span<const uint8_t>();
  const auto dib = ReadDibInfo(info);
  if (file.U16(0) != 0x4D42 || !dib) throw Error("This is not a bitmap picture");
  uint64_t bitsAt = file.U32(10);
  if (bitsAt <= kFileHeaderSize || bitsAt >= bytes.size()) bitsAt = kFileHeaderSize + PackedDibBitsAt(*dib);
  if (bitsAt >= bytes.size()) throw Error("The bitmap picture has no pixels");
  return {*dib, bytes.subspan(kFileHeaderSize, bitsAt - kFileHeaderSize), bytes.subspan(bitsAt)};
}

std::unique_ptr<PictureRows> OpenBmp(std::span<const uint8_t> bytes) {
  const BmpParts parts = ReadBmpParts(bytes);
  const DibInfo& dib = parts.dib;
  const bool isPlain = dib.compression == 0 && dib.bitCount != 16;
  const bool lacksColours = dib.bitCount <= 8 && ReadDibColours(dib, parts.info).empty();
  if (!isPlain || lacksColours || !DibFits(parts.info, parts.bits) ||
      !IsSizeSound(dib.width, dib.height, dib.bitCount, bytes.size(), 1))
    return nullptr;
  return std::make_unique<BmpPicture>(parts);
}

std::unique_ptr<PictureRows> OpenAnyBmp(std::span<const uint8_t> bytes) {
  auto rows = OpenBmp(bytes);
  return rows ? std::move(rows) : RowsOf(std::make_shared<const TBitmap>(ReadBmp(bytes)));
}

TBitmap ReadBmp(std::span<const uint8_t> bytes) {
  const BmpParts parts = ReadBmpParts(bytes);
  auto bitmap = TBitmap::FromDib(parts.info, parts.bits);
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
