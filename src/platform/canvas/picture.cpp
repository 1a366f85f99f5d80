#include "platform/canvas/picture.h"

#include "platform/images/dib.h"
#include "platform/images/input_checks.h"
#include "platform/playback/metafile.h"
#include "platform/runtime/error.h"
#include "platform/runtime/little_endian.h"

namespace vexa {
namespace {

constexpr int64_t kFewPixels = 1'000'000;

TBitmap DrawMetafile(std::span<const uint8_t> records, int32_t width, int32_t height) {
  TBitmap bitmap(width, height, PixelFormat::Bit24);
  bitmap.dotsPerInch = 96;
  PlayIntoBitmap(records, bitmap, {0, 0, width, height});
  return bitmap;
}

TBitmap Decode(ImageKind kind, std::span<const uint8_t> bytes) {
  switch (kind) {
    case ImageKind::Jpeg: return ReadJpeg(bytes);
    case ImageKind::Png: return ReadPngBitmap(bytes);
    case ImageKind::Gif: return ReadGif(bytes);
    default: return ReadBmp(bytes);
  }
}

}  // namespace

TPicture TPicture::FromBytes(std::span<const uint8_t> bytes, std::shared_ptr<const void> owner) {
  TPicture picture;
  picture.kind_ = DetectImage(bytes);
  ClaimedSize size;
  switch (picture.kind_) {
    case ImageKind::Unknown: throw Error("This is not a picture of a known format");
    case ImageKind::Jpeg:
      bytes = FindJpeg(bytes);
      if (const auto info = ReadJpegInfo(bytes)) size = {info->width, info->height};
      break;
    case ImageKind::Png: size = ReadPngSize(bytes); break;
    case ImageKind::Gif: {
      const TQXSize screen = ReadGifSize(bytes);
      size = {screen.cx, screen.cy};
      break;
    }
    case ImageKind::Bmp: {
      if (const auto rows = OpenBmp(bytes)) {
        size = {rows->width, rows->height};
        break;
      }
      TBitmap bitmap = ReadBmp(bytes);
      size = {bitmap.Width(), bitmap.Height()};
      // Most pictures go from file to file: large ones are decoded again where their pixels are wanted.
      if (size.width * size.height <= kFewPixels) picture.SetPixels(std::move(bitmap));
      break;
    }
    case ImageKind::Emf:
    case ImageKind::Wmf: {
      if (picture.kind_ == ImageKind::Wmf) {
        const auto metafile = Metafile::FromBytes(bytes);
        bytes = metafile->Bytes();
        owner = metafile;
      }
      // One that is smaller than a pixel still has something to show.
      const TQXSize pixels = PixelSize(ReadEmfHeader(bytes).value_or(EmfHeader()));
      size = {std::max(pixels.cx, 1), std::max(pixels.cy, 1)};
      break;
    }
  }
  if (size.width <= 0 || size.height <= 0 ||
      std::max(size.width, size.height) > std::numeric_limits<int32_t>::max())
    throw Error("The picture has no valid size");
  picture.width_ = static_cast<int32_t>(size.width);
  picture.height_ = static_cast<int32_t>(size.height);
  if (!owner) {
    const auto copy = std::make_shared<const std::vector<uint8_t>>(bytes.begin(), bytes.end());
    bytes = *copy;
    owner = copy;
  }
  picture.bytes_ = {owner, bytes.data()};
  picture.size_ = bytes.size();
  return picture;
}

TPicture TPicture::FromBitmap(TBitmap bitmap) {
  TPicture picture;
  picture.kind_ = ImageKind::Bmp;
  picture.width_ = bitmap.Width();
  picture.height_ = bitmap.Height();
  picture.SetPixels(std::move(bitmap));
  return picture;
}

void TPicture::SetPixels(TBitmap bitmap) {
  std::call_once(pixels_->decoded, [&] { pixels_->bitmap = std::move(bitmap); });
}

std::unique_ptr<PictureRows> TPicture::OpenRows() const {
  switch (Bytes().empty() ? ImageKind::Unknown : kind_) {
    case ImageKind::Jpeg: return OpenJpeg(Bytes());
    case ImageKind::Png: return OpenPng(Bytes());
    case ImageKind::Gif: return OpenGif(Bytes());
    case ImageKind::Bmp: return OpenAnyBmp(Bytes());
    default: return RowsOf({pixels_, &Bitmap()});
  }
}

void EqualPictures::Join(TPicture& picture) {
  const std::string_view bytes = ByteText(picture.Bytes());
  if (bytes.empty()) return;
  constexpr size_t kFew = 100;
  if (known_.size() > cleansAt_) {
    std::erase_if(known_, [](const auto& entry) { return entry.second.pixels.expired(); });
    cleansAt_ = 2 * known_.size() + kFew;
  }
  Known& known = known_[std::hash<std::string_view>()(bytes)];
  const auto sameBytes = known.bytes.lock();
  const auto samePixels = known.pixels.lock();
  if (sameBytes && samePixels && ByteText({sameBytes.get(), known.size}) == bytes) {
    picture.bytes_ = sameBytes;
    picture.pixels_ = samePixels;
  } else {
    known = {picture.bytes_, picture.size_, picture.pixels_};
  }
}

const TBitmap& TPicture::Bitmap() const {
  std::call_once(pixels_->decoded, [this] {
    if (Empty()) return;
    const bool drawn = IsMetafile();
    pixels_->bitmap = drawn ? DrawMetafile(Bytes(), width_, height_) : Decode(kind_, Bytes());
  });
  return pixels_->bitmap;
}

}  // namespace vexa
