// What the makers of image objects share.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "pdf/crypto/digests.h"
#include "pdf/device/pdf_device.h"
#include "pdf/objects/stream.h"

namespace vexa {

// Everything that makes a picture what it is. Two with the same key are one object.
class PictureKey {
 public:
  explicit PictureKey(const TQXPDFDevice& device);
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

// A pending clone name: the first picture under it is drawn again whenever the name comes back.
class CloneName {
 public:
  explicit CloneName(TQXPDFDevice& device);  // takes the name from the device
  std::optional<int32_t> Known() const;
  int32_t Keep(int32_t number);  // answers the number

 private:
  TQXPDFDevice& device;
  std::u16string name;
};

// The first standard for archives knows no transparency: there a picture shows what a white page would.
inline bool MasksAreForbidden(const TQXPDFDevice& device) {
  return device.FPDFAMode == vexaaLevelA || device.FPDFAMode == vexaaLevelB;
}
inline uint8_t OverWhite(uint8_t value, int alpha) {
  return static_cast<uint8_t>(255 - (255 - value) * alpha / 255);
}

enum class PictureUse {
  Plain,
  Masked,     // the waiting soft mask, if there is one, belongs to it
  Thumbnail,  // of a page, which is not in the list
};

// The device's list of pictures, with the name and the mask that wait for the next one.
struct PictureList {
  TQXPDFDevice& device;

  // A stream with the entries that all pictures have.
  std::unique_ptr<TQXPDFStream> New(int32_t width, int32_t height, PictureUse use, std::string_view colours);
  // Lists a finished picture under its key and the pending name.
  int32_t Add(std::unique_ptr<TQXPDFStream> picture, const TSHA256Digest& key);
  // The number of a picture with that key, noted as used again; 0.
  int32_t Find(const TSHA256Digest& key);
  void AddMask(std::span<const uint8_t> alpha, int32_t width, int32_t height);  // for the next picture
  void DropMask();

 private:
  void TakePendingName(int32_t number);
};

}  // namespace vexa
