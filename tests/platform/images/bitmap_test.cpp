/*
 * Checks how TBitmap reads device-independent bitmaps, changes between pixel formats and refuses
 * impossible sizes. The helpers build descriptions byte by byte, FromDib turns a description and
 * its rows into a bitmap, and Pixels lists the result from the top left for comparison. Bad input
 * to FromDib shows as an empty result, whereas OpenDib and the constructor throw Error.
 */
#include "platform/images/bitmap.h"

#include <gtest/gtest.h>

#include "platform/images/dib.h"
#include "platform/images/formats.h"
#include "platform/images/picture_rows.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

using Bytes = std::vector<uint8_t>;

// Red is the lowest byte here, but the highest of the three in a colour table: the table entry
// 0xFF0000 is read as kRed, 0x0000FF.
constexpr Colour kRed = 0x0000FF, kGreen = 0x00FF00, kBlue = 0xFF0000, kWhite = 0xFFFFFF, kBlack = 0;

// Appends the value as it lies in memory, so numbers have their low byte first on a little-endian
// machine, as the format wants.
template <class T>
void Put(Bytes& out, const T& value) {
  for (const char byte : std::string_view(reinterpret_cast<const char*>(&value), sizeof value))
    out.push_back(static_cast<uint8_t>(byte));
}

// A description with its colours; more are the masks or the rest of a longer header.
Bytes Info(int32_t width, int32_t height, uint16_t bits, uint32_t compression = 0, Bytes more = {},
           std::vector<uint32_t> colours = {}) {
  BitmapInfoHeader header;
  // Up to 16 bytes of masks follow the header and do not count in its size; a longer block is part
  // of the header. Masks padded to 68 bytes give 40 + 68 = 108.
  header.biSize = more.size() > 16 ? 40 + uint32_t(more.size()) : 40;
  header.biWidth = width;
  header.biHeight = height;
  header.biBitCount = bits;
  header.biCompression = compression;
  header.biClrUsed = uint32_t(colours.size());
  Bytes out;
  Put(out, header);
  for (const uint8_t byte : more) out.push_back(byte);
  for (const uint32_t colour : colours) Put(out, colour);
  return out;
}

Bytes CoreInfo(uint16_t width, uint16_t height, uint16_t bits, Bytes colours) {
  Bytes out;
  // The short header is its size and four numbers of 16 bits, 12 bytes in all. Its colours take
  // three bytes, blue first, instead of four.
  Put(out, uint32_t(12));
  for (const uint16_t value : {width, height, uint16_t(1), bits}) Put(out, value);
  for (const uint8_t byte : colours) out.push_back(byte);
  return out;
}

Bytes Masks(std::initializer_list<uint32_t> masks, size_t size = 0) {
  Bytes out;
  for (const uint32_t mask : masks) Put(out, mask);
  out.resize(std::max(size, out.size()));
  return out;
}

std::vector<Colour> Pixels(const TBitmap& bitmap) {
  std::vector<Colour> pixels;
  for (int32_t y = 0; y < bitmap.Height(); ++y)
    for (int32_t x = 0; x < bitmap.Width(); ++x) pixels.push_back(bitmap.Pixel(x, y));
  return pixels;
}

