// Bitmaps of metafiles and hosts as image objects.
#include <algorithm>
#include <cstring>

#include "pdf/device/pictures/pictures.h"
#include "pdf/objects/text_strings.h"
#include "platform/images/dib.h"
#include "platform/images/formats.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"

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

// What is painted in the colour of the brush, with the dark one of two colours as the paint.
std::unique_ptr<TQXPDFStream> Stencil(const NewPicture& picture, const TBitmap& bitmap, const TQXRect& part) {
  auto stencil = picture.Start(part.Width(), part.Height(), "/ImageMask true/BitsPerComponent 1");
  AppendBits(stencil->FContents, bitmap, part);
  if (bitmap.Palette().front() == 0xFFFFFF)
    for (char& byte : stencil->FContents) byte = static_cast<char>(~byte);
  stencil->ImgModes = {qxPaintImageInBackroundColor};
  stencil->Compressed = true;
  return stencil;
}

bool IsBlackAndWhite(const TBitmap& bitmap) {
  return bitmap.Format() == PixelFormat::Bit1 && bitmap.Palette()[0] == 0 && bitmap.Palette()[1] == 0xFFFFFF;
}

std::unique_ptr<TQXPDFStream> TwoColours(const NewPicture& from, const TBitmap& bitmap, const TQXRect& part) {
  TQXPDFDevice& device = from.device;
  Colour first = bitmap.Palette()[0], second = bitmap.Palette()[1];
  auto picture = from.Start(part.Width(), part.Height(), "/BitsPerComponent 1");
  std::string& entries = picture->AnyStreamParams;
  if (IsBlackAndWhite(bitmap)) {
    entries += "/ColorSpace/DeviceGray";
  } else {
    std::string table;
    for (Colour colour : {first, second})
      for (uint8_t value : {RedOf(colour), GreenOf(colour), BlueOf(colour)})
        table += static_cast<char>(value);
    picture->AsReferenceNr();  // strings are enciphered by the number of their object
    entries += "/ColorSpace[/Indexed/DeviceRGB 1 " + BinToHexString(picture->EncryptStr(table)) + "]";
  }
  Colour key = ResolveColour(device.TransparentColour().value_or(0xFFFFFF));
  if ((device.TransparentColour() || WhiteIsTransparent(device)) && !picture->SMaskRef && !from.with.isMask) {
    if (second == key)
      entries += "/Mask [1 1]";
    else if (first == key)
      entries += "/Mask [0 0]";
  }
  entries += "\n";
  AppendBits(picture->FContents, bitmap, part);
  picture->Compressed = true;
  return picture;
}

std::unique_ptr<TQXPDFStream> ManyColours(const NewPicture& from, const TBitmap& bitmap,
                                          const TQXRect& part) {
  const TQXPDFDevice& device = from.device;
  auto picture = from.Start(part.Width(), part.Height(), "/BitsPerComponent 8/ColorSpace/DeviceRGB");
  if (device.TransparentColour() && !picture->SMaskRef)
    picture->AnyStreamParams += ColourKey(ResolveColour(*device.TransparentColour())) + "\n";
  // JPEG would blur the colour that is to vanish.
  constexpr int32_t kTooSmallForJpeg = 8;
  bool jpeg = !from.isThumbnail && device.FJPEGCompress && !device.TransparentColour() &&
              (part.Width() > kTooSmallForJpeg || part.Height() > kTooSmallForJpeg);
  AppendPixels(picture->FContents, bitmap, part);
  picture->Compressed = !jpeg;
  if (!jpeg) return picture;

  TBitmap cut(part.Width(), part.Height());
  const char* pixel = picture->FContents.data();
  for (int32_t y = 0; y < cut.Height(); ++y) {
    uint8_t* to = cut.Row(y);
    for (int32_t x = 0; x < cut.Width(); ++x, pixel += 3, to += 3) {
      to[0] = static_cast<uint8_t>(pixel[2]);
      to[1] = static_cast<uint8_t>(pixel[1]);
      to[2] = static_cast<uint8_t>(pixel[0]);
    }
  }
  std::vector<uint8_t> data = WriteJpeg(cut, std::clamp(device.FJPEGCompressQuality, 1, 100));
  picture->FContents.assign(data.begin(), data.end());
  picture->IsBinary = true;
  picture->AddDCTDecodeFilter();
  return picture;
}

