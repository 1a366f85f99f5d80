// Bitmaps of metafiles and hosts as image objects.
#include "pdf/device/pictures.h"
#include "pdf/objects/text_strings.h"
#include "platform/images/dib.h"
#include "platform/images/formats.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

TQXRect WholeOf(const TBitmap& bitmap) {
  return {0, 0, bitmap.Width(), bitmap.Height()};
}

// Red, green and blue, rows from the top.
void AppendPixels(std::string& out, const TBitmap& bitmap, const TQXRect& part) {
  TBitmap converted;
  const TBitmap* source = &bitmap;
  if (bitmap.Format() != PixelFormat::Bit24 && bitmap.Format() != PixelFormat::Bit32) {
    converted = bitmap;
    converted.SetFormat(PixelFormat::Bit24);
    source = &converted;
  }
  size_t pixel = source->Format() == PixelFormat::Bit32 ? 4 : 3;
  out.resize(size_t(part.Width()) * size_t(part.Height()) * 3);
  char* to = out.data();
  for (int32_t y = part.top; y < part.bottom; ++y) {
    const uint8_t* from = source->Row(y) + size_t(part.left) * pixel;
    for (int32_t x = part.left; x < part.right; ++x, from += pixel) {
      *to++ = static_cast<char>(from[2]);
      *to++ = static_cast<char>(from[1]);
      *to++ = static_cast<char>(from[0]);
    }
  }
}

void AppendBits(std::string& out, const TBitmap& bitmap, const TQXRect& part) {
  size_t rowSize = size_t(part.Width() + 7) / 8;
  out.assign(rowSize * size_t(part.Height()), '\0');
  for (int32_t y = part.top; y < part.bottom; ++y) {
    const uint8_t* from = bitmap.Row(y);
    char* to = out.data() + size_t(y - part.top) * rowSize;
    if (part.left == 0) {
      std::memcpy(to, from, rowSize);
      continue;
    }
    for (int32_t x = 0; x < part.Width(); ++x) {
      int32_t at = part.left + x;
      if (from[at / 8] >> (7 - at % 8) & 1) to[x / 8] = static_cast<char>(to[x / 8] | 0x80 >> x % 8);
    }
  }
}

std::string ColourKey(Colour colour) {
  std::string key = "/Mask [";
  for (uint8_t part : {RedOf(colour), GreenOf(colour), BlueOf(colour)})
    key += IntToStr(part) + " " + IntToStr(part) + " ";
  key.back() = ']';
  return key;
}

// Two colours with one bit a pixel, or a stencil that is painted in the colour of the brush.
std::unique_ptr<TQXPDFStream> TwoColours(TQXPDFDevice& device, const TBitmap& bitmap, const TQXRect& part,
                                         TPSStretchModes modes, bool takesMask) {
  std::array<Colour, 2> colours{0, 0xFFFFFF};
  for (size_t i = 0; i < 2 && i < bitmap.Palette().size(); ++i) colours[i] = bitmap.Palette()[i];
  if (modes.Has(qxPaintImageInBackroundColor)) {
    auto stencil =
        NewPicture(device, part.Width(), part.Height(), "/ImageMask true/BitsPerComponent 1", false);
    AppendBits(stencil->FContents, bitmap, part);
    return stencil;
  }
  bool gray = colours[0] == 0 && colours[1] == 0xFFFFFF;
  auto picture = NewPicture(device, part.Width(), part.Height(), "/BitsPerComponent 1", takesMask);
  std::string& entries = picture->AnyStreamParams;
  if (gray) {
    entries += "/ColorSpace/DeviceGray";
  } else {
    std::string table;
    for (Colour colour : colours)
      for (uint8_t value : {RedOf(colour), GreenOf(colour), BlueOf(colour)})
        table += static_cast<char>(value);
    picture->AsReferenceNr();  // strings are enciphered by the number of their object
    entries += "/ColorSpace[/Indexed/DeviceRGB 1 " + BinToHexString(picture->EncryptStr(table)) + "]";
  }
  bool transparent = device.FTransparentBIT || (device.FDeviceModes.Has(qxAllowTransparentBit) &&
                                                device.FDeviceModes.Has(qxWhiteBrushIsTransparent));
  Colour key = device.FTransparentBIT ? device.FTransparentBitColor : 0xFFFFFF;
  if (transparent && !picture->SMaskRef && (colours[0] == key || colours[1] == key))
    entries += colours[1] == key ? "/Mask [1 1]" : "/Mask [0 0]";
  entries += "\n";
  AppendBits(picture->FContents, bitmap, part);
  return picture;
}

