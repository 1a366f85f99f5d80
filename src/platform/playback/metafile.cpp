/*
 * Keeps a metafile as enhanced records and works out its size. Old-style files are converted once,
 * when they are read, and marked as such. Sizes are not stored: each question reads the header
 * from the bytes again.
 */
#include "platform/playback/metafile.h"

#include "platform/files/files.h"
#include "platform/metafile/wmf.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// One side of the frame in 0.01 mm; files without a frame give their bounds on a device of known size.
int32_t SideOf(int32_t from, int32_t to, int32_t boundsFrom, int32_t boundsTo, int32_t pixels,
               int32_t millimeters) {
  // Computed as real numbers, since the difference of two 32-bit values may not fit into one.
  // Frames that run backwards count by their length.
  const auto length = [](int32_t a, int32_t b) { return std::abs(double(b) - a); };
  if (from != to) return Round(length(from, to));
  const double unit = pixels > 0 && millimeters > 0 ? millimeters * 100.0 / pixels : 2540.0 / 96;
  // Bounds include their last pixel, hence the 1: from 0 to 95 at 96 dots an inch gives 96 *
  // 26.458, which is 2540.
  return Round((length(boundsFrom, boundsTo) + 1) * unit);
}

int32_t WidthOf(const EmfHeader& h) {
  return SideOf(h.frame.left, h.frame.right, h.bounds.left, h.bounds.right, h.device.cx, h.millimeters.cx);
}
int32_t HeightOf(const EmfHeader& h) {
  return SideOf(h.frame.top, h.frame.bottom, h.bounds.top, h.bounds.bottom, h.device.cy, h.millimeters.cy);
}

}  // namespace

TQXSize PixelSize(const EmfHeader& header) {
  // From 0.01 mm, 2540 to the inch.
  return {MulDiv(WidthOf(header), 96, 2540), MulDiv(HeightOf(header), 96, 2540)};
}

std::shared_ptr<Metafile> Metafile::FromBytes(std::span<const uint8_t> file) {
  // Enhanced records are tried first; only what is not such is read as an old-style file.
  if (ReadEmfHeader(file)) return std::make_shared<Metafile>(std::vector<uint8_t>(file.begin(), file.end()));
  if (!ReadWmfHeader(file)) throw Error("This is not a valid metafile");
  auto metafile = std::make_shared<Metafile>(ConvertWmfToEmf(file, 0, 0));
  metafile->wasOldStyle_ = true;
  return metafile;
}

std::shared_ptr<Metafile> Metafile::FromFile(std::u16string_view path) {
  const std::string bytes = ReadWholeFile(path);
  return FromBytes({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
}

EmfHeader Metafile::Header() const {
  // Bytes without a valid header, which the constructor accepts, give a default one instead of an
  // error.
  return ReadEmfHeader(bytes_).value_or(EmfHeader());
}

int32_t Metafile::WidthMM100() const {
  return WidthOf(Header());
}
int32_t Metafile::HeightMM100() const {
  return HeightOf(Header());
}
int32_t Metafile::WidthPixels() const {
  return PixelSize(Header()).cx;
}
int32_t Metafile::HeightPixels() const {
  return PixelSize(Header()).cy;
}

}  // namespace vexa