// What a white page would show of a picture that covers it in part.
TBitmap OnWhite(const TBitmap& bitmap, bool hasPixelAlpha, uint8_t constant) {
  TBitmap result(bitmap.Width(), bitmap.Height(), PixelFormat::Bit24);
  for (int32_t y = 0; y < bitmap.Height(); ++y)
    for (int32_t x = 0; x < bitmap.Width(); ++x) {
      int alpha = hasPixelAlpha ? bitmap.Row(y)[size_t(x) * 4 + 3] * constant / 255 : constant;
      Colour colour = bitmap.Pixel(x, y);
      result.SetPixel(x, y,
                      Rgb(OverWhite(RedOf(colour), alpha), OverWhite(GreenOf(colour), alpha),
                          OverWhite(BlueOf(colour), alpha)));
    }
  return result;
}

PaperHoles HolesOf(const TBitmap& onWhite, const TBitmap& bitmap, const TQXRect& part, bool hasPixelAlpha,
                   uint8_t constant) {
  const auto width = static_cast<size_t>(part.Width());
  PaperHoles holes(width);
  std::vector<uint8_t> alpha(width);
  for (int32_t y = part.top; y < part.bottom; ++y) {
    for (size_t x = 0; x < width; ++x)
      alpha[x] = hasPixelAlpha
                     ? static_cast<uint8_t>(bitmap.Row(y)[(size_t(part.left) + x) * 4 + 3] * constant / 255)
                     : constant;
    holes.AddRow(onWhite.Row(y) + size_t(part.left) * 3, 3, alpha.data());
  }
  return holes;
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

struct Blend {
  uint8_t constant = 255;  // how much the whole picture covers
  bool pixels = false;     // each has an alpha of its own
};

Blend ReadBlend(const TQXPDFDevice& device, const DibInfo& info, uint32_t function, TPSStretchModes modes) {
  if (!modes.Has(qxIsAlpha) || device.FDeviceModesEx.Has(qxProhibitStretchDIBitsWithMask)) return {};
  constexpr uint32_t kPixelAlpha = 1 << 24;
  auto constant = static_cast<uint8_t>(function >> 16);
  // Some programs leave the value empty, and nobody sees the last steps.
  bool covers = constant == 0 || constant > 253;
  return {covers ? uint8_t(255) : constant, (function & kPixelAlpha) != 0 && info.bitCount == 32};
}

// Rows of the rectangle count as they are stored, those of the result from the top.
TQXRect PartOf(const DibInfo& info, int64_t x, int64_t y, int64_t w, int64_t h) {
  auto within = [](int64_t value, int64_t size) {
    return static_cast<int32_t>(std::clamp<int64_t>(value, 0, size));
  };
  TQXRect part{within(x, info.width), within(y, info.height), within(x + w, info.width),
               within(y + h, info.height)};
  auto height = static_cast<int32_t>(info.height);
  return info.topDown ? part : TQXRect{part.left, height - part.bottom, part.right, height - part.top};
}

void TakeSelectedPalette(TQXPDFDevice& device, TBitmap& bitmap) {
  auto* palette = dynamic_cast<TQXDvPalette*>(device.ObjectOf(device.DCData().fPalette));
  if (!palette || palette->Colors.empty()) return;
  for (size_t i = 0; i < bitmap.Palette().size(); ++i) {
    const TQXPalletteEntry& entry = palette->Colors[i < palette->Colors.size() ? i : 0];
    bitmap.Palette()[i] = Rgb(entry.peRed, entry.peGreen, entry.peBlue);
  }
}

void Invert(TBitmap& bitmap) {
  for (Colour& colour : bitmap.Palette()) colour ^= 0xFFFFFF;
  if (!bitmap.Palette().empty()) return;
  for (int32_t y = 0; y < bitmap.Height(); ++y)
    for (uint8_t& value : std::span(bitmap.Row(y), size_t(bitmap.Stride()))) value ^= 0xFF;
}

struct DibUse {
  TQXRect part;
  Blend blend;
  bool hasTable = true;  // else the palette of the context stands for it
  bool isStencil = false;
  bool isInverted = false;
};

// Answers -1 when the bits are damaged.
int32_t AddDib(NewPicture& picture, const TQXDibSource& dib, const DibInfo& info, DibUse use) {
  TQXPDFDevice& device = picture.device;
  const Blend blend = use.blend;
  bool onWhite = MasksAreForbidden(device) && (blend.pixels || blend.constant != 255);
  if (!onWhite && !blend.pixels && blend.constant != 255)
    picture.with.mask = picture.Mask({&blend.constant, 1}, 1, 1);
  PictureKey content(picture);
  content.Add(use.hasTable).Add(use.isStencil).Add(use.isInverted).Add(blend.pixels).Add(blend.constant);
  for (int32_t edge : {use.part.left, use.part.top, use.part.right, use.part.bottom}) content.Add(edge);
  TSHA256Digest key = content.AddBytes(dib.info).AddBytes(dib.bits).Digest();
  if (int32_t known = picture.Find(key)) return known;

  std::optional<TBitmap> bitmap = TBitmap::FromDib(dib.info, dib.bits);
  if (!bitmap || bitmap->Empty()) {
    device.Error(qxeInvalidBitmap, {});
    return -1;
  }
  // Picture files inside a bitmap have a size of their own.
  if (bitmap->Width() != info.width || bitmap->Height() != info.height) use.part = WholeOf(*bitmap);
  if (use.isStencil && bitmap->Format() == PixelFormat::Bit1)
    return picture.Add(Stencil(picture, *bitmap, use.part), key);
  if (!use.hasTable) TakeSelectedPalette(device, *bitmap);
  if (use.isInverted) Invert(*bitmap);
  bool hasPixelAlpha = blend.pixels && bitmap->Format() == PixelFormat::Bit32;
  if (hasPixelAlpha) Brighten(*bitmap);
  if (onWhite) {
    TBitmap blended = OnWhite(*bitmap, hasPixelAlpha, blend.constant);
    PaperHoles holes = HolesOf(blended, *bitmap, use.part, hasPixelAlpha, blend.constant);
    picture.holes = picture.HoleMask(holes, use.part.Width(), use.part.Height());
    bitmap = std::move(blended);
  } else if (hasPixelAlpha)
    picture.with.mask = picture.AlphaMask(*bitmap, use.part, blend.constant);
  return picture.Add(picture.Pixels(*bitmap, use.part), key);
}

}  // namespace