// Every description is of 2 x 2 pixels, red and green over blue and white.
TEST(BitmapFromDib, ReadsEveryKindOfPixels) {
  const std::vector<uint32_t> table = {0xFF0000, 0x00FF00, 0x0000FF, 0xFFFFFF};
  const Bytes core = {0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 255};
  // Unless the height is negative, the bottom row comes first, and plain rows are filled up to 4
  // bytes. With 4 bits, 0x23 is entries 2 and 3, blue and white, and 0x01 in the row above is red
  // and green. With 16 bits and no masks a colour has 5 bits, so 0x7C00 is red.
  const struct {
    const char* name;
    Bytes info, bits;
  } cases[] = {
      {"4 bits", Info(2, 2, 4, 0, {}, table), {0x23, 0, 0, 0, 0x01, 0, 0, 0}},
      {"8 bits, top row first", Info(2, -2, 8, 0, {}, table), {0, 1, 0, 0, 2, 3, 0, 0}},
      {"8 bits, short header", CoreInfo(2, 2, 8, core), {2, 3, 0, 0, 0, 1, 0, 0}},
      {"16 bits", Info(2, 2, 16), {0x1F, 0, 0xFF, 0x7F, 0, 0x7C, 0xE0, 3}},
      {"16 bits, green has 6",
       Info(2, 2, 16, 3, Masks({0xF800, 0x7E0, 0x1F})),
       {0x1F, 0, 0xFF, 0xFF, 0, 0xF8, 0xE0, 7}},
      {"24 bits", Info(2, 2, 24), {255, 0, 0, 255, 255, 255, 0, 0, 0, 0, 255, 0, 255, 0, 0, 0}},
      {"32 bits", Info(2, 2, 32), {255, 0, 0, 0, 255, 255, 255, 0, 0, 0, 255, 0, 0, 255, 0, 0}},
      {"32 bits, red first",
       Info(2, 2, 32, 3, Masks({0xFF, 0xFF00, 0xFF0000}, 68)),
       {0, 0, 255, 0, 255, 255, 255, 0, 255, 0, 0, 0, 0, 255, 0, 0}},
      {"runs of 8 bits", Info(2, 2, 8, 1, {}, table), {1, 2, 1, 3, 0, 0, 1, 0, 1, 1, 0, 1}},
      {"runs of 4 bits", Info(2, 2, 4, 2, {}, table), {2, 0x23, 0, 0, 2, 0x01, 0, 1}},
  };
  for (const auto& c : cases) {
    const auto bitmap = TBitmap::FromDib(c.info, c.bits);
    ASSERT_TRUE(bitmap) << c.name;
    EXPECT_EQ(Pixels(*bitmap), (std::vector<Colour>{kRed, kGreen, kBlue, kWhite})) << c.name;
    EXPECT_FALSE(bitmap->HasAlpha()) << c.name;
  }
}

TEST(BitmapFromDib, AFileInItIsNotFarLargerThanItClaims) {
  const TBitmap large(1200, 1000, PixelFormat::Bit24);
  const struct {
    uint32_t compression;
    Bytes file;
  } cases[] = {{kDibIsPng, WritePng(large)}, {kDibIsJpeg, WriteJpeg(large, 50)}};
  for (const auto& c : cases) {
    EXPECT_TRUE(TBitmap::FromDib(Info(1200, 1000, 0, c.compression), c.file)) << c.compression;
    // The file is the one accepted above; the claim of 1 x 1 is what makes it fail, because the
    // file has 1.2 million pixels.
    EXPECT_FALSE(TBitmap::FromDib(Info(1, 1, 0, c.compression), c.file)) << c.compression;
    EXPECT_THROW(OpenDib(Info(1, 1, 0, c.compression), c.file), Error) << c.compression;
  }
}

TEST(BitmapFromDib, OneBitAndAShortColourTable) {
  // The highest bit is the leftmost pixel: 0xA0 begins with 1, 0, 1, which picks red, blue, red
  // from the table.
  const auto mono = TBitmap::FromDib(Info(3, 1, 1, 0, {}, {0x0000FF, 0xFF0000}), Bytes{0xA0, 0, 0, 0});
  ASSERT_TRUE(mono);
  EXPECT_EQ(Pixels(*mono), (std::vector<Colour>{kRed, kBlue, kRed}));
  // A number beyond the table takes its first colour.
  const auto few = TBitmap::FromDib(Info(2, 1, 8, 0, {}, {0xFF0000, 0x00FF00}), Bytes{1, 200, 0, 0});
  ASSERT_TRUE(few);
  EXPECT_EQ(Pixels(*few), (std::vector<Colour>{kGreen, kRed}));
}

TEST(BitmapFromDib, AlphaCountsOnlyWhereSomethingIsVisible) {
  // Padding to 68 bytes puts the fourth mask, alpha, inside the header. One alpha above 0 makes
  // the channel count; if all are 0 it is taken as unused, or the whole picture would be
  // invisible.
  const Bytes info = Info(2, 1, 32, 3, Masks({0xFF0000, 0xFF00, 0xFF, 0xFF000000}, 68));
  const auto seen = TBitmap::FromDib(info, Bytes{1, 2, 3, 128, 4, 5, 6, 0});
  ASSERT_TRUE(seen);
  EXPECT_TRUE(seen->HasAlpha());
  EXPECT_EQ(seen->Row(0)[3], 128);
  const auto unused = TBitmap::FromDib(info, Bytes{1, 2, 3, 0, 4, 5, 6, 0});
  ASSERT_TRUE(unused);
  EXPECT_FALSE(unused->HasAlpha());
}

