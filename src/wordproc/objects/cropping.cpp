#include "wordproc/objects/cropping.h"

#include <algorithm>

#include "platform/runtime/error.h"
#include "platform/runtime/little_endian.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr int kCroppedJpegQuality = 92;
constexpr size_t kEmfFrameOffset = 24;

// No margin is wider than the picture, so that a small file cannot ask for a huge one.
bool LeavesAPart(int64_t whole, int64_t before, int64_t after) {
  return whole > 0 && before + after < whole && std::min(before, after) >= -whole;
}

TQXRect PartOf(const TQXRect& all, TQXSize whole, const TQXRect& cut) {
  const double x = (double(all.right) - all.left) / whole.cx, y = (double(all.bottom) - all.top) / whole.cy;
  return {Round(all.left + cut.left * x), Round(all.top + cut.top * y), Round(all.right - cut.right * x),
          Round(all.bottom - cut.bottom * y)};
}

// The frame is what is stretched over the place of a metafile.
std::optional<TPicture> CroppedMetafile(const TPicture& picture, TQXSize whole, const TQXRect& cut) {
  const std::optional<EmfHeader> header = ReadEmfHeader(picture.Bytes());
  if (!header) return std::nullopt;
  const TQXRect frame = PartOf(header->frame, whole, cut);
  if (frame.right <= frame.left || frame.bottom <= frame.top) return std::nullopt;
  std::string bytes(ByteText(picture.Bytes()));
  PatchLittleEndian(bytes, kEmfFrameOffset, frame);
  return TPicture::FromBytes(ByteSpan(bytes));
}

std::optional<TPicture> CroppedPixels(const TPicture& picture, TQXSize whole, const TQXRect& cut) {
  const TBitmap& all = picture.Bitmap();
  const TQXRect part = PartOf({0, 0, all.Width(), all.Height()}, whole, cut);
  if (part.Width() <= 0 || part.Height() <= 0) return std::nullopt;

  TBitmap pixels(part.Width(), part.Height(), all.HasAlpha() ? PixelFormat::Bit32 : PixelFormat::Bit24);
  pixels.SetHasAlpha(all.HasAlpha());
  pixels.dotsPerInch = all.dotsPerInch;
  constexpr size_t kBytesWithAlpha = 4;
  for (int y = std::max(part.top, 0); y < std::min(part.bottom, all.Height()); ++y)
    for (int x = std::max(part.left, 0); x < std::min(part.right, all.Width()); ++x) {
      if (all.HasAlpha())
        std::copy_n(all.Row(y) + x * kBytesWithAlpha, kBytesWithAlpha,
                    pixels.Row(y - part.top) + (x - part.left) * kBytesWithAlpha);
      else
        pixels.SetPixel(x - part.left, y - part.top, all.Pixel(x, y));
    }
  return TPicture::FromBytes(picture.Kind() == ImageKind::Jpeg ? WriteJpeg(pixels, kCroppedJpegQuality)
                                                               : WritePng(pixels));
}

}  // namespace

std::optional<TPicture> QXCroppedPicture(const TPicture& picture, TQXSize whole, const TQXRect& cut) {
  if ((cut.left | cut.top | cut.right | cut.bottom) == 0 || !LeavesAPart(whole.cx, cut.left, cut.right) ||
      !LeavesAPart(whole.cy, cut.top, cut.bottom))
    return std::nullopt;
  const bool metafile = picture.Kind() == ImageKind::Emf || picture.Kind() == ImageKind::Wmf;
  try {
    return metafile ? CroppedMetafile(picture, whole, cut) : CroppedPixels(picture, whole, cut);
  } catch (const Error&) {
    return std::nullopt;
  }
}

}  // namespace vexa
