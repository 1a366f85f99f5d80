/*
 * Checks the readers and writers of PNG, JPEG, GIF and BMP against small files kept as hex text
 * and against pictures made here. Many tests send a bitmap through a writer and back through a
 * reader, then compare pixels, alpha and resolution. Others cut files short or enlarge their
 * claimed size: rows read before the damage are kept, and Error is thrown where no picture can be
 * had. The last test runs the readers in several threads at once.
 */
#include "platform/images/formats.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/canvas/picture.h"
#include "platform/images/picture_rows.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

using Bytes = std::vector<uint8_t>;

// Takes two digits at a time, so an odd digit at the end is dropped. A pair that does not start
// with a hex digit becomes 0 without any error, so a typing mistake shows up only in the tests
// that use the bytes.
Bytes Hex(std::string_view text) {
  Bytes bytes;
  for (size_t i = 0; i + 1 < text.size(); i += 2) {
    uint8_t byte = 0;
    std::from_chars(text.data() + i, text.data() + i + 2, byte, 16);
    bytes.push_back(byte);
  }
  return bytes;
}

Bytes Join(std::initializer_list<Bytes> parts) {
  Bytes all;
  for (const Bytes& part : parts) all.insert(all.end(), part.begin(), part.end());
  return all;
}

// Red, green, blue; the first marks green with alpha 0, the second with 128.
const Bytes kPaletteWithKey =
    Hex("89504e470d0a1a0a0000000d49484452000000030000000108030000002c3ee48600000009504c5445ff000000ff000000ff"
        "2d4acd8a0000000274524e53ff00e5b7304a0000000c4944415418d3636060640200000800045b0231870000000049454e44"
        "ae426082");
const Bytes kPaletteWithAlpha =
    Hex("89504e470d0a1a0a0000000d49484452000000030000000108030000002c3ee48600000009504c5445ff000000ff000000ff"
        "2d4acd8a0000000274524e53ff80080fb36a0000000c4944415418d3636060640200000800045b0231870000000049454e44"
        "ae426082");
// (1, 2, 3) and (4, 5, 6), which is the transparent colour.
const Bytes kColoursWithKey =
    Hex("89504e470d0a1a0a0000000d49484452000000020000000108020000007b40e8dd0000000674524e53000400050006748ec6"
        "8f0000000f4944415418d3636064626661650300003f001674a9d2b00000000049454e44ae426082");
// Gray 0x1234, which is the transparent colour, and white.
const Bytes kGray16WithKey =
    Hex("89504e470d0a1a0a0000000d494844520000000200000001100000000081d9fc150000000274524e5312342fd3495e000000"
        "0d4944415418d3631032f9ff1f0003e60245624664aa0000000049454e44ae426082");
// (1, 2, 3) with alpha 4, (5, 6, 7) with 255.
const Bytes kColoursWithAlpha =
    Hex("89504e470d0a1a0a0000000d4948445200000002000000010806000000f4227f8a000000114944415418d363606462666165"
        "63ff0f000178011caad4e05e0000000049454e44ae426082");
// 3 x 5, interlaced: stored as rows 0, 4, 2, 1, 3. Red, green, blue, gray; green is transparent.
const Bytes kGif =
    Hex("47494638396103000500810000ff000000ff000000ff09090921f90401000001002c000000000300050040080f0001080c40"
        "5080c101080104101010003b");
// 8 x 8 in full magenta and yellow, 200 dots an inch, written inverted as its marker says.
const Bytes kCmyk =
    Hex("ffd8ffe000104a4649460001010100c800c80000ffee000e41646f626500640000000000ffdb004300030202030202030303"
        "0304030304050805050404050a070706080c0a0c0c0b0a0b0b0d0e12100d0e110e0b0b1016101113141515150c0f17181614"
        "1812141514ffc000140800080008044311004d11005911004b1100ffc40014000100000000000000000000000000000009ff"
        "c40014100100000000000000000000000000000000ffda000e0443004d0059004b00003f0054c550aa2a6fffd9");
