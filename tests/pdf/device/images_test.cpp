// Pictures of every kind on the page: their colours, their masks, and that each is in the file once.
#include <gtest/gtest.h>

#include <functional>

#include "pdf/device/inside.h"
#include "pdf/device/pdf_device.h"
#include "platform/graphics/recording_context.h"
#include "platform/images/formats.h"
#include "platform/images/png_rows.h"
#include "recorded.h"
#include "support/pdf_readers.h"

namespace vexa {
namespace {

// Puts pictures into a PDF in the several ways the device takes them, renders the page and
// compares pixels; where storage matters, the bytes of the file are searched too. A picture comes
// as encoded data, as a bitmap or as a DIB and gets a number; DrawXObject paints a number, while
// Place adds and paints in one call. FNextPicture and NextAddBitmapIsMask act on the picture that
// follows, so the order of calls counts. Finish ends the page and the document and thus comes
// after the last drawing. Colours go in as 0xBBGGRR and come back as 0xRRGGBB.
constexpr Colour kRedPixel = 0x0000FF, kBluePixel = 0xFF0000, kWhitePixel = 0xFFFFFF;

// Two digits make a byte; an odd digit at the end is dropped.
std::string Hex(std::string_view text) {
  std::string bytes;
  for (size_t i = 0; i + 1 < text.size(); i += 2)
    bytes += static_cast<char>(std::stoi(std::string(text.substr(i, 2)), nullptr, 16));
  return bytes;
}

std::string_view Chars(std::span<const uint8_t> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Left half and right half.
TBitmap Halves(Colour left, Colour right, PixelFormat format = PixelFormat::Bit24, int32_t size = 16) {
  TBitmap bitmap(size, size);
  for (int32_t y = 0; y < size; ++y)
    for (int32_t x = 0; x < size; ++x) bitmap.SetPixel(x, y, x < size / 2 ? left : right);
  // The change of format comes last and converts pixels that are already painted.
  bitmap.SetFormat(format);
  return bitmap;
}

// Lays a bitmap out as the two blocks of a DIB: info is the header with the palette behind it,
// bits are the rows. A positive height means that the lowest row is stored first, a negative one
// that the highest is, and the loop over the rows has to follow the same choice. Palette entries
// are blue, green, red and a zero.
struct Dib {
  explicit Dib(const TBitmap& bitmap, bool topDown = false) {
    BitmapInfoHeader header;
    header.biWidth = bitmap.Width();
    header.biHeight = topDown ? -bitmap.Height() : bitmap.Height();
    header.biBitCount = static_cast<uint16_t>(bitmap.Format());
    info.resize(sizeof header);
    std::memcpy(info.data(), &header, sizeof header);
    for (Colour colour : bitmap.Palette())
      info.insert(info.end(), {BlueOf(colour), GreenOf(colour), RedOf(colour), 0});
    for (int32_t y = 0; y < bitmap.Height(); ++y) {
      const uint8_t* row = bitmap.Row(topDown ? y : bitmap.Height() - 1 - y);
      bits.insert(bits.end(), row, row + bitmap.Stride());
    }
  }
  TQXDibSource Source() const { return {info, bits}; }
  std::vector<uint8_t> info, bits;
};

// Opens a document and a page of 400 by 400 before each test, at 72 units an inch, so that a unit
// is a point. Errors are gathered by their codes, in the order in which they come.
class Images : public ::testing::Test {
 protected:
  void SetUp() override {
    pdf.FONInfo = [this](TQXPDFFile&, int32_t, int32_t code, std::string_view) { errors.push_back(code); };
    pdf.BeginDoc(400, 400, 72);
    pdf.StartPage(400, 400);
  }
  std::string Finish() {
    pdf.EndPage();
    pdf.EndDoc();
    TMemoryStream stream;
    pdf.WriteToStream(stream);
    return std::string(stream.Bytes());
  }
  // Shows the whole DIB on 20 by 20 points, as no part is named, and returns the number of the
  // picture, by which tests see whether two are the same. In a blend rop carries the alpha: 128 <<
  // 16 is a constant alpha of about one half.
  int32_t Place(const Dib& dib, float x, float y, uint32_t rop = 0, TPSStretchModes modes = {}) {
    return pdf.PSStretchDIBits(true, x, y, 20, 20, 0, 0, 0, 0, false, dib.Source(), rop, modes);
  }
  OpenPDFDevice pdf;
  std::vector<int32_t> errors;
};

int CountOf(std::string_view text, std::string_view word) {
  int count = 0;
  for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) ++count;
  return count;
}

// Red, green and blue are compared apart: 0xFF7F7F and 0xFF8080 differ by 1 in two of them and so
// are near at a tolerance of 3.
bool Near(uint32_t shown, uint32_t wanted, int tolerance) {
  for (int shift : {0, 8, 16})
    if (std::abs(int(shown >> shift & 255) - int(wanted >> shift & 255)) > tolerance) return false;
  return true;
}

TEST_F(Images, EveryKindOfDataShowsItsColours) {
  // 8 x 16 of gray 200; 8 x 8 of full magenta and yellow, written inverted as its marker says.
  const std::string grayJpeg = Hex(
      "ffd8ffe000104a4649460001010100c800c80000ffdb0043000302020302020303030304030304050805050404050a070706"
      "080c0a0c0c0b0a0b0b0d0e12100d0e110e0b0b1016101113141515150c0f171816141812141514ffc0000b08001000080101"
      "1100ffc4001500010100000000000000000000000000000008ffc40014100100000000000000000000000000000000ffda00"
      "08010100003f00b007ffd9");
  const std::string inkJpeg = Hex(
      "ffd8ffe000104a4649460001010100c800c80000ffee000e41646f626500640000000000ffdb004300030202030202030303"
      "0304030304050805050404050a070706080c0a0c0c0b0a0b0b0d0e12100d0e110e0b0b1016101113141515150c0f17181614"
      "1812141514ffc000140800080008044311004d11005911004b1100ffc40014000100000000000000000000000000000009ff"
      "c40014100100000000000000000000000000000000ffda000e0443004d0059004b00003f0054c550aa2a6fffd9");
  std::vector<uint8_t> colourJpeg = WriteJpeg(Halves(kRedPixel, kBluePixel), 95);
  // The left half gets alpha 0, so its red must not show; the green laid under the pictures must.
  TBitmap glass = Halves(kRedPixel, kBluePixel);
  glass.SetFormat(PixelFormat::Bit32);
  glass.SetHasAlpha(true);
  for (int32_t y = 0; y < 16; ++y)
    for (int32_t x = 0; x < 8; ++x) glass.Row(y)[4 * x + 3] = 0;
  std::vector<uint8_t> png = WritePng(glass), opaquePng = WritePng(Halves(kRedPixel, kBluePixel)),
                       wovenPng = WritePng(glass, {.interlaced = true});
  // Four pixels across, two of them transparent.
  const std::string gif =
      Hex("474946383961040001008100000909090000ff00000000000021f90401000000002c000000000400010000080700010008"
          "102020003b");
  // The kind tells how the bytes are to be read: in this table 2 and 6 are JPEG, 3 to 5 fax codes,
  // 8 to 10 bare samples, and 11 whole files such as GIF and BMP.
  auto data = [&](std::string_view bytes, int32_t kind, int32_t w, int32_t h) {
    return pdf.AddXBitmapData(nullptr, bytes, kind, w, h);
  };
  auto dib = [&](Colour left, Colour right, PixelFormat format) {
    Dib source(Halves(left, right, format));
    // qxDontPaintImage adds the picture without painting it, so the place of 1 by 1 doesn't matter
    // and the number is drawn later.
    return pdf.PSStretchDIBits(true, 1, 1, 1, 1, 0, 0, 0, 0, false, source.Source(), 0, {qxDontPaintImage});
  };

  const struct {
    const char* name;
    int32_t number;
    uint32_t left, right;
  } cases[] = {
      {"JPEG", pdf.AddBitmapJPEG(Chars(colourJpeg), 16, 16), 0xFF0000, 0x0000FF},
      {"gray JPEG", data(grayJpeg, 2, 8, 16), 0xC8C8C8, 0xC8C8C8},
      {"ink JPEG", data(inkJpeg, 6, 8, 8), 0xED1C24, 0xED1C24},
      {"PNG", pdf.AddBitmapPNGFile(u"", opaquePng), 0xFF0000, 0x0000FF},
      {"PNG with alpha", pdf.AddBitmapPNGFile(u"", png), 0x00FF00, 0x0000FF},
      {"interlaced PNG with alpha", pdf.AddBitmapPNGFile(u"", wovenPng), 0x00FF00, 0x0000FF},
      {"GIF with alpha", data(gif, 11, 4, 1), 0x00FF00, 0x0000FF},
      {"BMP", data(Chars(WriteBmp(Halves(kRedPixel, kBluePixel, PixelFormat::Bit8))), 11, 16, 16), 0xFF0000,
       0x0000FF},
      {"RGB", data(Hex("ff00000000ff"), 8, 2, 1), 0xFF0000, 0x0000FF},
      {"CMYK", data(Hex("0000ff0000000000"), 9, 2, 1), 0xFFF200, 0xFFFFFF},
      {"gray", data(Hex("40c0"), 10, 2, 1), 0x404040, 0xC0C0C0},
      {"group 4", data(Hex("36ff"), 3, 8, 4), 0xFFFFFF, 0x000000},
      {"group 3", data(Hex("b76eddb0"), 4, 8, 4), 0xFFFFFF, 0x000000},
      {"group 3, two dimensions", data(Hex("001db0016002c00580"), 5, 8, 4), 0xFFFFFF, 0x000000},
      {"1 bit", dib(0, kWhitePixel, PixelFormat::Bit1), 0x000000, 0xFFFFFF},
      {"4 bits", dib(kRedPixel, kBluePixel, PixelFormat::Bit4), 0xFF0000, 0x0000FF},
      {"8 bits", dib(kRedPixel, kWhitePixel, PixelFormat::Bit8), 0xFF0000, 0xFFFFFF},
      {"24 bits", dib(kBluePixel, kRedPixel, PixelFormat::Bit24), 0x0000FF, 0xFF0000},
      {"a bitmap with alpha", pdf.AddXBitmap(&glass), 0x00FF00, 0x0000FF},
  };
  pdf.FillRect(0, 0, 400, 400, 0x00FF00);
  // Pictures begin 21 points apart. The 19 of the table end at 18 * 21 + 20 = 398, within the page
  // of 400; one more would fall beyond its edge.
  for (size_t i = 0; i < std::size(cases); ++i)
    pdf.DrawXObject(cases[i].number, static_cast<float>(i) * 21, 0, 20, 20, false);
  std::string file = Finish();
  EXPECT_EQ(test::CheckPdf(file), "");
  EXPECT_TRUE(errors.empty());
  EXPECT_NE(file.find(Chars(colourJpeg)), std::string::npos) << "JPEG bytes stay as they are";
  test::RenderedPage page = test::RenderPdf(file);
  for (size_t i = 0; i < std::size(cases); ++i) {
    int x = static_cast<int>(i) * 21;
    EXPECT_TRUE(Near(page.At(x + 3, 10), cases[i].left, 10))
        << cases[i].name << std::hex << page.At(x + 3, 10);
    EXPECT_TRUE(Near(page.At(x + 17, 10), cases[i].right, 10))
        << cases[i].name << std::hex << page.At(x + 17, 10);
  }
}

// However many their files have a table for.
TEST_F(Images, FewColoursTakeFewBits) {
  // Halves gives two colours, which fit 1 bit although the file has 4; a red corner makes three,
  // which need 2 bits. At 18 columns a row takes 18 or 36 bits and so ends within a byte.
  const struct {
    PixelFormat format;
    Colour corner;
    std::string_view entry;
  } cases[] = {{PixelFormat::Bit4, 0, "/BitsPerComponent 1\n"},
               {PixelFormat::Bit8, kRedPixel, "/BitsPerComponent 2\n"}};
  float x = 0;
  for (const auto& [format, corner, entry] : cases) {
    TBitmap bitmap = Halves(0, kWhitePixel, PixelFormat::Bit24, 18);
    bitmap.SetPixel(0, 0, corner);
    bitmap.SetFormat(format);
    const std::vector<uint8_t> bmp = WriteBmp(bitmap);
    pdf.DrawXObject(pdf.AddXBitmapData(nullptr, Chars(bmp), kPictureFile, 18, 18), x, 0, 20, 20, false);
    x += 30;
  }
  std::string file = Finish();
  EXPECT_EQ(test::CheckPdf(file), "");
  for (const auto& each : cases) EXPECT_NE(file.find(each.entry), std::string::npos) << each.entry;
  test::RenderedPage page = test::RenderPdf(file);
  for (int left : {0, 30}) {
    EXPECT_EQ(page.At(left + 5, 10), 0u) << left;
    EXPECT_EQ(page.At(left + 15, 10), 0xFFFFFFu) << left;
  }
}

TEST_F(Images, WhiteOfTwoColoursMayBeClear) {
  // With both modes on, the white half of a picture of two colours lets the green ground through,
  // while the black half is painted.
  pdf.FDeviceModes.Add(qxWhiteBrushIsTransparent);
  pdf.FDeviceModes.Add(qxAllowTransparentBit);
  pdf.FillRect(0, 0, 400, 400, 0x00FF00);
  const std::vector<uint8_t> bmp = WriteBmp(Halves(0, kWhitePixel, PixelFormat::Bit1));
  pdf.DrawXObject(pdf.AddXBitmapData(nullptr, Chars(bmp), kPictureFile, 16, 16), 0, 0, 20, 20, false);
  test::RenderedPage page = test::RenderPdf(Finish());
  EXPECT_EQ(page.At(5, 10), 0u);
  EXPECT_EQ(page.At(15, 10), 0x00FF00u);
}

TEST_F(Images, OpaqueOnesHaveNoMask) {
  TBitmap bitmap = Halves(kRedPixel, kBluePixel, PixelFormat::Bit32);
  for (int32_t y = 0; y < bitmap.Height(); ++y)
    for (int32_t x = 0; x < bitmap.Width(); ++x) bitmap.Row(y)[4 * x + 3] = 255;
  bitmap.SetHasAlpha(true);
  // The alpha is 255 throughout, though the bitmap is marked as having one, so the picture takes
  // number 1 and gets no mask.
  EXPECT_EQ(pdf.AddBitmapPNGFile(u"", WritePng(bitmap)), 1);
  EXPECT_EQ(Finish().find("/SMask"), std::string::npos);
}

TEST_F(Images, TheSameOneIsStoredOnce) {
  std::vector<uint8_t> jpeg = WriteJpeg(Halves(kRedPixel, kBluePixel), 90);
  for (int i = 0; i < 1000; ++i) {
    pdf.DrawXObject(pdf.AddBitmapJPEG(Chars(jpeg), 16, 16), 10, 10, 20, 20, false);
    pdf.EndPage();
    pdf.StartPage(400, 400);
  }
  EXPECT_EQ(CountOf(Finish(), "/Subtype/Image"), 1);
}

TEST_F(Images, MayBeStoredAsJpeg) {
  pdf.FJPEGCompress = true;
  // AddXBitmap uses the 100 as it is set, while a DIB that is painted gets no more than 90. The
  // file therefore holds both, and what WriteJpeg makes at each quality can be looked for byte by
  // byte.
  pdf.FJPEGCompressQuality = 100;
  TBitmap bitmap = Halves(kRedPixel, kBluePixel);
  pdf.AddXBitmap(&bitmap);
  Place(Dib(bitmap), 0, 0);
  std::string file = Finish();
  EXPECT_NE(file.find(Chars(WriteJpeg(bitmap, 100))), std::string::npos);
  EXPECT_NE(file.find(Chars(WriteJpeg(bitmap, 90))), std::string::npos) << "the most that drawings get";
}

TEST_F(Images, WhatLooksDifferentIsStoredApart) {
  constexpr uint32_t kHalf = 128 << 16;
  Dib plain(Halves(kRedPixel, kBluePixel)), black(Halves(0, kWhitePixel, PixelFormat::Bit1)),
      coloured = black;
  // The last 8 bytes of info are the two palette entries of a bitmap with 1 bit. The header and
  // the bits stay those of black, so the palette alone has to keep the two pictures apart.
  std::copy_n("\0\0\377\0\377\0\0\0", 8, coloured.info.end() - 8);
  const int32_t numbers[] = {
      Place(plain, 0, 0),
      Place(plain, 30, 0, kHalf, {qxIsAlpha}),
      Place(plain, 60, 0),
      Place(black, 90, 0),
      Place(coloured, 120, 0),
      Place(plain, 150, 0, kHalf, {qxIsAlpha}),
      Place(plain, 180, 0, 255 << 16, {qxIsAlpha}),
  };
  // The half-seen picture moves the count on by two and answers 3. Asked for again with the same
  // alpha it gets the same number, and an alpha of 255 counts as none, so the last call answers 1
  // like the plain ones.
  EXPECT_EQ(std::vector<int32_t>(std::begin(numbers), std::end(numbers)),
            (std::vector<int32_t>{1, 3, 1, 4, 5, 3, 1}));
  test::RenderedPage page = test::RenderPdf(Finish());
  EXPECT_EQ(page.At(5, 10), 0xFF0000u);
  EXPECT_TRUE(Near(page.At(35, 10), 0xFF7F7F, 3)) << std::hex << page.At(35, 10);
  EXPECT_EQ(page.At(125, 10), 0xFF0000u);
  EXPECT_EQ(page.At(135, 10), 0x0000FFu);
}

TEST_F(Images, PixelsMayHaveAnAlphaOfTheirOwn) {
  // The 1 in the upper byte says that the pixels have alpha; the 255 below it is the constant
  // alpha, which changes nothing.
  constexpr uint32_t kPixelAlpha = 1 << 24 | 255 << 16;
  TBitmap bitmap = Halves(kRedPixel, kBluePixel, PixelFormat::Bit32);
  for (int32_t y = 0; y < 16; ++y)
    for (int32_t x = 0; x < 16; ++x) {
      // Blue, green and red are darkened by the alpha.
      constexpr uint8_t kHalfRed[] = {0, 0, 128, 128};
      std::copy_n(kHalfRed, 4, bitmap.Row(y) + 4 * x);
    }
  EXPECT_GT(Place(Dib(bitmap), 10, 10, kPixelAlpha, {qxIsAlpha}), 0);
  test::RenderedPage page = test::RenderPdf(Finish());
  // 128 stands for full red at an alpha of 128, so on white the result is 0xFF7F7F, as with a
  // constant alpha. Taken as a plain colour, the red would come out darker.
  EXPECT_TRUE(Near(page.At(20, 20), 0xFF7F7F, 3)) << std::hex << page.At(20, 20);
}

TEST_F(Images, FirstArchiveStandardGetsMixedColoursInPlaceOfMasks) {
  constexpr uint32_t kHalf = 128 << 16;
  pdf.FPDFAMode = vexaaLevelB;
  TBitmap glass = Halves(kRedPixel, kRedPixel, PixelFormat::Bit32);
  glass.SetHasAlpha(true);
  for (int32_t y = 0; y < 16; ++y)
    for (int32_t x = 0; x < 16; ++x) glass.Row(y)[4 * x + 3] = 128;
  // With no mask in the file, the alpha has to be worked into the colours over white: half red
  // becomes 0xFF7F7F. A bitmap, a PNG and a DIB with a constant alpha must agree.
  pdf.DrawXObject(pdf.AddXBitmap(&glass), 0, 0, 20, 20, false);
  pdf.DrawXObject(pdf.AddBitmapPNGFile(u"", WritePng(glass)), 30, 0, 20, 20, false);
  Place(Dib(Halves(kRedPixel, kRedPixel)), 60, 0, kHalf, {qxIsAlpha});
  std::string file = Finish();
  EXPECT_EQ(file.find("/SMask"), std::string::npos);
  test::RenderedPage page = test::RenderPdf(file);
  for (int x : {10, 40, 70})
    EXPECT_TRUE(Near(page.At(x, 10), 0xFF7F7F, 3)) << x << std::hex << " " << page.At(x, 10);
}

// Else a stamp would hide the words beneath it.
TEST_F(Images, ClearPartsStayClearInTheFirstArchiveStandard) {
  pdf.FPDFAMode = vexaaLevelB;
  TBitmap ground = Halves(kBluePixel, kBluePixel, PixelFormat::Bit24);
  TBitmap stamp = Halves(kRedPixel, kRedPixel, PixelFormat::Bit32);
  stamp.SetHasAlpha(true);
  // Alpha is 0 or 255 here with nothing between, so a pixel is either left out or painted whole. A
  // mix with white, as in the test above, would cover the blue.
  for (int32_t y = 0; y < 16; ++y)
    for (int32_t x = 0; x < 16; ++x) stamp.Row(y)[4 * x + 3] = x < 8 ? 0 : 255;
  pdf.DrawXObject(pdf.AddXBitmap(&ground), 0, 0, 60, 20, false);
  pdf.DrawXObject(pdf.AddXBitmap(&stamp), 0, 0, 20, 20, false);
  pdf.DrawXObject(pdf.AddBitmapPNGFile(u"", WritePng(stamp)), 30, 0, 20, 20, false);
  const test::RenderedPage page = test::RenderPdf(Finish());
  for (int x : {0, 30}) {
    EXPECT_EQ(page.At(x + 5, 10), 0x0000FFu) << x;
    EXPECT_EQ(page.At(x + 15, 10), 0xFF0000u) << x;
  }
}

TEST_F(Images, OnePartCanBeShown) {
  TBitmap bitmap = Halves(kRedPixel, kBluePixel, PixelFormat::Bit24, 4);
  // The black top row tells from which end rows are counted: stored row 3 is the top of a
  // bottom-up DIB, and row 0 that of a top-down one.
  for (int32_t x = 0; x < 4; ++x) bitmap.SetPixel(x, 0, 0);
  // A part that goes past the bitmap is cut to it, and what remains fills the place: from column 2
  // a width of 9 leaves the two blue columns, and from -2 a width of 4 leaves the two red ones. A
  // part from column 4 holds nothing, so the paper stays white.
  const struct {
    int32_t x, y, w, h;  // rows as they are stored
    bool topDown;
    uint32_t left, right;
  } cases[] = {
      {0, 0, 2, 3, false, 0xFF0000, 0xFF0000}, {2, 0, 9, 3, false, 0x0000FF, 0x0000FF},
      {0, 3, 4, 1, false, 0x000000, 0x000000}, {0, 0, 4, 1, true, 0x000000, 0x000000},
      {-2, 1, 4, 2, true, 0xFF0000, 0xFF0000}, {4, 0, 2, 2, false, 0xFFFFFF, 0xFFFFFF},
  };
  float x = 0;
  for (const auto& c : cases) {
    pdf.PSStretchDIBits(true, x, 0, 20, 20, c.x, c.y, c.w, c.h, true, Dib(bitmap, c.topDown).Source(), 0, {});
    x += 30;
  }
  test::RenderedPage page = test::RenderPdf(Finish());
  int at = 0;
  for (const auto& c : cases) {
    EXPECT_EQ(page.At(at + 4, 10), c.left) << at;
    EXPECT_EQ(page.At(at + 16, 10), c.right) << at;
    at += 30;
  }
}

TEST_F(Images, StandUprightInUpwardUnits) {
  TBitmap bitmap = Halves(kRedPixel, kRedPixel, PixelFormat::Bit24, 4);
  for (int32_t x = 0; x < 4; ++x) bitmap.SetPixel(x, 0, kBluePixel);
  Dib dib(bitmap);
  Metafile metafile(test::Recorded([&](MetafileRecorder& out) {
    out.Add(EMR_SETMAPMODE, {2});  // tenths of a millimetre
    out.Open(EMR_STRETCHDIBITS);
    // The offsets count from the start of the record: 8 bytes of type and size and 18 fields of 4
    // make 80. The header of 40 follows, so the bits begin at 120 and take 4 rows of 12, or 48
    // bytes; another size of bitmap needs other numbers. The -100 and -200 lead downward, as y
    // counts upward in this mode.
    for (int32_t field : {0, 0, 0, 0, 100, -100, 0, 0, 4, 4, 80, 40, 120, 48, 0, 0xCC0020, 200, -200})
      out.Put(field);
    out.PutBytes(dib.info.data(), dib.info.size());
    out.PutBytes(dib.bits.data(), dib.bits.size());
    out.Close();
  }));
  pdf.PlayMetafile(metafile, 0, 0, 0, 0);
  test::RenderedPage page = test::RenderPdf(Finish());
  constexpr int kInside = 32, kBelow = 80;  // its square begins 10 mm from the corner and has 20 mm
  // The square begins 10 mm down, at about 28 points, and ends near 85. Its blue top row is a
  // quarter of it and reaches to about 42, so 32 is blue and 80 is red.
  EXPECT_EQ(page.At(kInside, kInside), 0x0000FFu);
  EXPECT_EQ(page.At(kInside, kBelow), 0xFF0000u);
  EXPECT_EQ(page.Ink(0, 0, 400, 25), 0);
}

TEST_F(Images, NamesFindThemAgain) {
  std::vector<uint8_t> red = WriteJpeg(Halves(kRedPixel, kRedPixel), 90),
                       blue = WriteJpeg(Halves(kBluePixel, kBluePixel), 90);
  auto add = [&](std::u16string_view name, const std::vector<uint8_t>& jpeg) {
    pdf.FNextPicture = {.key = std::u16string(name), .renewsKey = true};
    return pdf.AddBitmapJPEG(Chars(jpeg), 16, 16);
  };
  auto draw = [&](std::u16string_view name, float x) {
    pdf.FNextPicture = {.key = std::u16string(name), .renewsKey = true};
    // Number 0 leaves the choice to the name. An unknown name paints nothing, as the white at 100
    // shows.
    pdf.DrawXObject(0, x, 0, 20, 20, false);
  };
  add(u"Logo", red);
  draw(u"Logo", 0);
  EXPECT_TRUE(pdf.FNextPicture.key.empty()) << "the next picture has no name";
  int32_t number = pdf.AddBitmapJPEG(Chars(blue), 16, 16);
  pdf.DrawXObject(number, 30, 0, 20, 20, false);
  add(u"same", blue);
  draw(u"same", 60);
  draw(u"unknown", 90);
  pdf.FNextPicture.key = u"clone";
  int32_t first = pdf.AddBitmapJPEG(Chars(red), 16, 16);
  pdf.FNextPicture.key = u"clone";
  // Here the name counts and not the bytes: blue data under a name in use gets the number of the
  // red picture.
  EXPECT_EQ(pdf.AddBitmapJPEG(Chars(blue), 16, 16), first);

  std::string file = Finish();
  EXPECT_EQ(test::CheckPdf(file), "");
  test::RenderedPage page = test::RenderPdf(file);
  EXPECT_TRUE(Near(page.At(10, 10), 0xFF0000, 5));
  EXPECT_TRUE(Near(page.At(40, 10), 0x0000FF, 5));
  EXPECT_TRUE(Near(page.At(70, 10), 0x0000FF, 5));
  EXPECT_EQ(page.At(100, 10), 0xFFFFFFu);
}

// Whatever its colours are, a mask is of one component: readers refuse any other with its picture.
TEST_F(Images, AnyPictureCanBeAMask) {
  std::vector<uint8_t> jpeg = WriteJpeg(Halves(0x000000, kWhitePixel), 95);
  const TBitmap halves = Halves(0x000000, kWhitePixel);
  std::vector<uint8_t> raster(size_t(16) * 16 * 3);
  // i / 3 is the pixel and % 16 its column: byte 24 belongs to pixel 8, the first of the white
  // half.
  for (size_t i = 0; i < raster.size(); ++i) raster[i] = i / 3 % 16 < 8 ? 0 : 255;
  const std::function<void()> masks[] = {
      [&] { Place(Dib(halves), -100, -100); },
      [&] { Place(Dib(Halves(0x000000, kWhitePixel, PixelFormat::Bit8)), -100, -100); },
      [&] { pdf.AddBitmapJPEG(Chars(jpeg), 16, 16); },
      [&] { pdf.AddXMemBitmap(raster, 48, 16, 16, kNoColour, 24); },
  };
  float x = 0;
  for (const auto& addMask : masks) {
    // This makes the next picture added the mask of the one after it, so it is called anew in each
    // round. Black hides and white shows, hence the left half of the red stays paper. Masks added
    // by Place are painted too, but at -100, off the page.
    pdf.NextAddBitmapIsMask(-1);
    addMask();
    Place(Dib(Halves(kRedPixel, kRedPixel)), x, 0);
    x += 30;
  }
  std::string file = Finish();
  EXPECT_EQ(test::CheckPdf(file), "");
  test::RenderedPage page = test::RenderPdf(file);
  for (int left = 0; left < x; left += 30) {
    EXPECT_EQ(page.At(left + 5, 10), 0xFFFFFFu) << left;
    EXPECT_TRUE(Near(page.At(left + 15, 10), 0xFF0000, 3)) << left;
  }
}

TEST_F(Images, OfTheFirstArchivesHaveNoMask) {
  pdf.FPDFAMode = vexaaLevelB;
  pdf.NextAddBitmapIsMask(-1);
  Place(Dib(Halves(0x000000, kWhitePixel)), -100, -100);
  // The mask by itself raises no error; that comes with the picture which would use it, and this
  // one is stored without a mask.
  EXPECT_EQ(errors, std::vector<int32_t>());
  Place(Dib(Halves(kRedPixel, kRedPixel)), 0, 0);
  EXPECT_EQ(errors, std::vector<int32_t>{qxeText});
  EXPECT_EQ(Finish().find("/SMask"), std::string::npos);
}

// As icons are: what is to go from the page, and then the colours on black.
TEST_F(Images, InTwoPartsHaveHoles) {
  for (uint32_t operation : {kRasterPaint, kRasterInvert}) {
    RecordingContext recording(10000, 10000);
    recording.SelectBrush({.colour = 0x00FF00});
    recording.Rectangle({0, 0, 300, 300});
    const TQXRect place{100, 100, 200, 200};
    // The AND with the mask turns the left half black and keeps the ground on the right. The
    // second transfer puts red on the left, and its black changes nothing on the right. On black,
    // paint and invert both give red, so one set of expectations serves the two.
    const TBitmap mask = Halves(0x000000, kWhitePixel), colours = Halves(kRedPixel, 0x000000);
    recording.TransferBitmap(place, mask, mask.Bounds(), kRasterAnd);
    recording.TransferBitmap(place, colours, colours.Bounds(), operation);
    pdf.PlayMetafile(recording.Finish(), CommandTrust::None, 0, operation == kRasterPaint ? 0 : 200, 0, 0);
  }
  test::RenderedPage page = test::RenderPdf(Finish());
  for (int top : {0, 200}) {
    EXPECT_EQ(page.At(90, top + 110), 0xFF0000u) << top;
    EXPECT_EQ(page.At(135, top + 110), 0x00FF00u) << top;
  }
}

// Soft edges show what lies below, not the white of the paper.
TEST_F(Images, HalfSeenPixelsMixWithTheirGround) {
  RecordingContext recording(10000, 10000);
  recording.SelectBrush({.colour = 0xFF0000});
  recording.Rectangle({0, 0, 300, 300});
  TBitmap soft(16, 16, PixelFormat::Bit32);
  for (int32_t y = 0; y < 16; ++y)
    for (int32_t x = 0; x < 16; ++x) {
      const uint8_t red[] = {0, 0, 255, uint8_t(x < 8 ? 128 : 255)};
      std::copy_n(red, 4, soft.Row(y) + 4 * x);
    }
  soft.SetHasAlpha(true);
  recording.AlphaBlend({100, 100, 200, 200}, soft, soft.Bounds(), 255);
  pdf.PlayMetafile(recording.Finish(), CommandTrust::None, 0, 0, 0, 0);
  test::RenderedPage page = test::RenderPdf(Finish());
  // 128 parts of red and the remaining 127 of blue make 0x80007F; mixed with white paper it would
  // be 0xFF7F7F.
  EXPECT_TRUE(Near(page.At(90, 110), 0x80007F, 3)) << std::hex << page.At(90, 110);
  EXPECT_TRUE(Near(page.At(140, 110), 0xFF0000, 3)) << std::hex << page.At(140, 110);
}

// A PNG goes into the file as it was compressed, if a PDF can hold it so.
TEST_F(Images, PngFilesKeepTheirRows) {
  for (PixelFormat format : {PixelFormat::Bit8, PixelFormat::Bit24}) {
    const std::vector<uint8_t> png = WritePng(Halves(kRedPixel, kBluePixel, format, 200));
    const auto rows = ReadPngRows(png);
    ASSERT_TRUE(rows) << int(format);
    int32_t number = pdf.AddBitmapPNGFile({}, png);
    // The bits of the format times 4 give the place, 8 to 32 and 24 to 96, which are the two
    // values of left below.
    pdf.DrawXObject(number, static_cast<float>(format) * 4, 0, 20, 20, false);
    std::vector<uint8_t> damaged = png;
    // One byte near the end is changed. ReadPngRows still takes the file, and the upper part of
    // the picture, probed at 45 where it begins at 40, still has to show its colours.
    damaged[damaged.size() - 30] ^= 0x55;
    EXPECT_TRUE(ReadPngRows(damaged)) << int(format);
    number = pdf.AddBitmapPNGFile({}, damaged);
    pdf.DrawXObject(number, static_cast<float>(format) * 4, 40, 20, 20, false);
  }
  std::string file = Finish();
  EXPECT_EQ(test::CheckPdf(file), "");
  test::RenderedPage page = test::RenderPdf(file);
  for (int left : {32, 96}) {
    for (int top : {10, 45}) {
      EXPECT_TRUE(Near(page.At(left + 5, top), 0xFF0000, 3)) << left << " " << top;
      EXPECT_TRUE(Near(page.At(left + 15, top), 0x0000FF, 3)) << left << " " << top;
    }
  }
}

TEST_F(Images, WhatIsNoPictureIsReported) {
  std::vector<uint8_t> pixels(12, 100);
  Dib damaged(Halves(kRedPixel, kBluePixel));
  damaged.bits.resize(10);
  EXPECT_EQ(pdf.AddXBitmapData(nullptr, "some bytes", 1, 2, 2), -1);
  EXPECT_EQ(pdf.AddXBitmapData(nullptr, "no JPEG", 2, 2, 2), -1);
  EXPECT_EQ(pdf.AddXBitmapData(nullptr, {}, 8, 2, 2), -1);
  EXPECT_EQ(pdf.AddXBitmap(nullptr), -1);
  // Three rows of 6 bytes need 18, and there are 12.
  EXPECT_EQ(pdf.AddXMemBitmap(pixels, 6, 2, 3, kNoColour, 24), -1);
  EXPECT_EQ(Place(damaged, 0, 0, 128 << 16, {qxIsAlpha}), 0);
  // The six calls above have reported once each. The next one, with a width of 0, comes after this
  // check and is judged by its answer alone.
  EXPECT_EQ(errors, std::vector<int32_t>(6, qxeInvalidBitmap));
  EXPECT_EQ(pdf.AddXBitmapData(nullptr, "x", 8, 0, 2), -1);

  Place(Dib(Halves(kRedPixel, kBluePixel)), 0, 0);  // without the mask of the damaged one
  int32_t w = 0, h = 0;
  // 0 is not the number of a picture, and 3 lies past the last one.
  EXPECT_TRUE(pdf.GetImageWH(2, w, h));
  EXPECT_EQ(w, 16);
  EXPECT_FALSE(pdf.GetImageWH(0, w, h));
  EXPECT_FALSE(pdf.GetImageWH(3, w, h));
  EXPECT_EQ(test::RenderPdf(Finish()).At(5, 10), 0xFF0000u);
}

}  // namespace
}  // namespace vexa
