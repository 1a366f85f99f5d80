// The two forms in which a host can hand over a picture. The host implements one of them.
#pragma once

#include "vexa/host/streams.h"

namespace vexa {

enum class PictureType : int32_t { Bmp = 1, Wmf, Ico, Emf, Png, Jpg, Gif, Tiff, Dib };

struct IQXPictureData : IDispatch {
  static constexpr Guid kId{0x1A, 0x87, 0xC7, 0x46, 0x4D, 0xB8, 0x44, 0xBB,
                            0xAF, 0x04, 0x57, 0xDA, 0x2A, 0x7E, 0x0A, 0x4D};

  virtual Status Get_PictureType(int32_t* type) = 0;
  // These two are asked when SaveToStream answers false. The buffer is a memory address, as a number.
  virtual Status Get_DataSize(int32_t* bytes) = 0;
  virtual Status CopyData(int64_t buffer, int32_t size) = 0;
  virtual Status SaveToStream(IStream* stream, WordBool* done) = 0;  // the bytes of its file
  virtual Status Get_PixelWidth(int32_t* pixels) = 0;                // 0 leaves the size to the file
  virtual Status Get_PixelHeight(int32_t* pixels) = 0;
  virtual Status Get_ResolutionX(int32_t* dotsPerInch) = 0;  // 0 stands for 96
  virtual Status Get_ResolutionY(int32_t* dotsPerInch) = 0;

 protected:
  ~IQXPictureData() = default;
};

// Bitmaps that come this way are compressed.
struct IPicture : IUnknown {
  static constexpr Guid kId{0xDD, 0x4A, 0x5C, 0xDA, 0x1B, 0x81, 0x4C, 0x43,
                            0x9E, 0x8E, 0xFA, 0xAD, 0x0A, 0x2F, 0xCC, 0x98};

  virtual Status Get_Type(int16_t* type) = 0;  // a PictureType
  virtual Status SaveAsFile(IStream* stream, int32_t memoryCopy, int32_t* size) = 0;

 protected:
  ~IPicture() = default;
};

}  // namespace vexa
