// Large pictures of a metafile reach a PDF as small files that are made row by row. Drawn like the others,
// each would lie in memory several times: as a bitmap, in the recording of the page and in the PDF.
#include <algorithm>

#include "platform/images/picture_rows.h"
#include "platform/playback/player.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

constexpr int kSolid = 255;

// How a picture covers what lies below it.
struct Cover {
  // The constant lies in bits 16 to 23 and the flag in bit 24: 0x01800000 means a constant of 128
  // together with alpha by pixel.
  explicit Cover(uint32_t blend) : constant(blend >> 16 & 255), perPixel(blend >> 24 & 1) {
    // Some programs leave the value empty.
    if (constant == 0) constant = kSolid;
  }
  uint32_t constant;
  bool perPixel;  // colours are darkened by their alpha
};

// Cuts a rectangle out of another picture while its rows go by. The rectangle must lie within that
// picture and not be empty, and Next may be called once for each of its rows, from the top down.
class PartOfPicture : public PictureRows {
 public:
  PartOfPicture(std::unique_ptr<PictureRows> whole, const TQXRect& part, const Cover& cover)
      : whole_(std::move(whole)),
        cover_(cover),
        left_(static_cast<size_t>(part.left)),
        row_(size_t(whole_->width) * size_t(whole_->channels)),
        alpha_(whole_->hasAlpha ? size_t(whole_->width) : 0) {
    // Without alpha in the source there is nothing to take from each pixel, and the row of alpha
    // is empty.
    cover_.perPixel = cover_.perPixel && whole_->hasAlpha;
    width = part.Width();
    height = part.Height();
    dotsPerInch = whole_->dotsPerInch;
    hasAlpha = cover_.perPixel || cover_.constant != kSolid;
    // Blended rows leave as three colour bytes, since brightened colours need not be in the
    // palette. Opaque ones keep the form of the source, palette included.
    channels = hasAlpha ? 3 : whole_->channels;
    if (!hasAlpha) palette = whole_->palette;
    // Rows come only in order, so those above the part are read and dropped.
    for (int32_t y = 0; y < part.top; ++y) whole_->Next(row_.data(), alpha_.data());
  }

  void Next(uint8_t* pixels, uint8_t* alpha) override {
    whole_->Next(row_.data(), alpha_.data());
    const size_t count = static_cast<size_t>(width), step = static_cast<size_t>(whole_->channels);
    const uint8_t* from = &row_[left_ * step];
    // Samples are copied as they are, palette indices too, and the caller's alpha is not written.
    if (!hasAlpha) {
      std::copy_n(from, count * step, pixels);
      return;
    }
    for (size_t x = 0; x < count; ++x, from += step, pixels += 3) {
      const int own = cover_.perPixel ? alpha_[left_ + x] : kSolid;
      // A single byte is a grey level if there is no palette, and an index into it otherwise.
      const Colour colour = step == 3                 ? Rgb(from[0], from[1], from[2])
                            : whole_->palette.empty() ? Rgb(*from, *from, *from)
                                                      : whole_->palette[*from];
      // Undoes the darkening, with rounding: 64 under an alpha of 128 gives (64 * 255 + 64) / 128
      // = 128. Alpha 0 would divide by zero, and a colour brighter than its alpha allows is held
      // at 255.
      const auto brightened = [&](int value) {
        return static_cast<uint8_t>(own == 0 ? value : std::min(kSolid, (value * kSolid + own / 2) / own));
      };
      pixels[0] = brightened(RedOf(colour));
      pixels[1] = brightened(GreenOf(colour));
      pixels[2] = brightened(BlueOf(colour));
      // Both kinds of alpha are multiplied: 128 under a constant of 128 gives 64.
      alpha[x] = static_cast<uint8_t>(own * cover_.constant / kSolid);
    }
  }

 private:
  std::unique_ptr<PictureRows> whole_;
  Cover cover_;
  size_t left_;
  std::vector<uint8_t> row_, alpha_;
};

// Each of them stands for a square of pixels.
class SomePixels : public PictureRows {
 public:
  // The base copies the description before the pointer is moved away, and the buffers are sized by
  // the full width before the body makes it smaller.
  SomePixels(std::unique_ptr<PictureRows> all, int32_t side)
      : PictureRows(*all),
        all_(std::move(all)),
        side_(side),
        row_(static_cast<size_t>(width) * static_cast<size_t>(channels)),
        alpha_(hasAlpha ? static_cast<size_t>(width) : 0) {
    // What is left over at the right and at the bottom is dropped: a width of 10 with a side of 3
    // gives 3 pixels, from columns 0, 3 and 6.
    width = std::max(width / side, 1);
    height = std::max(height / side, 1);
  }

  void Next(uint8_t* pixels, uint8_t* alpha) override {
    // The first call reads one row and later ones a whole side, which gives rows 0, 3, 6 for a
    // side of 3. The source is thus not read beyond its last row.
    for (int32_t i = 0; i < (y_ == 0 ? 1 : side_); ++i) all_->Next(row_.data(), alpha_.data());
    ++y_;
    const auto size = static_cast<size_t>(channels), side = static_cast<size_t>(side_);
    for (size_t x = 0; x < static_cast<size_t>(width); ++x) {
      // Takes the first pixel of the square and mixes nothing, so palette indices stay valid.
      std::copy_n(&row_[x * side * size], size, pixels + x * size);
      if (hasAlpha) alpha[x] = alpha_[x * side];
    }
  }

 private:
  std::unique_ptr<PictureRows> all_;
  int32_t side_, y_ = 0;
  std::vector<uint8_t> row_, alpha_;
};