std::unique_ptr<TQXPDFStream> NewPicture::Pixels(const TBitmap& bitmap, const TQXRect& part) const {
  if (with.isMask && !IsBlackAndWhite(bitmap)) return Gray(bitmap, part);
  return bitmap.Format() == PixelFormat::Bit1 ? TwoColours(*this, bitmap, part)
                                              : ManyColours(*this, bitmap, part);
}

// Readers know no other masks.
std::unique_ptr<TQXPDFStream> NewPicture::Gray(const TBitmap& bitmap, const TQXRect& part) const {
  auto picture = Start(part.Width(), part.Height(), "/BitsPerComponent 8/ColorSpace/DeviceGray");
  for (int32_t y = part.top; y < part.bottom; ++y)
    for (int32_t x = part.left; x < part.right; ++x)
      picture->FContents += static_cast<char>(GrayOf(bitmap.Pixel(x, y)));
  picture->Compressed = true;
  return picture;
}

TQXPDFStream* NewPicture::AlphaMask(const TBitmap& bitmap, const TQXRect& part, uint8_t constant) const {
  std::vector<uint8_t> alpha;
  alpha.reserve(size_t(part.Width()) * size_t(part.Height()));
  for (int32_t y = part.top; y < part.bottom; ++y) {
    const uint8_t* row = bitmap.Row(y);
    for (int32_t x = part.left; x < part.right; ++x)
      alpha.push_back(static_cast<uint8_t>(row[size_t(x) * 4 + 3] * constant / 255));
  }
  return Mask(alpha, part.Width(), part.Height());
}

