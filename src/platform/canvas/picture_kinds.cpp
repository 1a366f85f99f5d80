// Tells the kind of a picture by its first bytes.
#include <cstring>

#include "platform/canvas/picture.h"
#include "platform/metafile/records.h"
#include "platform/metafile/wmf.h"

namespace vexa {
namespace {

// The size is compared first, so memcmp never reads past the end of a short file.
bool StartsWith(std::span<const uint8_t> bytes, std::string_view start) {
  return bytes.size() >= start.size() && std::memcmp(bytes.data(), start.data(), start.size()) == 0;
}

}  // namespace

ImageKind DetectImage(std::span<const uint8_t> bytes) {
  if (StartsWith(bytes, "\xFF\xD8\xFF")) return ImageKind::Jpeg;
  if (StartsWith(bytes, "\x89PNG\r\n\x1A\n")) return ImageKind::Png;
  if (StartsWith(bytes, "GIF87a") || StartsWith(bytes, "GIF89a")) return ImageKind::Gif;
  // Two letters are a weak sign, so the size must fit as well; shorter files go on to the tests
  // below.
  if (StartsWith(bytes, "BM") && bytes.size() >= 26) return ImageKind::Bmp;
  if (ReadEmfHeader(bytes)) return ImageKind::Emf;
  if (ReadWmfHeader(bytes)) return ImageKind::Wmf;
  // A file with other first bytes still counts as a JPEG when ReadJpegInfo can read it.
  return ReadJpegInfo(bytes) ? ImageKind::Jpeg : ImageKind::Unknown;
}

}  // namespace vexa
