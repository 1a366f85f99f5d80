// Records that other programs write and the recorder does not, and damaged files.
#include <gtest/gtest.h>

#include <algorithm>

#include "platform/graphics/recording_context.h"
#include "platform/images/formats.h"
#include "platform/metafile/recorder.h"
#include "platform/playback/metafile.h"

namespace vexa {
namespace {

// 10 * 2540 / 96 is 264.58 hundredths of a millimetre, rounded up.
constexpr int32_t kMM100 = 265;  // 10 pixels at 96 dots an inch
// Red stands in the lowest byte, as in the colour fields of a metafile, whereas the pixels of a
// bitmap below start with blue.
constexpr Colour kRed = 0x0000FF, kWhite = 0xFFFFFF;

// A bitmap of 2 x 2 pixels, the upper left one red and the others white, and a mask that is set on the left.
void PutDib(MetafileRecorder& out, uint32_t referenceAt, bool mask) {
  uint32_t at = out.Offset();
  BitmapInfoHeader header;
  header.biWidth = header.biHeight = 2;
  header.biBitCount = mask ? 1 : 24;
  out.Put(header);
  if (mask) {
    // The two colours take 8 bytes, which makes the info 40 + 8 = 48 bytes long.
    out.Put(std::array<uint32_t, 2>{0, 0xFFFFFF});
    out.Put(std::array<uint8_t, 8>{0x80, 0, 0, 0, 0x80});
  } else {
    // A positive height means that the lowest row comes first. Two pixels take 6 bytes and are
    // padded to 8, so the red pixel 0, 0, 255 starts at byte 8, in the upper row.
    out.Put(std::array<uint8_t, 16>{255, 255, 255, 255, 255, 255, 0, 0, 0, 0, 255, 255, 255, 255});
  }
  uint32_t infoSize = mask ? 48 : 40;
  for (uint32_t value : {at, infoSize, at + infoSize, mask ? 8u : 16u}) {
    out.Patch(referenceAt, value);
    referenceAt += 4;
  }
}

struct RecordCase {
  const char* name;
  std::function<void(MetafileRecorder&)> write;
  // Pixels in neither list go unchecked, except (9, 9), which has to stay black in every case.
  std::vector<TQXPoint> red, white;  // of a black ground
};

class Plays : public testing::TestWithParam<RecordCase> {};

TEST_P(Plays, TheseRecords) {
  MetafileRecorder out;
  out.Start(kMM100, kMM100);
  // Object 1 is a solid red brush. It is created but not selected: cases that draw with the
  // current brush select it themselves, and FillRegion names it by number.
  out.Add(EMR_CREATEBRUSHINDIRECT, {1, 0, static_cast<int32_t>(kRed), 0});
  GetParam().write(out);
  TBitmap bitmap(10, 10);
  // Ten pixels of three bytes.
  for (int32_t y = 0; y < 10; ++y) std::fill_n(bitmap.Row(y), 30, uint8_t{0});
  // The target has the size of the picture, so a pixel of the file is a pixel of the bitmap and
  // the lists can use the coordinates of the records.
  EXPECT_TRUE(PlayIntoBitmap(out.Finish(), bitmap, {0, 0, 10, 10}));
  for (TQXPoint p : GetParam().red) EXPECT_EQ(kRed, bitmap.Pixel(p.x, p.y)) << p.x << ", " << p.y;
  for (TQXPoint p : GetParam().white) EXPECT_EQ(kWhite, bitmap.Pixel(p.x, p.y)) << p.x << ", " << p.y;
  EXPECT_EQ(0u, bitmap.Pixel(9, 9));
}

void PutRegion(MetafileRecorder& out, TQXRect rect) {
  // Header size, type 1 for rectangles, one rectangle, 16 bytes of rectangles. With the bounds and
  // the rectangle itself this makes the 48 bytes that FillRegion states as its length.
  for (uint32_t value : {32u, 1u, 1u, 16u}) out.Put(value);
  out.Put(rect);
  out.Put(rect);
}

// A window that counts upward, with the origin in the middle of the left edge.
void CountUpward(MetafileRecorder& out) {
  // Mode 8 lets both axes scale freely and has to come first, because extents are ignored in the
  // fixed modes. Afterwards row = 5 - y: a y of 4 lands on row 1 and a y of -5 on row 10.
  out.Add(EMR_SETMAPMODE, {8});
  out.Add(EMR_SETWINDOWEXTEX, {10, -10});
  out.Add(EMR_SETVIEWPORTEXTEX, {10, 10});
  out.Add(EMR_SETVIEWPORTORGEX, {0, 5});
}

const RecordCase kCases[] = {
    {"FillRegion",
     [](MetafileRecorder& out) {
       out.Open(EMR_FILLRGN);
       out.PutZeros(16);
       out.Put(uint32_t{48});
       out.Put(uint32_t{1});
       // Right and lower edges are exclusive, so 1 to 3 covers pixels 1 and 2.
       PutRegion(out, {1, 1, 3, 3});
       out.Close();
     },
     {{1, 1}, {2, 2}},
     {}},
    {"FloodFillUpToALine",
     [](MetafileRecorder& out) {
       out.Add(EMR_SELECTOBJECT, {1});
       out.Add(EMR_SELECTOBJECT, {static_cast<int32_t>(0x80000006)});  // the white pen
       out.Add(EMR_MOVETOEX, {5, 0});
       out.Add(EMR_LINETO, {5, 9});
       // Mode 1 spreads from (2, 2) as long as it finds the given colour, here black. The white
       // line ends it, and a leak would show at (9, 9).
       out.Add(EMR_EXTFLOODFILL, {2, 2, 0, 1});
     },
     {{0, 0}, {4, 9}},
     {{5, 4}}},
    {"MaskedTransfer",
     [](MetafileRecorder& out) {
       out.Open(EMR_MASKBLT);
       out.PutZeros(16);
       // The last value holds two operations: CC0020 copies the source where the mask is set, AA
       // in the top byte keeps the ground where it is clear. The right column of the picture is
       // thus not drawn.
       for (uint32_t value : {2u, 2u, 2u, 2u, 0xAACC0020u}) out.Put(value);
       out.PutZeros(84);
       PutDib(out, 84, false);
       PutDib(out, 112, true);
       out.Close();
     },
     {{2, 2}},
     {{2, 3}}},
    {"Parallelogram",
     [](MetafileRecorder& out) {
       out.Open(EMR_PLGBLT);
       out.PutZeros(16);
       // The points take the upper left, upper right and lower left corner of the source, here to
       // (8, 0), (8, 8) and (0, 0). The red pixel becomes the upper right quarter, x 4 to 7 and y
       // 0 to 3, which holds (6, 1).
       for (int32_t value : {8, 0, 8, 8, 0, 0, 0, 0, 2, 2}) out.Put(value);  // turned by a quarter
       out.PutZeros(76);
       PutDib(out, 96, false);
       out.Close();
     },
     {{6, 1}},
     {{1, 1}, {6, 6}}},
    {"RowsToDevice",
     [](MetafileRecorder& out) {
       out.Open(EMR_SETDIBITSTODEVICE);
       out.PutZeros(16);
       for (int32_t value : {4, 5, 0, 0, 2, 2}) out.Put(value);
       out.PutZeros(20);
       out.Put(uint32_t{0});
       out.Put(uint32_t{2});
       PutDib(out, 48, false);
       out.Close();
     },
     {{4, 5}},
     {{5, 5}, {4, 6}}},
    {"PartOfABitmapCountsFromItsLowestRow",
     [](MetafileRecorder& out) {
       out.Open(EMR_STRETCHDIBITS);
       out.PutZeros(16);
       // The source is one pixel at x 0, y 1. Counted from the lowest row that is the red one;
       // counted from the top it would be white. It is stretched to 3 x 3.
       for (int32_t value : {1, 1, 0, 1, 1, 1}) out.Put(value);
       out.PutZeros(20);
       for (uint32_t value : {kRasterCopy, 3u, 3u}) out.Put(value);
       PutDib(out, 48, false);
       out.Close();
     },
     {{1, 1}, {3, 3}},
     {}},
    {"ShortText",
     [](MetafileRecorder& out) {
       out.Open(EMR_EXTCREATEFONTINDIRECTW);
       out.Put(uint32_t{2});
       LogFont font;
       font.lfHeight = -12;
       font.SetFaceName(u"Arial");
       out.Put(font);
       out.Close();
       out.Add(EMR_SELECTOBJECT, {2});
       out.Add(EMR_SETTEXTCOLOR, {static_cast<int32_t>(kRed)});
       out.Add(EMR_SETBKMODE, {1});
       out.Add(EMR_SETTEXTALIGN, {24});
       // 0x300 joins the flag for a missing rectangle (0x100) and the one for 8-bit characters
       // (0x200), so the letter follows the scales directly. Alignment 24 puts the baseline at y
       // 8, and the stem of the L crosses both pixels tested.
       out.Add(EMR_SMALLTEXTOUT, {0, 8, 1, 0x300, 1, 0, 0, 'L'});  // 8-bit, without a rectangle
     },
     {{1, 3}, {1, 6}},
     {}},
    {"GroundOfATextThatCountsUpward",
     [](MetafileRecorder& out) {
       CountUpward(out);
       out.Add(EMR_SETBKCOLOR, {static_cast<int32_t>(kRed)});
       out.Open(EMR_EXTTEXTOUTW);
       out.PutZeros(28);
       // No characters, but option 2 fills the rectangle 1, 4, 5, 1 with the ground colour. Its
       // upper edge 4 is row 1 and its lower edge 1 is row 4, so rows 1 to 3 turn red. Both
       // offsets point to the end of the record, at 76.
       for (int32_t value : {0, 0, 0, 76, 2, 1, 4, 5, 1, 76}) out.Put(value);
       out.Close();
     },
     {{1, 1}, {4, 3}},
     {}},
    // A quarter that its own units see from the right to the top, and the page to the bottom.
    {"PieThatCountsUpward",
     [](MetafileRecorder& out) {
       CountUpward(out);
       out.Add(EMR_SELECTOBJECT, {1});
       out.Add(EMR_SELECTOBJECT, {static_cast<int32_t>(0x80000008)});  // no pen
       // On the page the arc starts at (9, 5) and ends at (5, 10). Going round the wrong way would
       // fill the other three quarters and leave (6, 7) black.
       out.Add(EMR_PIE, {0, 4, 9, -5, 9, 0, 5, -5});
     },
     {{6, 7}},
     {}},
};

// The names become part of the test names, so they must be unique and consist of letters, digits
// and underscores.
INSTANTIATE_TEST_SUITE_P(Player, Plays, testing::ValuesIn(kCases),
                         [](const auto& info) { return std::string(info.param.name); });

// Mixes brushes, text, a path, clipping, a bitmap and a pattern, so that the damage below hits
// many kinds of records. The page is 50 pixels wide and high, like the bitmap it is played into.
std::vector<uint8_t> SomePage() {
  RecordingContext page(kMM100 * 5, kMM100 * 5);
  page.SelectBrush({.style = BrushStyle::Hatched, .colour = kRed, .hatch = Hatch::Cross});
  page.Rectangle({2, 2, 40, 40});
  page.TextOut(3, 3, u"text");
  page.BeginPath();
  page.Ellipse({5, 5, 30, 30});
  page.SelectClipPath(ClipMode::Difference);
  page.Polygon(std::array<TQXPoint, 3>{{{1, 1}, {40, 3}, {20, 40}}});
  page.DrawBitmap(10, 10, TBitmap(5, 5));
  const TQXRect part{1, 1, 9, 9};
  page.SelectClipRegion({&part, 1}, ClipMode::Xor);
  page.PatternFill({0, 0, 50, 50}, kRasterFlip);
  page.Finish();
  return page.TakeBytes();
}

TEST(Player, DamagedFilesEnd) {
  const std::vector<uint8_t> page = SomePage();
  TBitmap bitmap(50, 50);
  const TQXRect all{0, 0, 50, 50};
  EXPECT_TRUE(PlayIntoBitmap(page, bitmap, all));
  // A cut at any of these lengths loses at least the end of the file, which must be reported.
  for (size_t size = 0; size < page.size(); size += 7)
    EXPECT_FALSE(PlayIntoBitmap(std::span(page).first(size), bitmap, all)) << size;
  // Any value may stand anywhere: a length, a count, an offset, a coordinate.
  for (size_t at = 8; at + 4 <= page.size(); at += 4) {
    // As signed numbers these include -1 and both limits; 0x7FC00000 is not a number when read as
    // a float.
    for (uint32_t value : {0u, 0xFFFFFFFFu, 0x7FFFFFFFu, 0x80000000u, 0x7FC00000u, 1000u}) {
      std::vector<uint8_t> damaged = page;
      std::memcpy(damaged.data() + at, &value, 4);
      // The result is not checked, since some changes leave a playable file. The test is that the
      // call returns.
      PlayIntoBitmap(damaged, bitmap, all);
    }
  }
}

// Red grows to the right and green downwards. The lower half of the alpha is half clear.
std::vector<uint8_t> MetafileWithPicture(bool blends, TQXSize size, const TQXRect& part,
                                         uint32_t operation = kRasterCopy) {
  MetafileRecorder out;
  out.Start(kMM100, kMM100);
  out.Open(blends ? EMR_ALPHABLEND : EMR_STRETCHDIBITS);
  out.PutZeros(16);
  if (blends) {
    for (int32_t value : {1, 2, 3, 3, 0x01FF0000, part.left, part.top}) out.Put(value);
    out.PutZeros(48);
    out.Put(TQXSize{part.Width(), part.Height()});
  } else {
    // The source counts from the lowest row: for a part that ends at 500 of 600 rows, y is 100.
    for (int32_t value : {1, 2, part.left, size.cy - part.bottom, part.Width(), part.Height()})
      out.Put(value);
    out.PutZeros(20);
    for (uint32_t value : {operation, 3u, 3u}) out.Put(value);
  }
  // No padding is added, so with 3 bytes a pixel the width must be a multiple of 4.
  const uint32_t at = out.Offset(), pixel = blends ? 4 : 3, bits = uint32_t(size.cx * size.cy) * pixel;
  BitmapInfoHeader header;
  header.biWidth = size.cx;
  header.biHeight = size.cy;
  header.biBitCount = static_cast<uint16_t>(pixel * 8);
  out.Put(header);
  for (int32_t y = size.cy; y-- > 0;) {
    const int alpha = blends && y >= size.cy / 2 ? 128 : 255;
    for (int32_t x = 0; x < size.cx; ++x) {
      // Colours are multiplied by alpha, as the blend record expects. The byte wraps, so red
      // starts again at 0 from column 1024 on.
      const std::array<uint8_t, 4> colour{0, uint8_t(y / 4 * alpha / 255), uint8_t(x / 4 * alpha / 255),
                                          uint8_t(alpha)};
      out.PutBytes(colour.data(), pixel);
    }
  }
  uint32_t referenceAt = blends ? 84 : 48;
  for (uint32_t value : {at, uint32_t{sizeof header}, at + uint32_t{sizeof header}, bits}) {
    out.Patch(referenceAt, value);
    referenceAt += 4;
  }
  out.Close();
  out.Finish();
  return out.TakeBytes();
}

TEST(Player, LargePicturesCanBeTakenOverAsFiles) {
  constexpr TQXSize kSize{800, 600};
  for (const bool blends : {false, true}) {
    for (const TQXRect part : {TQXRect{0, 0, 800, 600}, TQXRect{40, 100, 440, 500}}) {
      RecordingContext page(kMM100, kMM100);
      int taken = 0;
      PlayOn(page, MetafileWithPicture(blends, kSize, part), {0, 0, 10, 10}, CommandTrust::None,
             [&](const TQXRect& target, int64_t, const std::function<std::vector<uint8_t>()>& pack) {
               ++taken;
               EXPECT_EQ((TQXRect{1, 2, 4, 5}), target);
               const TBitmap shown = ReadPngBitmap(pack());
               // A failed ASSERT leaves only this callback, not the test; the calls are counted
               // before it.
               ASSERT_EQ(part.Width(), shown.Width());
               ASSERT_EQ(part.Height(), shown.Height());
               EXPECT_EQ(blends, shown.HasAlpha());
               // Both points lie above the half clear rows. For the second part, (399, 8) gives
               // red (40 + 399) / 4 = 109 and green 108 / 4 = 27.
               for (const TQXPoint at : {TQXPoint{0, 0}, TQXPoint{part.Width() - 1, 8}}) {
                 const Colour colour = shown.Pixel(at.x, at.y);
                 EXPECT_EQ((part.left + at.x) / 4, RedOf(colour));
                 EXPECT_EQ((part.top + at.y) / 4, GreenOf(colour));
               }
               if (blends) {
                 EXPECT_EQ(128, shown.Row(part.Height() - 1)[3]);
               }
             });
      EXPECT_EQ(1, taken);
      constexpr size_t kNoPixels = 2000;
      // The 800 x 600 pixels alone would take 1.44 million bytes, so the page cannot contain a
      // copy of them.
      EXPECT_GT(kNoPixels, page.Finish().size());
    }
  }
}

TEST(Player, OfVeryLargePicturesThatAreCombinedSomePixelsAreDrawn) {
  RecordingContext page(kMM100, kMM100);
  const std::vector<uint8_t> metafile =
      MetafileWithPicture(false, {4200, 4100}, {100, 0, 4100, 4100}, kRasterAnd);
  // Every second pixel of the part in both directions makes 2000 * 2050 * 3 = 12.3 million bytes,
  // against 51.7 million in the source.
  EXPECT_LT(ConvertEmfToWmf(metafile).size(), metafile.size() / 3);
  // The result of an AND depends on the ground, so the picture must not be offered as a file.
  PlayOn(page, metafile, {0, 0, 10, 10}, CommandTrust::None, [](const auto&...) { ADD_FAILURE(); });
  RecordReader reader(page.Finish());
  std::optional<TBitmap> shown;
  while (const auto record = reader.Next()) {
    if (record->Type() != EMR_STRETCHDIBITS) continue;
    const auto found = BitmapInRecord(*record, 48);
    ASSERT_TRUE(found);
    shown = TBitmap::FromDib(found->info, found->bits);
  }
  ASSERT_TRUE(shown);
  EXPECT_EQ(2000, shown->Width());
  EXPECT_EQ(2050, shown->Height());
  // Pixel (40, 60) comes from column 100 + 80 and row 120 of the source, hence red 45 and green
  // 30.
  EXPECT_EQ(Rgb((100 + 2 * 40) / 4, 2 * 60 / 4, 0), shown->Pixel(40, 60));
}

// The mask hides the left part of 2102 pixels.
TEST(Player, OfVeryLargeMaskedPicturesTheSamePixelsStay) {
  // The edge is an even column, so it falls on a pixel that stays when every second one is
  // dropped. A mask row is 525 bytes, padded to 528.
  constexpr int32_t kWidth = 4200, kHeight = 4100, kHidden = 2102, kMaskRow = (kWidth + 31) / 32 * 4;
  MetafileRecorder out;
  out.Start(kMM100, kMM100);
  out.Open(EMR_PLGBLT);
  out.PutZeros(16);
  for (int32_t value : {0, 0, 10, 0, 0, 10, 0, 0, kWidth, kHeight}) out.Put(value);
  out.PutZeros(76);
  const auto putDib = [&](uint32_t referenceAt, uint16_t bitCount, std::span<const uint8_t> row) {
    BitmapInfoHeader header;
    header.biWidth = kWidth;
    header.biHeight = kHeight;
    header.biBitCount = bitCount;
    const uint32_t at = out.Offset();
    out.Put(header);
    if (bitCount == 1) out.Put(std::array<uint32_t, 2>{0, 0xFFFFFF});
    const uint32_t bitsAt = out.Offset();
    for (int32_t y = 0; y < kHeight; ++y) out.PutBytes(row.data(), row.size());
    for (uint32_t value : {at, bitsAt - at, bitsAt, out.Offset() - bitsAt}) {
      out.Patch(referenceAt, value);
      referenceAt += 4;
    }
  };
  putDib(96, 24, std::vector<uint8_t>(3 * kWidth, 100));
  std::vector<uint8_t> mask(kMaskRow);
  // The leftmost pixel is the highest bit: column 2102 is bit 0x02 of byte 262.
  for (int32_t x = kHidden; x < kWidth; ++x) mask[x / 8] |= 0x80 >> x % 8;
  putDib(124, 1, mask);
  out.Close();
  out.Finish();

  RecordingContext page(kMM100, kMM100);
  PlayOn(page, out.TakeBytes(), {0, 0, 10, 10}, CommandTrust::None, [](const auto&...) { ADD_FAILURE(); });
  RecordReader reader(page.Finish());
  std::optional<TBitmap> shown;
  // The mask has to come back as the alpha of a blend record.
  while (const auto record = reader.Next())
    if (const auto found = record->Type() == EMR_ALPHABLEND ? BitmapInRecord(*record, 84) : std::nullopt)
      shown = TBitmap::FromDib(found->info, found->bits);
  ASSERT_TRUE(shown);
  ASSERT_EQ(kWidth / 2, shown->Width());
  const uint8_t* row = shown->Row(shown->Height() - 1);
  // Column 1050 stands for 2100, which is hidden, and column 1051 for 2102, the first one shown.
  EXPECT_EQ(0, row[4 * (kHidden / 2 - 1) + 3]);
  EXPECT_EQ(255, row[4 * (kHidden / 2) + 3]);
}

}  // namespace
}  // namespace vexa