int32_t NewPicture::FromBitmap(const TBitmap& bitmap) {
  if (bitmap.Empty()) return -1;
  if (bitmap.HasAlpha() && MasksAreForbidden(device)) {
    const TBitmap blended = OnWhite(bitmap, true, 255);
    PaperHoles cut = HolesOf(blended, bitmap, WholeOf(bitmap), true, 255);
    if (!with.isMask) holes = HoleMask(cut, bitmap.Width(), bitmap.Height());
    return FromBitmap(blended);
  }
  PictureKey content(*this);
  content.Add(bitmap.Width()).Add(bitmap.Height()).Add(bitmap.Format()).Add(bitmap.HasAlpha());
  for (Colour colour : bitmap.Palette()) content.Add(colour);
  content.AddBytes({bitmap.Row(0), size_t(bitmap.Stride()) * size_t(bitmap.Height())});
  TSHA256Digest key = content.Digest();
  if (int32_t known = Find(key)) return known;
  if (bitmap.HasAlpha() && !with.isMask) with.mask = AlphaMask(bitmap, WholeOf(bitmap), 255);
  return Add(Pixels(bitmap, WholeOf(bitmap)), key);
}

std::unique_ptr<TQXPDFStream> TQXPDFDevice::AddBitmapHandle(const TBitmap& bitmap, int32_t flags) {
  if (bitmap.Empty()) return nullptr;
  auto picture = NewPicture{*this, {}, flags == 1}.Pixels(bitmap, WholeOf(bitmap));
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
  return TakeWish([&](PictureWish with) {
    with.mask = nullptr;  // it brings its own
    return NewPicture{*this, std::move(with)}.FromBitmap(bitmap);
  });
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
  constexpr uint32_t kCopyInverted = 0x00330008;
  // A mask is not shown, so it needs no size.
  if (!FNextPicture.isMask && (std::abs(w) < kSmallest || std::abs(h) < kSmallest)) return 0;
  std::optional<DibInfo> info = ReadDibInfo(dib.info);
  if (!info || info->width > kMostPixels || info->height > kMostPixels) {
    Error(qxeInvalidBitmap, {});
    return 0;
  }
  bool crops = DoCropToSource && sw > 0 && sh > 0;
  TQXRect part = crops ? PartOf(*info, sx, sy, sw, sh) : PartOf(*info, 0, 0, info->width, info->height);
  if (part.Width() <= 0 || part.Height() <= 0) return 0;
  bool stencil = modes.Has(qxPaintImageInBackroundColor) && !has_pal && info->bitCount == 1;

  Restored quality(FJPEGCompressQuality, std::min(FJPEGCompressQuality, kBestQuality));
  int32_t number = TakeWish([&](PictureWish with) {
    NewPicture picture{*this, std::move(with)};
    if (auto known = picture.Known(); known && !stencil) return *known;
    return AddDib(picture, dib, *info,
                  {part, ReadBlend(*this, *info, rop, modes), has_pal, stencil,
                   !modes.Has(qxIsAlpha) && rop == kCopyInverted});
  });
  if (number <= 0) return 0;
  if (!modes.Has(qxDontPaintImage)) DrawXObject(number, x, y, w, FStack->fBottomUpY ? -h : h, false);
  return number;
}

}  // namespace vexa