// Colours that came multiplied with their alpha, as plain ones.
void Unmultiply(TBitmap& bitmap) {
  // Expects four bytes a pixel with the alpha last. An alpha of 0 has no colour to restore, and
  // 255 changes nothing.
  for (int32_t y = 0; y < bitmap.Height(); ++y) {
    uint8_t* p = bitmap.Row(y);
    for (int32_t x = 0; x < bitmap.Width(); ++x, p += 4)
      if (p[3] != 0 && p[3] != 255)
        for (int i = 0; i < 3; ++i)
          p[i] = static_cast<uint8_t>(std::min(255, (p[i] * 255 + p[3] / 2) / p[3]));
  }
  bitmap.SetHasAlpha(true);
}

}  // namespace

std::unique_ptr<PictureRows> RecordPlayer::OpenPart(const RecordBitmap& bitmap, const DibInfo& dib,
                                                    uint32_t colourUse, const PartOf& partOf,
                                                    uint32_t blend) const {
  auto whole = OpenDib(bitmap.info, bitmap.bits);
  // Must come before the part is made, whose constructor copies the palette.
  TakePalette(whole->palette, bitmap, dib, colourUse);
  const TQXRect part = partOf(whole->width, whole->height);
  const TQXRect within{std::max(part.left, 0), std::max(part.top, 0), std::min(part.right, whole->width),
                       std::min(part.bottom, whole->height)};
  // Both callers catch this: one then has no bitmap, the other an empty file.
  if (within.left >= within.right || within.top >= within.bottom) throw Error("Nothing of it is shown");
  return std::make_unique<PartOfPicture>(std::move(whole), within, Cover(blend));
}

// What is combined with the page lies in its recording as pixels, so of very many only some are taken. So it
// is with all that becomes pixels at once, but a host's recording has its pictures whole.
std::optional<TBitmap> RecordPlayer::BitmapToCombine(const RecordView& record, uint64_t referenceAt,
                                                     uint32_t colourUse, const PartOf& partOf, TQXRect& part,
                                                     bool darkened, int32_t* side) {
  constexpr int64_t kVeryMany = 1 << 24, kEnough = 1 << 23, kFew = 1 << 21;
  const std::optional<RecordBitmap> found = BitmapInRecord(record, referenceAt);
  const std::optional<DibInfo> dib = found ? ReadDibInfo(found->info) : std::nullopt;
  const int64_t pixels = dib ? dib->width * dib->height : 0;
  // The first picture is judged by its own size alone. Once the sum would pass 16777216 pixels, a
  // further one is thinned out if it has more than 2097152.
  const bool areMany = combinedPixels_ > 0 && combinedPixels_ + pixels > kVeryMany;
  // Taken whole, and the part is a rectangle within it. A record without a readable bitmap comes
  // this way as well and adds no pixels. The side is not written here, so the caller has to set it
  // beforehand.
  if ((!take_ && dc_.IsRecording()) || !dib || dib->bitCount == 1 || pixels <= (areMany ? kFew : kVeryMany)) {
    combinedPixels_ += pixels;
    std::optional<TBitmap> bitmap = Bitmap(record, referenceAt, colourUse);
    if (!bitmap) return std::nullopt;
    part = partOf(bitmap->Width(), bitmap->Height());
    if (darkened && bitmap->Format() == PixelFormat::Bit32) Unmultiply(*bitmap);
    return bitmap;
  }
  combinedPixels_ += kFew;
  try {
    // The flag in bit 24 has the colours made plain row by row, so no second pass over the bitmap
    // is needed.
    auto rows = OpenPart(*found, *dib, colourUse, partOf, kOpaque | uint32_t{darkened} << 24);
    // The smallest side that brings the pixels under the limit: 8000 by 6000 has 48 million, a
    // quarter of which is still above 8388608, so the side becomes 3.
    int32_t step = 1;
    while (int64_t{rows->width} * rows->height / step / step > (areMany ? kFew : kEnough)) ++step;
    if (side) *side = step;
    SomePixels some(std::move(rows), step);
    TBitmap bitmap = ReadBitmap(some);
    // The rows were cut to the part already, so all of the bitmap is shown.
    part = bitmap.Bounds();
    return bitmap;
  } catch (const Error&) {
    return std::nullopt;
  }
}

bool RecordPlayer::HandOver(const RecordView& record, uint64_t referenceAt, uint32_t colourUse,
                            const TQXRect& target, const PartOf& partOf, uint32_t blend) {
  constexpr int64_t kManyPixels = 1 << 18;
  if (!take_) return false;
  const std::optional<RecordBitmap> found = BitmapInRecord(record, referenceAt);
  const std::optional<DibInfo> dib = found ? ReadDibInfo(found->info) : std::nullopt;
  // Those of two colours are small.
  if (!dib || dib->bitCount == 1 || dib->width * dib->height < kManyPixels) return false;
  // The function refers to locals of this call, so it must be used before the taker returns.
  take_(target, number_, [&]() -> std::vector<uint8_t> {
    try {
      const TQXRect whole{0, 0, int32_t(dib->width), int32_t(dib->height)};
      // A JPEG that is shown whole and opaque goes out with its own bytes, without being decoded.
      if (dib->compression == kDibIsJpeg && blend == kOpaque && partOf(dib->width, dib->height) == whole)
        return {found->bits.begin(), found->bits.end()};
      return PackPicture([&] { return OpenPart(*found, *dib, colourUse, partOf, blend); });
    } catch (const Error&) {
      return {};
    }
  });
  // Also when the packing failed and gave an empty file: the picture counts as taken over.
  return true;
}

}  // namespace vexa
