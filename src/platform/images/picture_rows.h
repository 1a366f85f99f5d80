// Picture files that are decoded a row at a time, so that a large picture never lies in memory as a whole.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "platform/images/bitmap.h"

namespace vexa {

class PictureRows {
 public:
  virtual ~PictureRows() = default;

  int32_t width = 0, height = 0;
  int32_t channels = 3;         // red, green and blue; or 1, a gray or the number of a colour
  std::vector<Colour> palette;  // the colours that have numbers, up to 256
  int bits = 8;                 // that a number needs; it comes as a byte all the same
  bool hasAlpha = false;
  std::vector<uint8_t> alphas;  // of the colours, if each has always the same
  int32_t dotsPerInch = 0;      // 0 unknown

  // The next row from the top: a byte for each channel, and one for each pixel if there is alpha. Rows that
  // damaged data do not hold are white, or as light as a colour is; a picture without any raises an Error.
  virtual void Next(uint8_t* pixels, uint8_t* alpha) = 0;
  // Back to the top, unless the rows have to be opened again for that.
  virtual bool Rewind() { return false; }
};

// They raise an Error for what is no such file, or claims more pixels than its data can hold.
std::unique_ptr<PictureRows> OpenPng(std::span<const uint8_t> bytes);
std::unique_ptr<PictureRows> OpenJpeg(std::span<const uint8_t> bytes);
std::unique_ptr<PictureRows> OpenGif(std::span<const uint8_t> bytes);  // the first picture
// Nothing for one that is compressed, damaged or of 16 bits: it is decoded as a whole.
std::unique_ptr<PictureRows> OpenBmp(std::span<const uint8_t> bytes);
// Any of them, decoded as a whole where it must be.
std::unique_ptr<PictureRows> OpenAnyBmp(std::span<const uint8_t> bytes);
std::unique_ptr<PictureRows> RowsOf(std::shared_ptr<const TBitmap> bitmap);
// Red, green and blue in place of grays and of the numbers of colours.
std::unique_ptr<PictureRows> InColours(std::unique_ptr<PictureRows> rows);
// The same rows, which can be read a second time without being decoded, unless they take very much memory.
std::unique_ptr<PictureRows> KeepRows(std::unique_ptr<PictureRows> rows);
// A bitmap as records hold it. All of 32 bits have alpha, whether it means something or not.
std::unique_ptr<PictureRows> OpenDib(std::span<const uint8_t> info, std::span<const uint8_t> bits);

// The number of the lightest colour.
uint8_t LightestOf(std::span<const Colour> palette);

// Numbers of 1, 2, 4 or 8 bits, the first one in the highest bits, as a byte each.
void SplitNumbers(const uint8_t* packed, int bits, int32_t count, uint8_t* numbers);
// The other way, with new numbers in place of the old ones.
void PackNumbers(int bits, const std::array<uint8_t, 256>& newNumbers, std::vector<uint8_t>& row);

// What a picture of one channel really shows. Many programs write 256 colours for black and white.
struct ColoursInUse {
  ColoursInUse() = default;
  explicit ColoursInUse(PictureRows& rows);
  void Pack(std::vector<uint8_t>& row) const { PackNumbers(bits, newNumbers, row); }

  std::vector<Colour> palette;
  std::vector<uint8_t> alphas;  // none for those that are opaque
  int bits = 8;

 private:
  std::array<uint8_t, 256> newNumbers{};
};

// A PNG of what a BMP file shows. Making it takes little time and memory.
std::vector<uint8_t> PackBmp(std::span<const uint8_t> bytes);
// Of any picture, which may be opened twice.
std::vector<uint8_t> PackPicture(const std::function<std::unique_ptr<PictureRows>()>& open);
// As a JPEG file, which has no alpha.
std::vector<uint8_t> PackAsJpeg(std::unique_ptr<PictureRows> rows, int quality);

// All rows, with alpha only where the picture is not opaque.
TBitmap ReadBitmap(PictureRows& rows);

}  // namespace vexa
