#include "platform/canvas/picture_work.h"

#include <algorithm>

#include "platform/canvas/picture.h"
#include "platform/images/dib.h"
#include "platform/images/input_checks.h"
#include "platform/images/png_rows.h"
#include "platform/metafile/records.h"
#include "platform/metafile/wmf.h"
#include "platform/runtime/error.h"
#include "platform/runtime/record_view.h"

namespace vexa {
namespace {

// Measured beside a PNG with alpha.
constexpr int64_t kGifWork = 3, kRunLengthWork = 4, kJpegWork = 8;

int BitsOfPngPixel(std::span<const uint8_t> file) {
  const int depth = file[24], colours = file[25];
  return ((colours == 2 || colours == 6 ? 3 : 1) + (colours & 4 ? 1 : 0)) * depth;
}

// 24 bits  25 colours  28 interlacing (u8 each)
int64_t SizeOfPng(std::span<const uint8_t> file) {
  constexpr size_t kHead = 29;
  constexpr int64_t kMostPerByte = 1032;  // that Deflate unfolds
  if (file.size() < kHead) return 0;
  const auto [width, height] = ReadPngSize(file);
  const double size = double(width) * double(height) * BitsOfPngPixel(file) / 8;
  return static_cast<int64_t>(std::min(size, double(kMostPerByte * std::ssize(file))));
}

int64_t WorkOfPng(std::span<const uint8_t> file) {
  constexpr int64_t kWorkOfPacked = 4;  // such a file is only checked, which takes a quarter of the time
  const int64_t size = SizeOfPng(file);
  if (size == 0) return 0;
  const bool isInterlaced = file[28] != 0, isTransparent = IsPngTransparent(file);
  if (file[24] <= 8 && !isInterlaced && !isTransparent) return size / kWorkOfPacked;
  // However few bits a pixel has, it becomes a byte on the way, and with soft edges also in the mask.
  constexpr int64_t kWorkPerPixel = 2, kWorkPerSoftPixel = 10;
  const int64_t work =
      (HasSoftColours(file) ? kWorkPerSoftPixel : kWorkPerPixel) * size * 8 / BitsOfPngPixel(file);
  if (!isInterlaced) return std::max(size, work);
  // Each of the passes is unpacked from the start.
  constexpr int64_t kWorkOfPasses = 10, kWorkOfClearPasses = 3;
  return std::max(kWorkOfPasses * size, isTransparent ? kWorkOfClearPasses * work : work);
}

// Those of inks become colours in a PDF that is made for an archive.
int64_t WorkOfJpeg(std::span<const uint8_t> file) {
  constexpr int kInks = 4;
  const std::optional<JpegInfo> jpeg = ReadJpegInfo(file);
  return !jpeg || (jpeg->isUsual && jpeg->components != kInks) ? 0 : kJpegWork * jpeg->width * jpeg->height;
}

// 6 width (u16)  8 height of the screen, which is left out when the file is far too short for it
int64_t WorkOfGif(std::span<const uint8_t> file) {
  constexpr int64_t kMostPerByte = 2731, kFreePixels = 1'000'000;
  const RecordView view(file);
  const int64_t pixels = int64_t{view.U16(6)} * view.U16(8);
  return kGifWork * std::min(pixels, kMostPerByte * std::ssize(file) + kFreePixels);
}

int64_t WorkOfDib(std::span<const uint8_t> info, std::span<const uint8_t> bits) {
  const std::optional<DibInfo> dib = ReadDibInfo(info);
  // Rows that are not packed have their own size.
  if (!dib || dib->HasPlainRows()) return 0;
  // This one has a head of its own, and is always unpacked.
  if (dib->compression == kDibIsPng) return SizeOfPng(bits);
  // What claims more than it can hold is not decoded.
  constexpr uint32_t kMostPixelsPerByte = 128;
  return IsSizeSound(dib->width, dib->height, dib->bitCount, bits.size(), kMostPixelsPerByte)
             ? kRunLengthWork * dib->width * dib->height
             : 0;
}

int64_t WorkOfBmp(std::span<const uint8_t> file) {
  try {
    const BmpParts parts = ReadBmpParts(file);
    return WorkOfDib(parts.info, parts.bits);
  } catch (const Error&) {
    return 0;
  }
}

// Those that have no code of their own in most fonts are shown one by one.
int64_t WorkOfLetters(const RecordView& record, uint64_t textAt, uint64_t count) {
  constexpr int64_t kWorkPerLetter = 30, kWorkPerMarkOrJoinedLetter = 250;
  constexpr uint16_t kFirstMark = 0x300;
  if (!record.Holds(textAt, count, 2)) return 0;
  int64_t work = 0;
  for (uint64_t i = 0; i < count; ++i)
    work += record.U16(textAt + 2 * i) < kFirstMark ? kWorkPerLetter : kWorkPerMarkOrJoinedLetter;
  return work;
}

// Those of drawings become less than a tenth of their size when packed, and those of a package that unfolds
// to as many as it can, next to nothing.
int64_t WorkOfRecord(const RecordView& record) {
  constexpr int64_t kWorkPerByte = 20;
  const int64_t letters =
      record.Type() == EMR_EXTTEXTOUTW ? WorkOfLetters(record, record.U32(48), record.U32(44)) : 0;
  return std::max(kWorkPerByte * static_cast<int64_t>(record.Size()), letters);
}

int64_t WorkOfMetafile(std::span<const uint8_t> file) {
  constexpr int64_t kMostPixels = int64_t{256} << 20;  // that the player draws of one
  int64_t work = 0, drawn = 0;
  RecordReader reader(file);
  while (const std::optional<RecordView> record = reader.Next()) {
    const auto count = [&](uint32_t bitmapAt) {
      if (const auto bitmap = BitmapInRecord(*record, bitmapAt))
        work += WorkOfDib(bitmap->info, bitmap->bits);
      else
        drawn += WorkOfRecord(*record);
    };
    switch (record->Type()) {
      case EMR_BITBLT:
      case EMR_STRETCHBLT:
      case EMR_MASKBLT:
      case EMR_ALPHABLEND:
      case EMR_TRANSPARENTBLT: count(84); break;
      case EMR_PLGBLT: count(96); break;
      case EMR_STRETCHDIBITS:
      case EMR_SETDIBITSTODEVICE: count(48); break;
      case EMR_GDICOMMENT: break;
      default: drawn += WorkOfRecord(*record);
    }
  }
  return std::min(work, kRunLengthWork * kMostPixels) + drawn;
}

// Its letters beyond ASCII are mostly those of other scripts.
int64_t WorkOfOldMetafile(std::span<const uint8_t> file) {
  constexpr int64_t kWorkPerLetter = 150;
  const auto header = ReadWmfHeader(file);
  int64_t letters = 0;
  for (auto rest = header ? header->records : std::span<const uint8_t>(); rest.size() >= 6;) {
    const RecordView record(rest);
    const uint64_t size = uint64_t{record.U32(0)} * 2;
    if (size < 6 || size > rest.size()) break;
    if (record.U16(4) == META_TEXTOUT || record.U16(4) == META_EXTTEXTOUT)
      letters += std::ranges::count_if(rest.first(size), [](uint8_t code) { return code >= 0x80; });
    rest = rest.subspan(size);
  }
  return kWorkPerLetter * letters;
}

}  // namespace

int64_t PictureWork(std::span<const uint8_t> file) {
  switch (DetectImage(file)) {
    case ImageKind::Png: return WorkOfPng(file);
    case ImageKind::Jpeg: return WorkOfJpeg(file);
    case ImageKind::Gif: return WorkOfGif(file);
    case ImageKind::Bmp: return WorkOfBmp(file);
    case ImageKind::Emf: return WorkOfMetafile(file);
    case ImageKind::Wmf: return WorkOfOldMetafile(file);
    default: return 0;
  }
}

void PictureBudget::PayFor(std::span<const uint8_t> file) {
  const int64_t left = left_ + kWorkPerByte * std::ssize(file) - PictureWork(file);
  if (left < 0)
    throw Error("A picture is left out, since those of this document would take too long to unpack");
  // A picture that was cut grows when it is packed again, and must not pay for all others.
  left_ = std::min(left, std::max(left_, kWorkOfAny));
}

}  // namespace vexa
