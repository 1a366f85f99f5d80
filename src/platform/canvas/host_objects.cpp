// Memory blocks, metafiles and bitmaps of a host, and the device contexts that it makes itself.
#include <cstring>

#include "platform/canvas/host_calls.h"
#include "platform/graphics/raster_context.h"
#include "platform/graphics/recording_context.h"
#include "platform/playback/metafile.h"
#include "vexa/canvas.h"

using namespace vexa;

namespace {

// Marks the contexts that a host may free; those of pages belong to their documents.
class HostOwned {
 public:
  virtual ~HostOwned() = default;
};

class HostRecording final : public RecordingContext, public HostOwned {
 public:
  using RecordingContext::RecordingContext;
};

struct HoldsBitmap {
  std::shared_ptr<TBitmap> bitmap;
};

// The bitmap comes first, so that it is still there when the context hands over its pixels.
class HostRaster final : private HoldsBitmap, public RasterContext, public HostOwned {
 public:
  explicit HostRaster(std::shared_ptr<TBitmap> shared)
      : HoldsBitmap{std::move(shared)}, RasterContext(*bitmap) {}
};

bool IsHostOwned(const std::shared_ptr<DeviceContext>& context) {
  return dynamic_cast<HostOwned*>(context.get()) != nullptr;
}

// The bytes of a row that a host's pixels need; 0 when the stride is too small for it.
int64_t PixelStride(int32_t width, int32_t stride) {
  int64_t least = int64_t{width} * 4;
  return stride == 0 ? least : stride >= least ? stride : 0;
}

}  // namespace

extern "C" {

intptr_t vexa_MemoryCreate(const void* bytes, int32_t length) {
  return GuardedCall([&]() -> intptr_t {
    if (length < 0) return 0;
    auto memory = std::make_shared<TMemoryStream>();
    memory->SetSize(length);
    if (bytes && length > 0) std::memcpy(memory->Memory(), bytes, static_cast<size_t>(length));
    return RegisterHandle(HandleKind::Memory, memory);
  });
}

void* vexa_MemoryData(intptr_t memory) {
  return WithObject<TMemoryStream>(HandleKind::Memory, memory,
                                   [](TMemoryStream& block) -> void* { return block.Memory(); });
}

int32_t vexa_MemorySize(intptr_t memory) {
  return WithObject<TMemoryStream>(HandleKind::Memory, memory,
                                   [](TMemoryStream& block) { return static_cast<int32_t>(block.Size()); });
}

void vexa_MemoryFree(intptr_t memory) {
  GuardedCall([&] { return ReleaseHandle(HandleKind::Memory, memory); });
}

intptr_t vexa_MetafileCreate(const void* bytes, int32_t length) {
  return GuardedCall([&]() -> intptr_t {
    if (!bytes || length <= 0) return 0;
    std::shared_ptr<Metafile> metafile =
        Metafile::FromBytes({static_cast<const uint8_t*>(bytes), static_cast<size_t>(length)});
    metafile->trust = CommandTrust::Harmless;
    return RegisterHandle(HandleKind::Metafile, metafile);
  });
}

int32_t vexa_MetafileSize(intptr_t metafile, int32_t* width, int32_t* height) {
  return WithObject<Metafile>(HandleKind::Metafile, metafile, [&](Metafile& found) {
    if (width) *width = found.WidthMM100();
    if (height) *height = found.HeightMM100();
    return 1;
  });
}

intptr_t vexa_MetafileToMemory(intptr_t metafile) {
  return WithObject<Metafile>(HandleKind::Metafile, metafile, [](Metafile& found) {
    return vexa_MemoryCreate(found.Bytes().data(), static_cast<int32_t>(found.Bytes().size()));
  });
}

void vexa_MetafileFree(intptr_t metafile) {
  GuardedCall([&] { return ReleaseHandle(HandleKind::Metafile, metafile); });
}

intptr_t vexa_BitmapCreate(int32_t width, int32_t height, const void* bgra, int32_t stride) {
  return GuardedCall([&]() -> intptr_t {
    int64_t rowSize = PixelStride(width, stride);
    if (width <= 0 || height <= 0 || rowSize == 0) return 0;
    auto bitmap = std::make_shared<TBitmap>(width, height, PixelFormat::Bit32);
    if (!bgra) return RegisterHandle(HandleKind::Bitmap, bitmap);
    bool solid = true;
    for (int32_t y = 0; y < height; ++y) {
      uint8_t* row = bitmap->Row(y);
      std::memcpy(row, static_cast<const uint8_t*>(bgra) + y * rowSize, size_t(width) * 4);
      for (int32_t x = 0; x < width && solid; ++x) solid = row[4 * size_t(x) + 3] == 255;
    }
    bitmap->SetHasAlpha(!solid);
    return RegisterHandle(HandleKind::Bitmap, bitmap);
  });
}

int32_t vexa_BitmapRead(intptr_t bitmap, void* bgra, int32_t stride) {
  return WithObject<TBitmap>(HandleKind::Bitmap, bitmap, [&](TBitmap& found) {
    int64_t rowSize = PixelStride(found.Width(), stride);
    if (!bgra || rowSize == 0) return 0;
    for (int32_t y = 0; y < found.Height(); ++y) {
      uint8_t* row = static_cast<uint8_t*>(bgra) + y * rowSize;
      std::memcpy(row, found.Row(y), size_t(found.Width()) * 4);
      if (!found.HasAlpha())
        for (int32_t x = 0; x < found.Width(); ++x) row[4 * size_t(x) + 3] = 255;
    }
    return 1;
  });
}

void vexa_BitmapFree(intptr_t bitmap) {
  GuardedCall([&] { return ReleaseHandle(HandleKind::Bitmap, bitmap); });
}

intptr_t vexa_DcCreateRecording(int32_t width, int32_t height) {
  return GuardedCall([&]() -> intptr_t {
    if (width <= 0 || height <= 0) return 0;
    std::shared_ptr<DeviceContext> context = std::make_shared<HostRecording>(width, height);
    return RegisterHandle(HandleKind::DeviceContext, context);
  });
}

intptr_t vexa_DcEndRecording(intptr_t dc) {
  return GuardedCall([&]() -> intptr_t {
    auto context = FindHandle<DeviceContext>(HandleKind::DeviceContext, dc);
    auto* recording = dynamic_cast<HostRecording*>(context.get());
    if (!recording) return 0;
    ReleaseHandle(HandleKind::DeviceContext, dc);
    auto metafile = std::make_shared<Metafile>(recording->TakeBytes());
    metafile->trust = CommandTrust::All;
    return RegisterHandle(HandleKind::Metafile, metafile);
  });
}

intptr_t vexa_DcCreateForBitmap(intptr_t bitmap) {
  return GuardedCall([&]() -> intptr_t {
    auto found = FindHandle<TBitmap>(HandleKind::Bitmap, bitmap);
    if (!found) return 0;
    std::shared_ptr<DeviceContext> context = std::make_shared<HostRaster>(found);
    return RegisterHandle(HandleKind::DeviceContext, context);
  });
}

int32_t vexa_DcFree(intptr_t dc) {
  return GuardedCall([&]() -> int32_t {
    if (!IsHostOwned(FindHandle<DeviceContext>(HandleKind::DeviceContext, dc))) return 0;
    return ReleaseHandle(HandleKind::DeviceContext, dc);
  });
}

}  // extern "C"