// 8 x 16 of gray 200.
const Bytes kGray =
    Hex("ffd8ffe000104a4649460001010100c800c80000ffdb0043000302020302020303030304030304050805050404050a070706"
        "080c0a0c0c0b0a0b0b0d0e12100d0e110e0b0b1016101113141515150c0f171816141812141514ffc0000b08001000080101"
        "1100ffc4001500010100000000000000000000000000000008ffc40014100100000000000000000000000000000000ffda00"
        "08010100003f00b007ffd9");

TEST(Png, ReadsColoursAndTransparency) {
  const struct {
    const char* name;
    const Bytes& file;
    Bytes pixels;  // blue, green, red, alpha
  } cases[] = {
      {"palette, one colour", kPaletteWithKey, {0, 0, 255, 255, 0, 255, 0, 0, 255, 0, 0, 255}},
      {"palette, alpha", kPaletteWithAlpha, {0, 0, 255, 255, 0, 255, 0, 128, 255, 0, 0, 255}},
      {"one colour", kColoursWithKey, {3, 2, 1, 255, 6, 5, 4, 0}},
      {"gray of 16 bits", kGray16WithKey, {18, 18, 18, 0, 255, 255, 255, 255}},
      {"alpha", kColoursWithAlpha, {3, 2, 1, 4, 7, 6, 5, 255}},
  };
  for (const auto& c : cases) {
    const TBitmap bitmap = ReadPngBitmap(c.file);
    ASSERT_TRUE(bitmap.HasAlpha()) << c.name;
    // Compares the stored bytes, not Pixel, so the colour under a transparent pixel is checked
    // too. Gray 0x1234 keeps its high byte, 0x12 = 18.
    EXPECT_EQ(Bytes(bitmap.Row(0), bitmap.Row(0) + c.pixels.size()), c.pixels) << c.name;
  }
}

TBitmap Noise() {
  TBitmap bitmap(64, 64);
  // The fixed start makes each call return the same picture, so tests may call it again instead of
  // keeping a copy. The product wraps round at 32 bits, and the shift by 8 leaves 24 bits, a full
  // colour: the first state 0x41C67EA6 gives 0x41C67E.
  uint32_t state = 1;
  for (int y = 0; y < 64; ++y)
    for (int x = 0; x < 64; ++x) bitmap.SetPixel(x, y, (state = state * 1103515245 + 12345) >> 8);
  return bitmap;
}

TEST(Png, HoldsWhatABmpShows) {
  TBitmap glass = Noise();
  glass.SetFormat(PixelFormat::Bit32);
  glass.SetHasAlpha(true);
  for (int32_t x = 0; x < glass.Width(); ++x) glass.Row(0)[4 * x + 3] = 100;
  for (const PixelFormat format : {PixelFormat::Bit4, PixelFormat::Bit8, PixelFormat::Bit24}) {
    TBitmap bitmap = Noise();
    // The loss of colours happens here, before writing, so the comparison is with this bitmap and
    // not with the noise itself.
    bitmap.SetFormat(format);
    EXPECT_EQ(ReadPngBitmap(PackBmp(WriteBmp(bitmap))).RowsBottomUp(PixelFormat::Bit24),
              bitmap.RowsBottomUp(PixelFormat::Bit24))
        << int(format);
  }
  const TBitmap read = ReadPngBitmap(PackBmp(WriteBmp(glass)));
  ASSERT_TRUE(read.HasAlpha());
  // Row 0 has the alpha of 100 set above, row 9 what the change of format left there. All four
  // bytes of a pixel must match.
  for (const int32_t y : {0, 9})
    EXPECT_TRUE(std::equal(read.Row(y), read.Row(y) + 4 * read.Width(), glass.Row(y))) << y;
}

TEST(Png, HoldsWhatAnyFileShows) {
  for (const Bytes& file : {kPaletteWithKey, kPaletteWithAlpha, kColoursWithKey, kGray16WithKey,
                            kColoursWithAlpha, kGif, kCmyk, kGray}) {
    const TPicture picture = TPicture::FromBytes(file);
    // The reference points into the picture, which therefore has to outlive it. PackPicture gets a
    // function that opens the rows, not rows already open.
    const TBitmap &shown = picture.Bitmap(),
                  read = ReadPngBitmap(PackPicture([&] { return picture.OpenRows(); }));
    ASSERT_EQ(std::tuple(read.Width(), read.Height(), read.Format(), read.dotsPerInch),
              std::tuple(shown.Width(), shown.Height(), shown.Format(), shown.dotsPerInch));
    for (int32_t y = 0; y < read.Height(); ++y)
      EXPECT_TRUE(std::equal(read.Row(y), read.Row(y) + read.Stride(), shown.Row(y))) << y;
  }
}

