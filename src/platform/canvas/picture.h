// A picture of any kind: pixels, a JPEG file's own bytes, or a metafile.
#pragma once

#include <memory>
#include <mutex>
#include <span>
#include <string_view>
#include <unordered_map>

#include "platform/images/formats.h"
#include "platform/images/picture_rows.h"

namespace vexa {

ImageKind DetectImage(std::span<const uint8_t> bytes);

class TPicture {
 public:
  // By content, not by name. Raises an Error for what it cannot read. Bytes that come with their owner are
  // kept, not copied, and must not change from then on.
  static TPicture FromBytes(std::span<const uint8_t> bytes, std::shared_ptr<const void> owner = nullptr);
  static TPicture FromBitmap(TBitmap bitmap);

  ImageKind Kind() const { return kind_; }
  bool Empty() const { return kind_ == ImageKind::Unknown; }
  bool IsMetafile() const { return kind_ == ImageKind::Emf || kind_ == ImageKind::Wmf; }
  int32_t Width() const { return width_; }  // pixels; a metafile's at 96 dots an inch
  int32_t Height() const { return height_; }
  // The file as it came: a JPEG passes into a PDF unchanged. Metafiles of both kinds give enhanced records,
  // ready to be played. Empty for a picture made from a bitmap.
  std::span<const uint8_t> Bytes() const { return {bytes_.get(), bytes_ ? size_ : 0}; }
  // Decoded on first use, by whichever thread comes first; a metafile is drawn at its own size.
  const TBitmap& Bitmap() const;
  // The same pixels a row at a time, none of which is kept. For files this takes little memory.
  std::unique_ptr<PictureRows> OpenRows() const;
  // The same for copies, and for equal files of which one is kept.
  std::weak_ptr<const void> Identity() const { return pixels_; }

 private:
  friend class EqualPictures;
  void SetPixels(TBitmap bitmap);

  ImageKind kind_ = ImageKind::Unknown;
  int32_t width_ = 0, height_ = 0;
  std::shared_ptr<const uint8_t[]> bytes_;  // copies share them, and the pixels
  size_t size_ = 0;
  struct Pixels {
    std::once_flag decoded;
    TBitmap bitmap;
  };
  std::shared_ptr<Pixels> pixels_ = std::make_shared<Pixels>();
};

// Sees to it that a logo that comes with each letter is kept and decoded once.
class EqualPictures {
 public:
  // The picture takes the bytes and pixels of an equal one that is still there.
  void Join(TPicture& picture);

 private:
  struct Known {
    std::weak_ptr<const uint8_t[]> bytes;
    size_t size = 0;
    std::weak_ptr<TPicture::Pixels> pixels;
  };
  std::unordered_map<size_t, Known> known_;  // by the hash of the bytes
  size_t cleansAt_ = 0;
};

}  // namespace vexa
