#include "platform/playback/shared_work.h"

#include <libdeflate.h>

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "platform/files/debug_output.h"
#include "platform/graphics/raster_context.h"
#include "platform/playback/metafile.h"

namespace vexa {
namespace {

// A package may unfold to hundreds of megabytes of equal records, so those count for what they are when
// packed.
size_t PackedSize(std::span<const uint8_t> bytes) {
  constexpr size_t kPiece = 1 << 20;
  const std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor*)> compressor(
      libdeflate_alloc_compressor(1), libdeflate_free_compressor);
  if (!compressor) throw std::bad_alloc();
  std::vector<uint8_t> packed(
      libdeflate_deflate_compress_bound(compressor.get(), std::min(kPiece, bytes.size())));
  size_t size = 0;
  for (; !bytes.empty(); bytes = bytes.subspan(std::min(kPiece, bytes.size())))
    size += libdeflate_deflate_compress(compressor.get(), bytes.data(), std::min(kPiece, bytes.size()),
                                        packed.data(), packed.size());
  return size;
}

}  // namespace

bool SharedWork::PlayOn(RasterContext& context, std::span<const uint8_t> emf, const TQXRect& target,
                        CommandTrust trust) {
  constexpr double kPerPixel = 10, kPerByte = 2500, kPerPackedByte = 10'000;  // pages of small text take less
  const double own =
      std::min(kPerByte * emf.size(), kPerPackedByte * PackedSize(emf)) + kPerPixel * context.PixelCount();
  context.LimitWork(own + spare_);
  const bool played = vexa::PlayOn(context, emf, target, trust);
  spare_ -= std::clamp(context.Work() - own, 0.0, spare_);
  return played;
}

bool SharedWork::Afford(double nanoseconds) {
  constexpr double kPerPackedByte = 1000;
  // Most drawings ask for next to nothing, and need not be weighed.
  if (nanoseconds > spare_ && !drawn_.empty())
    spare_ += kPerPackedByte * PackedSize(std::exchange(drawn_, {}));
  if (nanoseconds > spare_) {
    if (!std::exchange(told_, true))
      DebugOutput("Parts of drawings are left out, since they would take too much");
    return false;
  }
  spare_ -= nanoseconds;
  return true;
}

}  // namespace vexa
