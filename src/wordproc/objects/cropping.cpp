#include "wordproc/objects/cropping.h"

#include <algorithm>
#include <array>

#include "platform/runtime/error.h"
#include "platform/runtime/little_endian.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr int kCroppedJpegQuality = 92;
constexpr size_t kEmfSizeOfHeader = 4, kEmfFrameOffset = 24, kEmfSizeOffset = 48, kEmfCountOffset = 52;

bool IsMetafile(const TPicture& picture) {
  return picture.Kind() == ImageKind::Emf || picture.Kind() == ImageKind::Wmf;
}

// No margin is wider than the picture, so that a small file cannot ask for a huge one.
bool LeavesAPart(int64_t whole, int64_t before, int64_t after) {
  return whole > 0 && before + after < whole && std::min(before, after) >= -whole;
}

TQXRect PartOf(const TQXRect& all, TQXSize whole, const TQXRect& cut) {
  const double x = (double(all.right) - all.left) / whole.cx, y = (double(all.bottom) - all.top) / whole.cy;
  return {Round(all.left + cut.left * x), Round(all.top + cut.top * y), Round(all.right - cut.right * x),
          Round(all.bottom - cut.bottom * y)};
}

// What is cut off stays in the records. Those that play a metafile leave a margin around its frame, where it
// would show, so the first record keeps the drawing inside, on the sides that are cut.
void ClipToFrame(std::string& bytes, const EmfHeader& header, const TQXRect& frame, const TQXRect& cut) {
  constexpr int kOpen = 1 << 26;
  constexpr uint32_t kRecordSize = 24;
  const auto pixels = [](int hundredths, int device, int millimeters) {
    return MulDiv(hundredths, device, std::max(millimeters, 1) * 100);
  };
  const auto across = [&](int x) { return pixels(x, header.device.cx, header.millimeters.cx); };
  const auto down = [&](int y) { return pixels(y, header.device.cy, header.millimeters.cy); };
  const TQXRect clip{cut.left > 0 ? across(frame.left) : -kOpen, cut.top > 0 ? down(frame.top) : -kOpen,
                     cut.right > 0 ? across(frame.right) : kOpen,
                     cut.bottom > 0 ? down(frame.bottom) : kOpen};
  std::string record;
  AppendLittleEndian(record, uint32_t{EMR_INTERSECTCLIPRECT});
  AppendLittleEndian(record, kRecordSize);
  AppendLittleEndian(record, clip);
  const auto number = [&](size_t offset) { return ReadLittleEndian<uint32_t>(bytes, offset); };
  const uint32_t start = number(kEmfSizeOfHeader), size = number(kEmfSizeOffset);
  if (start > bytes.size() || size > UINT32_MAX - kRecordSize) return;
  PatchLittleEndian(bytes, kEmfSizeOffset, size + kRecordSize);
  PatchLittleEndian(bytes, kEmfCountOffset, header.records + 1);
  bytes.insert(start, record);
}

// The frame is what is stretched over the place of a metafile.
std::optional<TPicture> CroppedMetafile(const TPicture& picture, TQXSize whole, const TQXRect& cut) {
  const std::optional<EmfHeader> header = ReadEmfHeader(picture.Bytes());
  if (!header) return std::nullopt;
  const TQXRect frame = PartOf(header->frame, whole, cut);
  if (frame.right <= frame.left || frame.bottom <= frame.top) return std::nullopt;
  std::string bytes(ByteText(picture.Bytes()));
  PatchLittleEndian(bytes, kEmfFrameOffset, frame);
  ClipToFrame(bytes, *header, frame, cut);
  return TPicture::FromBytes(ByteSpan(bytes));
}

constexpr size_t kBytesWithAlpha = 4;

TBitmap EmptyLike(const TBitmap& other, int width, int height) {
  TBitmap bitmap(width, height, other.HasAlpha() ? PixelFormat::Bit32 : PixelFormat::Bit24);
  bitmap.SetHasAlpha(other.HasAlpha());
  bitmap.dotsPerInch = other.dotsPerInch;
  return bitmap;
}

std::optional<TPicture> InFormatOf(const TPicture& picture, const TBitmap& pixels) {
  return TPicture::FromBytes(picture.Kind() == ImageKind::Jpeg ? WriteJpeg(pixels, kCroppedJpegQuality)
                                                               : WritePng(pixels));
}

std::optional<TPicture> CroppedPixels(const TPicture& picture, TQXSize whole, const TQXRect& cut) {
  const TBitmap& all = picture.Bitmap();
  const TQXRect part = PartOf({0, 0, all.Width(), all.Height()}, whole, cut);
  if (part.Width() <= 0 || part.Height() <= 0) return std::nullopt;

  TBitmap pixels = EmptyLike(all, part.Width(), part.Height());
  for (int y = std::max(part.top, 0); y < std::min(part.bottom, all.Height()); ++y)
    for (int x = std::max(part.left, 0); x < std::min(part.right, all.Width()); ++x) {
      if (all.HasAlpha())
        std::copy_n(all.Row(y) + x * kBytesWithAlpha, kBytesWithAlpha,
                    pixels.Row(y - part.top) + (x - part.left) * kBytesWithAlpha);
      else
        pixels.SetPixel(x - part.left, y - part.top, all.Pixel(x, y));
    }
  return InFormatOf(picture, pixels);
}

std::optional<TPicture> PixelsInTone(const TPicture& picture, PictureTone tone) {
  std::array<uint8_t, 256> changed;
  for (size_t value = 0; value < changed.size(); ++value) {
    const double part = (static_cast<double>(value) / 255 - 0.5) * tone.gain + 0.5 + tone.lift;
    changed[value] = static_cast<uint8_t>(Round(std::clamp(part, 0.0, 1.0) * 255));
  }
  const TBitmap& before = picture.Bitmap();
  if (before.Width() <= 0 || before.Height() <= 0) return std::nullopt;  // it cannot be decoded
  TBitmap after = EmptyLike(before, before.Width(), before.Height());
  for (int y = 0; y < before.Height(); ++y)
    for (int x = 0; x < before.Width(); ++x) {
      if (before.HasAlpha()) {
        const auto* from = before.Row(y) + x * kBytesWithAlpha;
        auto* to = after.Row(y) + x * kBytesWithAlpha;
        for (size_t i = 0; i < kBytesWithAlpha; ++i) to[i] = i < 3 ? changed[from[i]] : from[i];
      } else {
        const Colour colour = before.Pixel(x, y);
        after.SetPixel(x, y, Rgb(changed[RedOf(colour)], changed[GreenOf(colour)], changed[BlueOf(colour)]));
      }
    }
  return InFormatOf(picture, after);
}

}  // namespace

std::optional<TPicture> QXCroppedPicture(const TPicture& picture, TQXSize whole, const TQXRect& cut) {
  if ((cut.left | cut.top | cut.right | cut.bottom) == 0 || !LeavesAPart(whole.cx, cut.left, cut.right) ||
      !LeavesAPart(whole.cy, cut.top, cut.bottom))
    return std::nullopt;
  try {
    return IsMetafile(picture) ? CroppedMetafile(picture, whole, cut) : CroppedPixels(picture, whole, cut);
  } catch (const Error&) {
    return std::nullopt;
  }
}

std::optional<TPicture> QXPictureInTone(const TPicture& picture, PictureTone tone) {
  if (tone == PictureTone{} || IsMetafile(picture)) return std::nullopt;
  try {
    return PixelsInTone(picture, tone);
  } catch (const Error&) {
    return std::nullopt;
  }
}

}  // namespace vexa