// Small ones lack some of the seven passes.
TEST(Png, InterlacedPicturesAreWhole) {
  const TBitmap noise = Noise();
  // With a side of 1 only the first pass has a pixel, with 2 the passes 1, 6 and 7, and with 3 all
  // but the second and third. From 5 on none is empty.
  for (const int32_t side : {1, 2, 3, 5, 9, 64})
    for (const PixelFormat format : {PixelFormat::Bit1, PixelFormat::Bit4, PixelFormat::Bit24}) {
      TBitmap bitmap(side, side);
      // Three bytes a pixel are right only while both bitmaps have 24 bits, so the copy must come
      // before SetFormat.
      for (int32_t y = 0; y < side; ++y) std::copy_n(noise.Row(y), side * 3, bitmap.Row(y));
      bitmap.SetFormat(format);
      const TBitmap plain = ReadPngBitmap(WritePng(bitmap)),
                    read = ReadPngBitmap(WritePng(bitmap, {.interlaced = true}));
      EXPECT_EQ(read.RowsBottomUp(PixelFormat::Bit24), plain.RowsBottomUp(PixelFormat::Bit24))
          << side << " of " << int(format);
    }
}

TEST(Formats, KeepTheRowsBeforeDamage) {
  const TBitmap noise = Noise();
  const Bytes png = WritePng(noise);
  // Noise hardly shrinks, so half the file holds roughly half of the 64 rows. Row 25 leaves some
  // margin before the cut; the last row never arrived and stays white.
  const TBitmap half = ReadPngBitmap(std::span(png).first(png.size() / 2));
  ASSERT_EQ(half.Height(), 64);
  EXPECT_EQ(half.Pixel(63, 25), noise.Pixel(63, 25));
  EXPECT_EQ(half.Pixel(63, 63), 0xFFFFFFu);
  // The signature and the header chunk take 33 bytes, so 40 bytes tell the size but hold no row.
  EXPECT_THROW(ReadPngBitmap(std::span(png).first(40)), Error);

  const Bytes jpeg = WriteJpeg(noise, 90);
  // JPEG loses detail, so the cut file is compared with the whole one as read, not with the noise.
  EXPECT_EQ(ReadJpeg(std::span(jpeg).first(jpeg.size() / 2)).Pixel(9, 9), ReadJpeg(jpeg).Pixel(9, 9));
}

TEST(Gif, InterlacedWithATransparentColour) {
  const TBitmap bitmap = ReadGif(kGif);
  ASSERT_EQ(bitmap.Width(), 3);
  ASSERT_EQ(bitmap.Height(), 5);
  ASSERT_TRUE(bitmap.HasAlpha());
  // Alpha is the last of four bytes, which holds only for a bitmap with alpha; hence the assertion
  // before it.
  const auto opaque = [&](int x, int y) { return bitmap.Row(y)[4 * x + 3] == 255; };
  EXPECT_EQ(bitmap.Pixel(0, 0), 0x0000FFu);
  EXPECT_FALSE(opaque(0, 4));
  EXPECT_EQ(bitmap.Pixel(0, 2), 0xFF0000u);
  EXPECT_EQ(bitmap.Pixel(2, 1), Rgb(9, 9, 9));
  EXPECT_TRUE(opaque(0, 3));
  EXPECT_FALSE(opaque(1, 3));
  EXPECT_THROW(ReadGif(std::span(kGif).first(40)), Error);
}

