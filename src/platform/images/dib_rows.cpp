// Bitmaps of records, decoded a few rows at a time.
#include <algorithm>
#include <cstring>

#include "platform/images/dib.h"
#include "platform/images/formats.h"
#include "platform/images/picture_rows.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

constexpr uint32_t kOldHeader = 12;  // it has a height of 16 bits
constexpr int64_t kRowsAtOnce = 64;

// Rows that are not compressed stand alone, so some of them make a bitmap of their own.
class BandedRows : public PictureRows {
 public:
  BandedRows(const DibInfo& dib, std::span<const uint8_t> info, std::span<const uint8_t> bits)
      : dib_(dib), info_(info.begin(), info.end()), bits_(bits) {
    width = static_cast<int32_t>(dib.width);
    height = static_cast<int32_t>(dib.height);
    dotsPerInch = dib.dotsPerInch;
    OpenBand();
    channels = band_->channels;
    palette = band_->palette;
    hasAlpha = band_->hasAlpha;
  }

  void Next(uint8_t* pixels, uint8_t* alpha) override {
    if (y_ > 0 && y_ % kRowsAtOnce == 0) OpenBand();
    band_->Next(pixels, alpha);
    ++y_;
  }

 private:
  void OpenBand() {
    const int64_t rows = std::min(kRowsAtOnce, dib_.height - y_),
                  stride = DibStride(dib_.width, dib_.bitCount);
    const int64_t first = dib_.topDown ? y_ : dib_.height - y_ - rows;
    const auto count = static_cast<int32_t>(dib_.topDown ? -rows : rows);
    if (info_.size() > kOldHeader && info_[0] != kOldHeader)
      std::memcpy(&info_[8], &count, sizeof count);
    else
      std::memcpy(&info_[6], &count, sizeof(uint16_t));
    auto bitmap = TBitmap::FromDib(
        info_, bits_.subspan(static_cast<size_t>(first * stride), static_cast<size_t>(rows * stride)));
    if (!bitmap) throw Error("The bitmap is damaged");
    // Whoever asks for the alpha of such a bitmap knows that it has some.
    bitmap->SetHasAlpha(bitmap->Format() == PixelFormat::Bit32);
    band_ = RowsOf(std::make_shared<const TBitmap>(*std::move(bitmap)));
  }

  DibInfo dib_;
  std::vector<uint8_t> info_;
  std::span<const uint8_t> bits_;
  std::unique_ptr<PictureRows> band_;
  int64_t y_ = 0;
};

}  // namespace

std::unique_ptr<PictureRows> OpenDib(std::span<const uint8_t> info, std::span<const uint8_t> bits) {
  const auto dib = ReadDibInfo(info);
  if (!dib) throw Error("The bitmap is damaged");
  if (!KeepsClaimedSize(*dib, bits)) throw Error("The bitmap is larger than it claims");
  if (dib->compression == kDibIsPng) return OpenPng(bits);
  if (dib->HasPlainRows() && DibFits(info, bits)) return std::make_unique<BandedRows>(*dib, info, bits);
  auto bitmap = TBitmap::FromDib(info, bits);
  if (!bitmap) throw Error("The bitmap is damaged or too large");
  return RowsOf(std::make_shared<const TBitmap>(*std::move(bitmap)));
}

}  // namespace vexa
