// Picture files: BMP, JPEG, PNG and GIF. Damaged data give what can be read, or an Error with a text that
// says why.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/images/bitmap.h"

namespace vexa {

enum class ImageKind { Unknown, Bmp, Jpeg, Png, Gif, Emf, Wmf };

TBitmap ReadBmp(std::span<const uint8_t> bytes);
std::vector<uint8_t> WriteBmp(const TBitmap& bitmap);

struct JpegInfo {
  int32_t width = 0, height = 0;
  int components = 0;  // 1 gray, 3 colour, 4 CMYK
  bool invertedCmyk = false;
  int bitsPerComponent = 8;
  int32_t dotsPerInch = 0;
};
// From the headers alone; nothing is decoded.
std::optional<JpegInfo> ReadJpegInfo(std::span<const uint8_t> bytes);
TBitmap ReadJpeg(std::span<const uint8_t> bytes);
std::vector<uint8_t> WriteJpeg(const TBitmap& bitmap, int quality);

// Transparency as the file holds it: none, one colour, or an alpha value a pixel.
enum class PngTransparency { None, Colour, Alpha };
struct PngImage {
  int32_t width = 0, height = 0;
  int colourType = 0;  // 0 gray, 2 truecolour, 3 palette, 4 gray with alpha, 6 truecolour with alpha
  int bitDepth = 8;
  PngTransparency transparency = PngTransparency::None;
  Colour transparentColour = kNoColour;
  int32_t dotsPerInch = 0;
  std::vector<uint8_t> pixels;  // blue, green, red, rows from the top, not padded
  std::vector<uint8_t> alpha;   // one byte a pixel; empty without alpha
};
PngImage ReadPng(std::span<const uint8_t> bytes);
void CheckPng(std::span<const uint8_t> bytes);  // raises the Error that ReadPng would
TBitmap ReadPngBitmap(std::span<const uint8_t> bytes);
struct PngOptions {
  bool interlaced = false;
  bool whiteIsTransparent = false;                              // only for truecolour without alpha
  std::vector<std::pair<std::string, std::string>> texts = {};  // keyword and text, stored compressed
};
std::vector<uint8_t> WritePng(const TBitmap& bitmap, const PngOptions& options = {});

TBitmap ReadGif(std::span<const uint8_t> bytes);  // the first picture

// An sRGB profile for three components, version 2.1; made once for the process.
const std::string& SrgbProfile();

}  // namespace vexa