TEST(Gif, KeptRowsAreReadTwice) {
  const auto rows = KeepRows(OpenGif(kGif));
  const TBitmap first = ReadBitmap(*rows);
  // The first reading has used up the rows, so without going back there would be nothing for the
  // second.
  ASSERT_TRUE(rows->Rewind());
  const TBitmap second = ReadBitmap(*rows);
  EXPECT_TRUE(first.HasAlpha());
  ASSERT_EQ(first.Height(), second.Height());
  for (int32_t y = 0; y < first.Height(); ++y)
    EXPECT_TRUE(std::equal(first.Row(y), first.Row(y) + first.Stride(), second.Row(y)));
}

TEST(Jpeg, InfoFromTheHeadersAlone) {
  const Bytes start = Hex("ffd8");
  // The resolution is in dots a centimetre: 0x3b is 59, and 59 * 2.54 = 149.86, rounded to 150.
  const Bytes centimetres = Hex("ffe000104a46494600010202003b003b0000");
  const Bytes adobe =
      Hex("ffee000e41646f6265006400000000"
          "02");
  const Bytes frame = Hex("ffc2001408012c0190044311004d11005911004b1100");
  // Stray bytes before the start and between two segments must be skipped. The frame stores the
  // height first: 0x012c is 300 and 0x0190 is 400.
  const auto info = ReadJpegInfo(Join({Hex("0d0a00"), start, centimetres, Hex("0000ffff"), adobe, frame}));
  ASSERT_TRUE(info);
  EXPECT_EQ(info->width, 400);
  EXPECT_EQ(info->height, 300);
  EXPECT_EQ(info->components, 4);
  EXPECT_TRUE(info->invertedCmyk);
  EXPECT_EQ(info->dotsPerInch, 150);
  // Without the Adobe marker four components do not count as inverted. Without a whole frame there
  // is no size, so the result is empty.
  EXPECT_FALSE(ReadJpegInfo(Join({start, centimetres, frame}))->invertedCmyk);
  EXPECT_FALSE(ReadJpegInfo(Join({start, centimetres})));
  EXPECT_FALSE(ReadJpegInfo(Join({start, Hex("ffc0ffff08")})));
  EXPECT_FALSE(ReadJpegInfo({}));
}

TEST(Jpeg, ReadsGrayAndInk) {
  const TBitmap ink = ReadJpeg(kCmyk);
  EXPECT_EQ(ink.Format(), PixelFormat::Bit24);
  // Full magenta and yellow make red. Had the inversion been missed, the colour would be a
  // different one.
  EXPECT_EQ(ink.Pixel(7, 7), 0x0000FFu);
  EXPECT_EQ(ink.dotsPerInch, 200);
  const TBitmap gray = ReadJpeg(Join({Hex("0d0a"), kGray}));
  EXPECT_EQ(gray.Height(), 16);
  EXPECT_EQ(gray.Pixel(0, 15), Rgb(200, 200, 200));
  EXPECT_THROW(ReadJpeg(std::span(kGray).first(60)), Error);
  EXPECT_THROW(ReadJpeg({}), Error);
}

TEST(Formats, WhatIsWrittenComesBack) {
  for (const PixelFormat format :
       {PixelFormat::Bit1, PixelFormat::Bit4, PixelFormat::Bit8, PixelFormat::Bit24, PixelFormat::Bit32}) {
    TBitmap bitmap(5, 3, format);
    // BMP and PNG store dots a metre: 300 an inch become 11811, which is 299.9994 on the way back,
    // so reading has to round.
    bitmap.dotsPerInch = 300;
    bitmap.SetPixel(4, 2, 0);
    if (format == PixelFormat::Bit32) {
      bitmap.SetHasAlpha(true);
      bitmap.Row(0)[3] = 77;
    }
    const TBitmap bmp = ReadBmp(WriteBmp(bitmap)), png = ReadPngBitmap(WritePng(bitmap));
    EXPECT_EQ(bmp.Format(), format);
    EXPECT_EQ(bmp.dotsPerInch, 300);
    EXPECT_EQ(png.dotsPerInch, 300);
    for (const TBitmap* read : {&bmp, &png}) {
      EXPECT_EQ(read->Pixel(4, 2), 0u) << int(format);
      EXPECT_EQ(read->Pixel(3, 2), 0xFFFFFFu) << int(format);
      EXPECT_EQ(read->HasAlpha(), bitmap.HasAlpha()) << int(format);
      // A bitmap without alpha compares 77 with itself and passes; its fourth byte would belong to
      // the next pixel.
      EXPECT_EQ(read->HasAlpha() ? read->Row(0)[3] : 77, 77);
    }
  }
  TBitmap blue(16, 16);
  for (int i = 0; i < 256; ++i) blue.SetPixel(i % 16, i / 16, 0xFF0000);
  const TBitmap jpeg = ReadJpeg(WriteJpeg(blue, 100));
  // Even at quality 100 the colour conversion rounds, so a difference of 2 is allowed.
  EXPECT_NEAR(BlueOf(jpeg.Pixel(8, 8)), 255, 2);
  EXPECT_NEAR(RedOf(jpeg.Pixel(8, 8)), 0, 2);
  EXPECT_THROW(WriteJpeg(TBitmap(), 90), Error);
}

