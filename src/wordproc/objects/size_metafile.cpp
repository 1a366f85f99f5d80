#include "wordproc/objects/size_metafile.h"

#include "platform/runtime/little_endian.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {
constexpr double kMillimetresPerInch = 25.4;
}

TQXSize TQXSizeMetafile::SizeIn(double unitsPerInch) const {
  return {Round(1.0 * size_.cx / resolution_.x * unitsPerInch),
          Round(1.0 * size_.cy / resolution_.y * unitsPerInch)};
}

int TQXSizeMetafile::Width() const {
  return SizeIn(kReferenceDotsPerInch).cx;
}

int TQXSizeMetafile::Height() const {
  return SizeIn(kReferenceDotsPerInch).cy;
}

void TQXSizeMetafile::BeginDraw(int width, int height, int xres, int yres) {
  if (drawing_) throw ESizeMetafileUsage("Canvas already initialized!");
  size_ = {width, height};
  resolution_ = {xres > 0 ? xres : kReferenceDotsPerInch, yres > 0 ? yres : kReferenceDotsPerInch};
  const TQXSize frame = SizeIn(100 * kMillimetresPerInch);
  drawing_ = std::make_unique<Drawing>(frame.cx, frame.cy);
  // The records must count in the units of the device that the header will name.
  const TQXSize units{resolution_.x, resolution_.y};
  drawing_->recording.SetMapMode(MapMode::Anisotropic);
  drawing_->recording.SetWindowExtent(units);
  drawing_->recording.SetViewportExtent(noPostProcess ? TQXSize{kReferenceDotsPerInch, kReferenceDotsPerInch}
                                                      : units);
  drawing_->canvas.Font().SetPixelsPerInch(resolution_.y);
}

TCanvas& TQXSizeMetafile::Canvas() {
  if (!drawing_) throw ESizeMetafileUsage("Initialize with BeginDraw!");
  return drawing_->canvas;
}

void TQXSizeMetafile::EndDraw(int newWidth, int newHeight) {
  if (!drawing_) return;
  if (newWidth > 0) size_.cx = newWidth;
  if (newHeight > 0) size_.cy = newHeight;
  bytes_ = ByteText(drawing_->recording.Finish());
  drawing_.reset();
  if (!noPostProcess) RewriteHeader();
}

void TQXSizeMetafile::RewriteHeader() {
  constexpr size_t kBoundsAt = 8, kFrameAt = 24, kDeviceAt = 72, kMillimetresAt = 80;
  const TQXSize frame = SizeIn(100 * kMillimetresPerInch);
  PatchLittleEndian(bytes_, kBoundsAt, TQXRect{0, 0, size_.cx + 1, size_.cy + 1});
  PatchLittleEndian(bytes_, kFrameAt, TQXRect{0, 0, frame.cx, frame.cy});
  PatchLittleEndian(bytes_, kDeviceAt, size_);
  PatchLittleEndian(bytes_, kMillimetresAt, SizeIn(kMillimetresPerInch));
}

std::span<const uint8_t> TQXSizeMetafile::Bytes() const {
  if (drawing_) throw ESizeMetafileUsage("Finalize with EndDraw!");
  return ByteSpan(bytes_);
}

void TQXSizeMetafile::SaveToStream(TStream& stream) const {
  stream.WriteText(ByteText(Bytes()));
}

void TQXSizeMetafile::SaveToFile(std::u16string_view path) const {
  TMemoryStream(ByteText(Bytes())).SaveToFile(path);
}

}  // namespace vexa