// Alpha that each pixel has on its own.
void AddAlphaMask(TQXPDFDevice& device, const TBitmap& bitmap, const TQXRect& part, uint8_t constant) {
  std::vector<uint8_t> alpha;
  alpha.reserve(size_t(part.Width()) * size_t(part.Height()));
  for (int32_t y = part.top; y < part.bottom; ++y) {
    const uint8_t* row = bitmap.Row(y);
    for (int32_t x = part.left; x < part.right; ++x)
      alpha.push_back(static_cast<uint8_t>(row[size_t(x) * 4 + 3] * constant / 255));
  }
  device.NextAddBitmapIsMask(-1);
  device.AddXMemBitmap(alpha, part.Width(), part.Width(), part.Height(), kNoColour, 8);
}

// Blended pixels are stored darkened by their alpha.
void Brighten(TBitmap& bitmap) {
  for (int32_t y = 0; y < bitmap.Height(); ++y) {
    uint8_t* pixel = bitmap.Row(y);
    for (int32_t x = 0; x < bitmap.Width(); ++x, pixel += 4)
      for (int i = 0; i < 3 && pixel[3] != 0; ++i)
        pixel[i] = static_cast<uint8_t>(std::min(255, pixel[i] * 255 / pixel[3]));
  }
}

}  // namespace

std::unique_ptr<TQXPDFStream> BitmapToPicture(TQXPDFDevice& device, const TBitmap& bitmap,
                                              const TQXRect& part, TPSStretchModes modes, bool takesMask,
                                              bool mayBeJpeg) {
  if (bitmap.Format() == PixelFormat::Bit1) {
    auto picture = TwoColours(device, bitmap, part, modes, takesMask);
    picture->Compressed = true;
    picture->ImgModes = modes;
    return picture;
  }
  auto picture =
      NewPicture(device, part.Width(), part.Height(), "/BitsPerComponent 8/ColorSpace/DeviceRGB", takesMask);
  picture->ImgModes = modes;
  // JPEG would blur the colour that is to vanish.
  constexpr int32_t kTooSmallForJpeg = 8;
  bool jpeg = mayBeJpeg && device.FJPEGCompress && !device.FTransparentBIT &&
              (part.Width() > kTooSmallForJpeg || part.Height() > kTooSmallForJpeg);
  if (device.FTransparentBIT && !picture->SMaskRef)
    picture->AnyStreamParams += ColourKey(ResolveColour(device.FTransparentBitColor)) + "\n";
  if (!jpeg) {
    AppendPixels(picture->FContents, bitmap, part);
    picture->Compressed = true;
    return picture;
  }
  TBitmap cut;
  const TBitmap* source = &bitmap;
  if (part != WholeOf(bitmap)) {
    cut = TBitmap(part.Width(), part.Height());
    for (int32_t y = 0; y < part.Height(); ++y)
      for (int32_t x = 0; x < part.Width(); ++x)
        cut.SetPixel(x, y, bitmap.Pixel(part.left + x, part.top + y));
    source = &cut;
  }
  std::vector<uint8_t> data = WriteJpeg(*source, std::clamp(device.FJPEGCompressQuality, 1, 100));
  picture->FContents.assign(data.begin(), data.end());
  picture->IsBinary = true;
  picture->AddDCTDecodeFilter();
  return picture;
}

std::unique_ptr<TQXPDFStream> TQXPDFDevice::AddBitmapHandle(const TBitmap& bitmap, int32_t flags) {
  if (bitmap.Empty()) return nullptr;
  bool isThumbnail = flags == 1;
  auto picture = BitmapToPicture(*this, bitmap, WholeOf(bitmap), {}, !isThumbnail, !isThumbnail);
  picture->WriteEnd();
  return picture;
}

int32_t TQXPDFDevice::AddXBitmap(const TBitmap* bitmap) {
  if (!bitmap || bitmap->Empty()) {
    Error(qxeInvalidBitmap, {});
    return -1;
  }
  return AddXObject(*bitmap);
}