TEST(Formats, ClaimsWithoutDataTakeNoMemory) {
  // 60000 x 60000 pixels in a few bytes.
  const Bytes png =
      Hex("89504e470d0a1a0a0000000d494844520000ea600000ea6008020000000fb0e21500000008494441547801");
  EXPECT_THROW(ReadPngBitmap(png), Error);
  Bytes jpeg = kGray;
  const Bytes frame = {0xFF, 0xC0};
  const auto at = std::search(jpeg.begin(), jpeg.end(), frame.begin(), frame.end());
  // After the two marker bytes come the length, the precision, the height at 5 and the width at 7.
  // Changing their high bytes turns 16 x 8 into 59920 x 59912, while the data stays that of the
  // small picture.
  at[5] = at[7] = 0xEA;
  EXPECT_THROW(ReadJpeg(jpeg), Error);
}

TEST(Formats, TellsPicturesByTheirContent) {
  EXPECT_EQ(DetectImage(kGif), ImageKind::Gif);
  EXPECT_EQ(DetectImage(kCmyk), ImageKind::Jpeg);
  // A line break before the JPEG must not hide it, since ReadJpeg accepts such a file too.
  EXPECT_EQ(DetectImage(Join({Hex("0d0a"), kGray})), ImageKind::Jpeg);
  EXPECT_EQ(DetectImage(kColoursWithKey), ImageKind::Png);
  EXPECT_EQ(DetectImage(WriteBmp(TBitmap(1, 1))), ImageKind::Bmp);
  EXPECT_EQ(
      DetectImage(Hex("d7cdc69a000000000000640064006000000000000000010009000003000000000000000000000000")),
      ImageKind::Wmf);
  EXPECT_EQ(DetectImage(Hex("255044462d312e340a")), ImageKind::Unknown);
  EXPECT_EQ(DetectImage({}), ImageKind::Unknown);
}

TEST(SrgbProfile, IsASmallOneOfVersion2) {
  const std::string& profile = SrgbProfile();
  EXPECT_LT(profile.size(), 3200u);
  EXPECT_EQ(profile.substr(8, 2), "\x02\x10");
  EXPECT_EQ(profile.substr(12, 8), "mntrRGB ");
  // The length is given because the text contains zero bytes, at the first of which it would
  // otherwise end.
  EXPECT_EQ(profile.substr(24, 6), std::string_view("\x07\xD0\0\1\0\1", 6));
}

TEST(Formats, ThreadsReadAtTheSameTime) {
  std::vector<std::thread> threads;
  // Each round adds 1 if all the good files are read rightly and 1 if the cut one throws, so 4
  // threads with 50 rounds reach 400. The counter is atomic as the threads share it.
  std::atomic<int> right = 0;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      for (int round = 0; round < 50; ++round) {
        right += ReadJpeg(kCmyk).Pixel(0, 0) == 0x0000FF && ReadPngBitmap(kColoursWithAlpha).HasAlpha() &&
                 ReadGif(kGif).Width() == 3 && !SrgbProfile().empty();
        try {
          ReadPngBitmap(std::span(kColoursWithKey).first(50));
        } catch (const Error&) {
          ++right;
        }
      }
    });
  }
  // The threads use the counter by reference, so they must end before it is compared or destroyed.
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(right, 4 * 50 * 2);
}

}  // namespace
}  // namespace vexa
