// Images made smaller, and written as files of their own.
#include <algorithm>
#include <functional>
#include <mutex>

#include "platform/files/files.h"
#include "platform/playback/metafile.h"
#include "platform/runtime/error.h"
#include "platform/runtime/little_endian.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/io/drawn_metafiles.h"
#include "wordproc/core/io/registry.h"
#include "wordproc/core/textobjects/text_object.h"
#include "wordproc/objects/image.h"
#include "wordproc/objects/metafile_pixels.h"

namespace vexa {
namespace {

constexpr int kJpegQuality = 90;

// Two threads must not find the same number free.
std::mutex imageFileLock;

bool IsCompressedExtension(std::u16string_view extension) {
  return std::ranges::any_of(std::array{u"JPG", u"JPEG", u"PNG", u"GIF"},
                             [&](const char16_t* known) { return SameText(extension, known); });
}

std::string CompactPng(TBitmap bitmap, bool whiteIsTransparent) {
  bitmap.SetFormat(PixelFormat::Bit24);
  const PngOptions options{.interlaced = true,
                           .whiteIsTransparent = whiteIsTransparent,
                           .texts = {{"Made using", std::string(QXProductName)}}};
  return std::string(ByteText(WritePng(bitmap, options)));
}

// For a compact PNG, which takes long, and memory for all pixels at once.
bool HasManyPixels(const TPicture& picture) {
  constexpr int64_t kMany = 4'000'000;
  return int64_t{picture.Width()} * picture.Height() > kMany;
}

QXCompressedImage PackedByRows(const TPicture& picture) {
  auto rows = picture.OpenRows();
  if (rows->channels == 3 && !rows->hasAlpha)
    return {u"JPEG", std::string(ByteText(PackAsJpeg(std::move(rows), kJpegQuality)))};
  rows.reset();
  return {u"PNG", std::string(ByteText(PackPicture([&] { return picture.OpenRows(); })))};
}

size_t HashOf(std::string_view bytes) {
  return std::hash<std::string_view>()(bytes);
}

bool FileHolds(std::u16string_view path, size_t contentHash) {
  try {
    return IsRegularFile(path) && HashOf(ReadWholeFile(path)) == contentHash;
  } catch (const StreamError&) {
    return false;
  }
}

// A name that somebody has chosen keeps its extension where that says the same: "photo.jpeg", "photo.jpg".
std::u16string ExtensionFor(const QXObjectFile& file, std::u16string_view ofData) {
  const std::u16string given = FileExtension(file.name);
  if (file.numbered || given.empty()) return std::u16string(ofData);
  const std::u16string_view letters = std::u16string_view(given).substr(1);
  const bool same = SameText(letters, ofData) || (ofData == u"JPG" && SameText(letters, u"JPEG"));
  return std::u16string(same ? letters : ofData);
}

std::u16string ImageFileName(const QXObjectFile& file, std::u16string_view extension) {
  const std::u16string name = file.name.substr(0, file.name.rfind(u'.'));
  const std::u16string base = file.folder.empty() ? name : JoinPath(file.folder, name);
  const auto candidate = [&](int number) {
    std::u16string suffix;
    if (file.numbered) {
      suffix = IntToStr16(number);
      suffix.insert(0, std::u16string(u"_000").substr(0, 5 - std::min<size_t>(suffix.size(), 4)));
    }
    return base + suffix + u'.' + std::u16string(extension);
  };
  if (!file.numbered || file.destination) return candidate(1);
  // A free number behind a taken one, without asking for each of thousands.
  int taken = 0, free = 1;
  for (; FileExists(candidate(free)); free *= 2) taken = free;
  while (free - taken > 1) {
    const int middle = taken + (free - taken) / 2;
    (FileExists(candidate(middle)) ? taken : free) = middle;
  }
  return candidate(free);
}

}  // namespace

TBitmap QXMetafilePixels(const TPicture& metafile, TQXSize size) {
  constexpr int kLargestSide = 6000;
  if (std::max(size.cx, size.cy) > kLargestSide)
    QXFitSizeAspect(size.cx, size.cy, kLargestSide, kLargestSide);
  TBitmap bitmap(std::clamp(size.cx, 1, kLargestSide), std::clamp(size.cy, 1, kLargestSide));
  PlayIntoBitmap(metafile.Bytes(), bitmap, {0, 0, bitmap.Width(), bitmap.Height()});
  return bitmap;
}

std::optional<QXCompressedImage> TQXOCustomImage::CompressEx(const QXCompressRequest& request) const {
  if (!Graphic() || IsCompressedExtension(request.extension)) return std::nullopt;
  const bool jpegOnly = SameText(request.extension, u"USEJPG");
  if (IsMetafile()) {
    if (jpegOnly || !request.metafilesToo) return std::nullopt;
    TQXSize size = request.metafilePixels;
    if (size.cx <= 0 || size.cy <= 0) {
      const TQXSize twips = GetContentsWH(true);
      size = {MulDiv(twips.cx, QXDrawnMetafiles::kDotsPerInch, kTwipsPerInch),
              MulDiv(twips.cy, QXDrawnMetafiles::kDotsPerInch, kTwipsPerInch)};
    }
    // A drawing has no ground of its own.
    return QXCompressedImage{u"PNG", CompactPng(QXMetafilePixels(*Graphic(), size), true), false};
  }
  const ImageKind kind = Graphic()->Kind();
  if (kind == ImageKind::Jpeg || (kind != ImageKind::Bmp && !jpegOnly)) return std::nullopt;
  if (!jpegOnly && HasManyPixels(*Graphic())) return PackedByRows(*Graphic());
  const TBitmap& bitmap = Graphic()->Bitmap();
  if (bitmap.Empty()) return std::nullopt;
  if (!jpegOnly && bitmap.HasAlpha())
    return QXCompressedImage{u"PNG", std::string(ByteText(WritePng(bitmap)))};
  if (!jpegOnly && bitmap.Format() <= PixelFormat::Bit8)
    return QXCompressedImage{u"PNG", CompactPng(bitmap, false)};
  return QXCompressedImage{u"JPEG", std::string(ByteText(WriteJpeg(bitmap, kJpegQuality)))};
}

void TQXOCustomImage::Keep(QXCompressedImage compressed) {
  KeepBytes(std::move(compressed.bytes));
  SetFileExtension(compressed.extension);
  lastSave_ = {};
  pdfRun_ = 0;
}

void TQXOCustomImage::Compress() {
  if (auto compressed = CompressEx({.extension = FileExtension()})) Keep(std::move(*compressed));
}

void TQXOCustomImage::CompressWMFToo() {
  if (auto compressed = CompressEx({.extension = FileExtension(), .metafilesToo = true}))
    Keep(std::move(*compressed));
}

void TQXOCustomImage::CompressOnTheFly(std::u16string_view format, bool metafilesToo) {
  if (auto compressed = CompressEx({.extension = std::u16string(format), .metafilesToo = metafilesToo})) {
    compressed->extension = FileExtension();
    Keep(std::move(*compressed));
  }
}

std::u16string TQXOCustomImage::SaveToFile(const QXObjectFile& file) {
  const bool hasDots = file.metafilePixels.cx <= lastSave_.metafilePixels.cx &&
                       file.metafilePixels.cy <= lastSave_.metafilePixels.cy;
  // Another picture may have taken the file meanwhile.
  if (file.numbered && !file.destination && file.folder == lastSave_.folder && file.name == lastSave_.name &&
      hasDots && !lastSave_.fileName.empty() && FileHolds(lastSave_.fileName, lastSave_.contentHash))
    return lastSave_.fileName;
  lastSave_ = {};

  std::optional<QXCompressedImage> compressed;
  if (file.compress)
    compressed =
        CompressEx({.extension = CurrentExt(), .metafilesToo = true, .metafilePixels = file.metafilePixels});
  if (compressed && compressed->betterKeepData) Keep(*compressed);
  std::string storage;
  const std::string_view bytes = compressed       ? compressed->bytes
                                 : Data().empty() ? EncodedBytes(storage)
                                                  : Data();
  if (bytes.empty()) return {};

  std::lock_guard lock(imageFileLock);
  const std::u16string fileName = ImageFileName(file, ExtensionFor(file, QXImageExtensionOf(bytes)));
  if (file.destination) {
    file.destination->WriteText(bytes);
    return fileName;
  }
  if (!file.folder.empty()) MakeFolders(file.folder);
  std::u16string answer = fileName;
  LastSave saved{file.folder, file.name, fileName, file.metafilePixels, HashOf(bytes)};
  ReplaceFile(fileName, bytes);
  // From here on nothing can fail, so whoever takes pictures back finds this one.
  lastSave_ = std::move(saved);
  return answer;
}

}  // namespace vexa
