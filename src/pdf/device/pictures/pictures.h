// What the makers of image objects share.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "pdf/crypto/digests.h"
#include "pdf/device/pdf_device.h"
#include "pdf/objects/stream.h"
#include "platform/images/picture_rows.h"
#include "platform/images/png_rows.h"

namespace vexa {

// Bitmaps of drawings look no better above this as JPEG; they only take more room.
constexpr int32_t kBestQuality = 90;

struct NewPicture;

// Everything that makes a picture what it is. Two with the same key are one object.
class PictureKey {
 public:
  explicit PictureKey(const NewPicture& picture);  // with what was said about it
  template <class T>
  PictureKey& Add(const T& value) {
    static_assert(std::is_scalar_v<T>);
    hash.Update(&value, sizeof(value));
    return *this;
  }
  PictureKey& AddBytes(std::span<const uint8_t> bytes) {
    Add(bytes.size());
    hash.Update(bytes.data(), bytes.size());
    return *this;
  }
  TSHA256Digest Digest() {
    TSHA256Digest digest;
    hash.Final(digest.data());
    return digest;
  }

 private:
  TQXSHA256 hash;
};

// The first standard for archives knows no transparency: there a picture shows what a white page would.
inline bool MasksAreForbidden(const TQXPDFDevice& device) {
  return device.FPDFAMode == vexaaLevelA || device.FPDFAMode == vexaaLevelB;
}
// White may stand for nothing, as paper does.
inline bool WhiteIsTransparent(const TQXPDFDevice& device) {
  return device.FPDFAMode == vexaaOff && device.FDeviceModes.Has(qxAllowTransparentBit) &&
         device.FDeviceModes.Has(qxWhiteBrushIsTransparent);
}
inline uint8_t OverWhite(uint8_t value, int alpha) {
  return static_cast<uint8_t>(255 - (255 - value) * alpha / 255);
}

// Where a picture on white paper has holes all the same, so that it covers no words: a bit for each pixel
// that is clear, or nearly white without covering all, as scanned signatures have them.
class PaperHoles {
 public:
  explicit PaperHoles(size_t width) : width_(width) {}
  void AddRow(const uint8_t* colours, size_t channels, const uint8_t* alpha);
  bool Any() const { return any_; }
  std::string Take() { return std::move(bits_); }

 private:
  const size_t width_;
  std::string bits_;
  bool any_ = false;
};

// A picture on its way into the device's list, with what was said about it. The makers answer its number, or
// -1 when there is nothing to show.
struct NewPicture {
  TQXPDFDevice& device;
  PictureWish with;
  bool isThumbnail = false;  // of a page; it is not in the list
  TQXPDFStream* holes = nullptr;

  std::optional<int32_t> Known() const;              // by its key
  int32_t Keep(int32_t number) const;                // under its key; answers the number
  int32_t FromFile(std::span<const uint8_t> bytes);  // JPEG, PNG, GIF or BMP
  int32_t FromPngRows(PngRows png, const TSHA256Digest& key);
  int32_t FromRows(PictureRows& rows, const ColoursInUse& colours, const TSHA256Digest& key);
  int32_t FromData(std::string_view data, int32_t kind, int32_t width, int32_t height);
  int32_t FromUnusualJpeg(std::string_view data);
  // Of 8 or 24 bits a pixel.
  int32_t FromRaster(std::span<const uint8_t> pixels, int32_t stride, int32_t width, int32_t height,
                     int32_t depth);
  int32_t FromBitmap(const TBitmap& bitmap);

  // A stream with the entries that all pictures have.
  std::unique_ptr<TQXPDFStream> Start(int32_t width, int32_t height, std::string_view colours) const;
  std::unique_ptr<TQXPDFStream> Pixels(const TBitmap& bitmap, const TQXRect& part) const;
  std::unique_ptr<TQXPDFStream> Gray(const TBitmap& bitmap, const TQXRect& part) const;
  // The masks that a picture can have: of its own alpha values, and one that is the same everywhere.
  TQXPDFStream* AlphaMask(const TBitmap& bitmap, const TQXRect& part, uint8_t constant) const;
  TQXPDFStream* Mask(std::span<const uint8_t> alpha, int32_t width, int32_t height) const;
  TQXPDFStream* PackedMask(std::string alpha, int32_t width, int32_t height, std::string_view entries) const;
  TQXPDFStream* HoleMask(PaperHoles& holes, int32_t width, int32_t height) const;  // nullptr without any

  int32_t Find(const TSHA256Digest& key) const;  // 0 when there is none
  int32_t Add(std::unique_ptr<TQXPDFStream> picture, const TSHA256Digest& key) const;
};

}  // namespace vexa