int32_t TQXPDFDevice::AddXObject(const TBitmap& bitmap) {
  if (bitmap.Empty()) return -1;
  PictureKey content(*this);
  content.Add(bitmap.Width()).Add(bitmap.Height()).Add(static_cast<int>(bitmap.Format())).Add(FJPEGCompress);
  for (Colour colour : bitmap.Palette()) content.Add(colour);
  content.AddBytes({bitmap.Row(0), size_t(bitmap.Stride()) * size_t(bitmap.Height())});
  TSHA256Digest key = content.Digest();
  if (int32_t known = FindPicture(*this, key)) return known;
  if (bitmap.Format() == PixelFormat::Bit32 && bitmap.HasAlpha())
    AddAlphaMask(*this, bitmap, WholeOf(bitmap), 255);
  return ListPicture(*this, BitmapToPicture(*this, bitmap, WholeOf(bitmap), {}, true, true), key);
}

int32_t TQXPDFDevice::AddXObject(const Metafile& metafile) {
  int32_t width = metafile.WidthPixels(), height = metafile.HeightPixels();
  if (width <= 0 || height <= 0) return -1;
  TBitmap bitmap(width, height);
  PlayIntoBitmap(metafile.Bytes(), bitmap, WholeOf(bitmap));
  return AddXObject(bitmap);
}

int32_t TQXPDFDevice::PSStretchDIBits(bool has_pal, float x, float y, float w, float h, int32_t sx,
                                      int32_t sy, int32_t sw, int32_t sh, bool DoCropToSource,
                                      const TQXDibSource& dib, uint32_t rop, TPSStretchModes modes) {
  constexpr float kSmallest = 0.01F;
  constexpr int64_t kMostPixels = 100000;
  if (std::abs(w) < kSmallest || std::abs(h) < kSmallest) return 0;
  std::optional<DibInfo> info = ReadDibInfo(dib.info);
  if (!info || info->width > kMostPixels || info->height > kMostPixels) {
    Error(qxeInvalidBitmap, {});
    return 0;
  }
  bool isStencil = modes.Has(qxPaintImageInBackroundColor) && !has_pal && info->bitCount == 1;
  if (!isStencil) modes.Remove(qxPaintImageInBackroundColor);

  CloneName clone(*this);
  int32_t number = isStencil ? 0 : clone.Known().value_or(0);
  if (number == 0) {
    // The blend function says how strong the whole picture is, and whether its pixels have an alpha of their
    // own.
    bool blends = modes.Has(qxIsAlpha) && !FDeviceModesEx.Has(qxProhibitStretchDIBitsWithMask);
    auto constant = static_cast<uint8_t>(blends ? rop >> 16 : 255);
    bool pixelAlpha = blends && (rop >> 24 & 1) && info->bitCount == 32;
    if (blends && !pixelAlpha && constant >= 1 && constant <= 253) NextAddBitmapIsMask(constant);

    TSHA256Digest key = PictureKey(*this)
                            .Add(modes.ToBits())
                            .Add(pixelAlpha ? constant : uint8_t(0))
                            .Add(sx)
                            .Add(sy)
                            .Add(sw)
                            .Add(sh)
                            .Add(DoCropToSource)
                            .AddBytes(dib.info)
                            .AddBytes(dib.bits)
                            .Digest();
    number = FindPicture(*this, key);
    if (number == 0) {
      std::optional<TBitmap> bitmap = TBitmap::FromDib(dib.info, dib.bits);
      if (!bitmap || bitmap->Empty()) {
        Error(qxeInvalidBitmap, {});
        return 0;
      }
      // Rows of the part are counted as they are stored.
      TQXRect part = WholeOf(*bitmap);
      if (DoCropToSource && sx >= 0 && sy >= 0 && sw > 0 && sh > 0 && sx < part.right && sy < part.bottom) {
        part.left = sx;
        part.right = static_cast<int32_t>(std::min<int64_t>(part.right, int64_t(sx) + sw));
        auto end = static_cast<int32_t>(std::min<int64_t>(part.bottom, int64_t(sy) + sh));
        part.top = info->topDown ? sy : part.bottom - end;
        part.bottom = info->topDown ? end : part.bottom - sy;
      }
      if (pixelAlpha && bitmap->Format() == PixelFormat::Bit32) {
        Brighten(*bitmap);
        AddAlphaMask(*this, *bitmap, part, constant);
      }
      number = ListPicture(*this, BitmapToPicture(*this, *bitmap, part, modes, true, true), key);
    }
  }
  if (!modes.Has(qxDontPaintImage)) DrawXObject(number, x, y, w, h, false);
  return clone.Keep(number);
}

}  // namespace vexa