TEST(BitmapFromDib, RunsMayJumpAndHoldPlainPixels) {
  const std::vector<uint32_t> table = {0, 0xFF0000, 0x00FF00, 0x0000FF};
  // Three plain pixels with their padding, then a jump of 1 to the right and 1 up, and a run that is too
  // long.
  const auto bitmap =
      TBitmap::FromDib(Info(4, 2, 8, 1, {}, table), Bytes{0, 3, 1, 2, 3, 0, 0, 2, 0, 1, 9, 1, 0, 1});
  ASSERT_TRUE(bitmap);
  // The jump bytes 0 and 1 leave x at 3 and go one row up, so just one pixel of the run of 9 fits.
  // Pixels that no run reached are 0.
  EXPECT_EQ(Pixels(*bitmap), (std::vector<Colour>{0, 0, 0, kRed, kRed, kGreen, kBlue, 0}));
}

TEST(BitmapFromDib, DamagedDescriptions) {
  const Bytes rows(64);
  EXPECT_FALSE(TBitmap::FromDib(Info(0, 2, 24), rows));
  // The lowest int32_t has no positive counterpart, so this height cannot be negated like that of
  // other pictures stored top row first.
  EXPECT_FALSE(TBitmap::FromDib(Info(2, std::numeric_limits<int32_t>::min(), 24), rows));
  EXPECT_FALSE(TBitmap::FromDib(Info(2, 2, 7), rows));
  EXPECT_FALSE(TBitmap::FromDib(Info(2, 2, 24, 9), rows));
  EXPECT_FALSE(TBitmap::FromDib(Bytes(11), rows));
  EXPECT_FALSE(TBitmap::FromDib(Info(60000, 60000, 24), rows));
  EXPECT_FALSE(TBitmap::FromDib(Info(10000, 10000, 8, 1), rows));
  // The lower of two rows is there.
  const auto half = TBitmap::FromDib(Info(1, 2, 24), Bytes{1, 2, 3, 0});
  ASSERT_TRUE(half);
  EXPECT_EQ(Pixels(*half), (std::vector<Colour>{kWhite, Rgb(3, 2, 1)}));
}

TEST(Bitmap, ChangesItsFormat) {
  TBitmap bitmap(9, 2);
  EXPECT_EQ(bitmap.Pixel(8, 1), kWhite);
  EXPECT_EQ(bitmap.Pixel(9, 1), kNoColour);
  bitmap.SetPixel(0, 0, kRed);
  bitmap.SetPixel(8, 1, Rgb(10, 20, 30));
  const auto before = Pixels(bitmap);
  // The picture has three colours, which fit even a table of 16, so no step on the way may change
  // a pixel.
  for (const PixelFormat format :
       {PixelFormat::Bit8, PixelFormat::Bit32, PixelFormat::Bit4, PixelFormat::Bit24}) {
    bitmap.SetFormat(format);
    EXPECT_EQ(Pixels(bitmap), before) << int(format);
  }
  bitmap.SetFormat(PixelFormat::Bit1);
  EXPECT_EQ(bitmap.Pixel(8, 1), kBlack);
  EXPECT_EQ(bitmap.Pixel(7, 1), kWhite);

  std::array<Colour, 2> colours{};
  // The bottom row comes first: eight white pixels are 0xFF, then the black ninth and the filling
  // give 0x7F. In the top row the red pixel at the left has become black, hence its 0x7F comes
  // first.
  EXPECT_EQ(bitmap.RowsBottomUp(PixelFormat::Bit1, &colours),
            (Bytes{0xFF, 0x7F, 0xFF, 0xFF, 0x7F, 0xFF, 0xFF, 0xFF}));
  EXPECT_EQ(colours, (std::array<Colour, 2>{kBlack, kWhite}));
}

TEST(Bitmap, TransparentPixelsShowWhiteWithoutAlpha) {
  TBitmap bitmap(2, 1, PixelFormat::Bit32);
  bitmap.SetHasAlpha(true);
  const Bytes pixels = {0, 0, 0, 0, 0, 0, 0, 51};
  std::copy(pixels.begin(), pixels.end(), bitmap.Row(0));
  // Black with alpha 51 over white gives 255 - 51 = 204, and alpha 0 gives pure white. The last
  // two bytes fill the row up to 8.
  EXPECT_EQ(bitmap.RowsBottomUp(PixelFormat::Bit24), (Bytes{255, 255, 255, 204, 204, 204, 0, 0}));
}

TEST(Bitmap, RefusesWhatNoMemoryHolds) {
  // At three bytes a pixel this would take 10.8 billion bytes. A side of 0, in contrast, is
  // allowed and gives an empty bitmap.
  EXPECT_THROW(TBitmap(60000, 60000), Error);
  EXPECT_THROW(TBitmap(-1, 5), Error);
  EXPECT_TRUE(TBitmap(0, 5).Empty());
}

}  // namespace
}  // namespace vexa
