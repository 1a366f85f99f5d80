/*
 * Builds small WMF files word by word, converts them to EMF and compares the records that come
 * out. Wmf adds the headers and the end record around the records of a test; Read splits the
 * converted file into 32-bit fields, and Last picks the final record of a type. Field i lies at
 * byte 8 + 4 * i, so a byte offset found in a record becomes a field number by (offset - 8) / 4.
 * WMF stores most parameters backwards: a point is y, x and a box is bottom, right, top, left,
 * while the expected EMF fields run forwards.
 */
#include <gtest/gtest.h>

#include "platform/metafile/wmf.h"
#include "platform/playback/metafile.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

using Bytes = std::vector<uint8_t>;
using Words = std::vector<int32_t>;

struct WmfRecord {
  uint16_t function;
  Words parameters;            // 16 bits each
  std::string_view text = {};  // behind them, padded
  Words more = {};             // behind the text
};

// Keeps the low 16 bits, low byte first. Negative numbers wrap: -500 is written as 0C FE.
void PutWord(Bytes& out, int32_t word) {
  out.push_back(static_cast<uint8_t>(word));
  out.push_back(static_cast<uint8_t>(word >> 8));
}

// The box is left, top, right, bottom and units per inch. The default is 1 x 0.5 inch, or 96 x 48
// pixels at 96 dots an inch; an empty list leaves the placeable header out.
Bytes Wmf(const std::vector<WmfRecord>& records, const Words& placeable = {0, 0, 1000, 500, 1000}) {
  Bytes out;
  if (!placeable.empty()) {
    for (const int32_t word : {0xCDD7, 0x9AC6, 0}) PutWord(out, word);
    for (const int32_t word : placeable) PutWord(out, word);
    // Fills the rest of the placeable header with zeros, its checksum included.
    out.resize(kPlaceableSize);
  }
  // Type, header size of 9 words and version. The file length and the other counts stay 0; a test
  // that needs the length writes it afterwards.
  for (const int32_t word : {1, 9, 0x300, 0, 0, 0, 0, 0, 0}) PutWord(out, word);
  for (const WmfRecord& record : records) {
    const size_t text = (record.text.size() + 1) / 2;
    // Sizes count words: two for the size itself, one for the function, then the contents. The
    // high word is written as 0, so a record must stay below 65536 words.
    PutWord(out, static_cast<int32_t>(3 + record.parameters.size() + text + record.more.size()));
    PutWord(out, 0);
    PutWord(out, record.function);
    for (const int32_t word : record.parameters) PutWord(out, word);
    out.insert(out.end(), record.text.begin(), record.text.end());
    if (record.text.size() % 2 != 0) out.push_back(0);
    for (const int32_t word : record.more) PutWord(out, word);
  }
  for (const int32_t word : {3, 0, 0}) PutWord(out, word);
  return out;
}

struct EmfRecord {
  uint32_t type;
  Words fields;  // 32 bits each, from behind the size
};

std::vector<EmfRecord> Read(std::span<const uint8_t> emf) {
  std::vector<EmfRecord> records;
  RecordReader reader(emf);
  while (const auto record = reader.Next()) {
    EmfRecord& read = records.emplace_back(EmfRecord{record->Type(), {}});
    for (size_t at = 8; at < record->Size(); at += 4) read.fields.push_back(record->I32(at));
  }
  // The loop also ends at a damaged record, so this tells a complete file from a broken one.
  EXPECT_FALSE(reader.Damaged());
  return records;
}

// The fields of the last record of that type; none when there is no such record.
Words Last(const std::vector<EmfRecord>& records, uint32_t type) {
  for (auto record = records.rbegin(); record != records.rend(); ++record)
    if (record->type == type) return record->fields;
  return {};
}

Words Last(const Bytes& emf, uint32_t type) {
  return Last(Read(emf), type);
}

// Field 9 is the number of characters. The text is taken to start right behind the fixed part, at
// byte 76 or field 17, with two characters a field and the first in the low half.
std::u16string TextOf(const Words& fields) {
  std::u16string text;
  for (int32_t i = 0; i < fields.at(9); ++i)
    text += static_cast<char16_t>(fields.at(17 + i / 2) >> (i % 2 * 16));
  return text;
}

// Field 16 holds the byte offset of the advances, one for each character.
Words AdvancesOf(const Words& fields) {
  const auto first = fields.begin() + (fields.at(16) - 8) / 4;
  return {first, first + fields.at(9)};
}

// Packs a point as the 16-bit records do. x must not be negative, or its sign would overwrite y.
constexpr int32_t Point16(int32_t x, int32_t y) {
  return x | y << 16;
}

TEST(WmfToEmf, EveryDrawingRecord) {
  // One band from y 2 to 4 with a single span from x 1 to 3. Painting it has to give a fill at 1,
  // 2 that is 2 wide and 2 high.
  const Words region = {0, 6, 0, 0, 0, 1, 2, 1, 2, 3, 4, 2, 2, 4, 1, 3, 2};
  const struct {
    const char* name;
    std::vector<WmfRecord> records;
    uint32_t type;
    // 4 steps over the bounds at the start of a record, which are not compared.
    size_t from;  // the first field to compare
    Words fields;
  } cases[] = {
      {"line", {{META_MOVETO, {2, 1}}, {META_LINETO, {4, 3}}}, EMR_LINETO, 0, {3, 4}},
      {"polyline", {{META_POLYLINE, {2, 1, 2, 3, 4}}}, EMR_POLYLINE16, 4, {2, Point16(1, 2), Point16(3, 4)}},
      {"polygon",
       {{META_POLYGON, {3, 1, 2, 3, 4, 5, 6}}},
       EMR_POLYGON16,
       4,
       {3, Point16(1, 2), Point16(3, 4), Point16(5, 6)}},
      {"polygons",
       {{META_POLYPOLYGON, {2, 2, 2, 1, 2, 3, 4, 5, 6, 7, 8}}},
       EMR_POLYPOLYGON16,
       4,
       {2, 4, 2, 2, Point16(1, 2), Point16(3, 4), Point16(5, 6), Point16(7, 8)}},
      {"rectangle", {{META_RECTANGLE, {4, 3, 2, 1}}}, EMR_RECTANGLE, 0, {1, 2, 3, 4}},
      {"round corners", {{META_ROUNDRECT, {6, 5, 40, 30, 2, 1}}}, EMR_ROUNDRECT, 0, {1, 2, 30, 40, 5, 6}},
      {"ellipse", {{META_ELLIPSE, {4, 3, 2, 1}}}, EMR_ELLIPSE, 0, {1, 2, 3, 4}},
      {"arc", {{META_ARC, {8, 7, 6, 5, 4, 3, 2, 1}}}, EMR_ARC, 0, {1, 2, 3, 4, 5, 6, 7, 8}},
      {"pie", {{META_PIE, {8, 7, 6, 5, 4, 3, 2, 1}}}, EMR_PIE, 0, {1, 2, 3, 4, 5, 6, 7, 8}},
      {"chord", {{META_CHORD, {8, 7, 6, 5, 4, 3, 2, 1}}}, EMR_CHORD, 0, {1, 2, 3, 4, 5, 6, 7, 8}},
      {"arc that counts upward",
       {{META_SETWINDOWEXT, {-500, 1000}}, {META_ARC, {8, 7, 6, 5, 4, 3, 2, 1}}},
       EMR_SETARCDIRECTION,
       0,
       {2}},
      {"pixel", {{META_SETPIXEL, {0x0201, 3, 20, 10}}}, EMR_SETPIXELV, 0, {10, 20, 0x030201}},
      {"fill", {{META_PATBLT, {0x21, 0xF0, 4, 3, 2, 1}}}, EMR_BITBLT, 4, {1, 2, 3, 4, 0xF00021}},
      {"transfer without a picture",
       {{META_DIBBITBLT, {0x09, 0x55, 0, 0, 0, 4, 3, 2, 1}}},
       EMR_BITBLT,
       4,
       {1, 2, 3, 4, 0x550009}},
      {"region",
       {{META_CREATEREGION, region}, {META_PAINTREGION, {0}}},
       EMR_BITBLT,
       4,
       {1, 2, 2, 2, 0xF00021}},
      {"clip", {{META_INTERSECTCLIPRECT, {4, 3, 2, 1}}}, EMR_INTERSECTCLIPRECT, 0, {1, 2, 3, 4}},
      {"clip without", {{META_EXCLUDECLIPRECT, {4, 3, 2, 1}}}, EMR_SELECTCLIPPATH, 0, {1}},
      {"no clip", {{META_SELECTCLIPREGION, {9}}}, EMR_EXTSELECTCLIPRGN, 0, {0, 5}},
      {"state",
       {{META_SETTEXTCOLOR, {0x0201, 3}}, {META_SETTEXTALIGN, {24}}, {META_TEXTOUT, {1}, "a", {2, 1}}},
       EMR_SETTEXTCOLOR,
       0,
       {0x030201}},
      {"raster mode", {{META_SETROP2, {7}}, {META_RECTANGLE, {4, 3, 2, 1}}}, EMR_SETROP2, 0, {7}},
      {"fill mode",
       {{META_SETPOLYFILLMODE, {2}}, {META_RECTANGLE, {4, 3, 2, 1}}},
       EMR_SETPOLYFILLMODE,
       0,
       {2}},
  };
  // With a negative window height the arc must be set to run clockwise (2), since the flipped axis
  // mirrors its direction. An excluded box comes out as a path combined by intersection (1), and
  // removing the clip as a region record without data in copy mode (5).
  for (const auto& c : cases) {
    const Words fields = Last(ConvertWmfToEmf(Wmf(c.records), 0, 0), c.type);
    // Must stop here when the record is missing or short, because the iterators below would run
    // past its end.
    ASSERT_GE(fields.size(), c.from + c.fields.size()) << c.name;
    EXPECT_EQ(Words(fields.begin() + c.from, fields.begin() + c.from + c.fields.size()), c.fields) << c.name;
  }
}

TEST(WmfToEmf, ObjectsTakeTheFirstFreePlace) {
  // The first pen takes place 0 and the brush 1. Deleting 0 frees it for the pen 0x33, so the pen
  // 0x44 goes to 2, and selecting 2 and 1 means that pen and the brush.
  const auto emf = ConvertWmfToEmf(Wmf({
                                       {META_CREATEPENINDIRECT, {0, 1, 0, 0x11, 0}},
                                       {META_CREATEBRUSHINDIRECT, {2, 0x22, 0, 3}},
                                       {META_DELETEOBJECT, {0}},
                                       {META_CREATEPENINDIRECT, {5, 1, 0, 0x33, 0}},
                                       {META_CREATEPENINDIRECT, {1, 1, 0, 0x44, 0}},
                                       {META_SELECTOBJECT, {2}},
                                       {META_SELECTOBJECT, {1}},
                                       {META_RECTANGLE, {40, 30, 20, 10}},
                                   }),
                                   0, 0);
  const Words pen = Last(emf, EMR_CREATEPEN), brush = Last(emf, EMR_CREATEBRUSHINDIRECT);
  // The first field is the object number, which is the converter's choice and is left out.
  EXPECT_EQ(Words(pen.begin() + 1, pen.end()), (Words{1, 1, 0, 0x44}));
  EXPECT_EQ(Words(brush.begin() + 1, brush.end()), (Words{2, 0x22, 3}));
}

// The words of a 16-bit font record up to its face name. The character set is the high byte of the
// seventh word.
Words Font(int32_t charset) {
  return {-100, 0, 0, 0, 400, 0, charset << 8, 0, 0};
}

TEST(WmfToEmf, TextsInTheirCodePage) {
  const struct {
    const char* name;
    int32_t charset;
    std::string_view bytes;
    // WMF gives an advance for each byte, EMF one for each character. The two bytes 82 A0 form one
    // letter, so their 6 and 4 add up to 10.
    Words advances;
    std::u16string text;
    Words expected;
  } cases[] = {
      {"western", 0, "\x80\xE9", {5, 6}, u"\u20AC\u00E9", {5, 6}},
      {"russian", 204, "\xC4\xE0!", {5, 6, 7}, u"\u0414\u0430!", {5, 6, 7}},
      {"japanese, two bytes a letter", 128, "a\x82\xA0\xB1", {5, 6, 4, 3}, u"a\u3042\uFF71", {5, 10, 3}},
      {"codes of signs", 2, "\x95", {5}, u"\u0095", {5}},
  };
  for (const auto& c : cases) {
    // Character set 2 marks a font of signs, whose codes must pass through unchanged instead of
    // being read in a code page.
    const std::string_view face = c.charset == 2 ? "Wingdings" : "Arial";
    const auto emf =
        ConvertWmfToEmf(Wmf({{META_CREATEFONTINDIRECT, Font(c.charset), face, {0}},
                             {META_SELECTOBJECT, {0}},
                             {META_EXTTEXTOUT, {20, 10, int32_t(c.bytes.size()), 0}, c.bytes, c.advances}}),
                        0, 0);
    const Words text = Last(emf, EMR_EXTTEXTOUTW);
    ASSERT_FALSE(text.empty()) << c.name;
    EXPECT_EQ(text[7], 10) << c.name;
    EXPECT_EQ(text[8], 20) << c.name;
    EXPECT_EQ(TextOf(text), c.text) << c.name;
    EXPECT_EQ(AdvancesOf(text), c.expected) << c.name;
  }
}

TEST(WmfToEmf, MeasuresTextsThatHaveNoAdvances) {
  // A fixed pitch makes i and W equally wide: 0.6 of the height of 100, hence 60.
  const std::vector<WmfRecord> font = {{META_CREATEFONTINDIRECT, Font(0), "Courier New", {0}},
                                       {META_SELECTOBJECT, {0}}};
  auto records = font;
  records.push_back({META_TEXTOUT, {3}, "iWi", {20, 10}});
  EXPECT_EQ(AdvancesOf(Last(ConvertWmfToEmf(Wmf(records), 0, 0), EMR_EXTTEXTOUTW)), (Words{60, 60, 60}));
  // The extra space is set ahead of the text and is added to every advance: 60 + 7.
  records.insert(records.begin(), {META_SETTEXTCHAREXTRA, {7}});
  EXPECT_EQ(AdvancesOf(Last(ConvertWmfToEmf(Wmf(records), 0, 0), EMR_EXTTEXTOUTW)), (Words{67, 67, 67}));
}

TEST(WmfToEmf, TheWindowFillsThePicture) {
  const std::vector<WmfRecord> window = {{META_SETWINDOWORG, {20, 10}},
                                         {META_SETWINDOWEXT, {-100, 200}},
                                         {META_MOVETO, {0, 0}},
                                         {META_LINETO, {1, 1}}};
  auto viewport = window;
  // Goes behind the two window records and before the drawing. The expected values equal those
  // without it, so this viewport must not count.
  viewport.insert(viewport.begin() + 2, {META_SETVIEWPORTEXT, {500, 1000}});
  const struct {
    const char* name;
    Bytes file;
    int32_t width, height, frameWidth, frameHeight;
    Words origin;
    // The picture in pixels divided by the window: 96 / 200 = 0.48 for the default box, and 48 /
    // -100 = -0.48 because the window counts upward. A size of 5080 is 192 pixels and doubles the
    // first to 0.96. Without a box the window itself is taken as pixels, and 200 of them are 5292
    // hundredths of a millimetre.
    double scaleX, scaleY;  // device units for a unit of the file
  } cases[] = {
      {"box of the file",
       Wmf({{META_LINETO, {1, 1}}}, {100, 50, 1100, 550, 1000}),
       0,
       0,
       2540,
       1270,
       {100, 50},
       0.096,
       0.096},
      {"window of the records", Wmf(window), 0, 0, 2540, 1270, {10, 20}, 0.48, -0.48},
      {"size from outside", Wmf(window), 5080, 5080, 5080, 5080, {10, 20}, 0.96, -1.92},
      {"viewport of another device", Wmf(viewport), 0, 0, 2540, 1270, {10, 20}, 0.48, -0.48},
      {"no box: pixels", Wmf(window, {}), 0, 0, 5292, 2646, {10, 20}, 1, -1},
      {"neither box nor window",
       Wmf({{META_RECTANGLE, {58, 106, 10, 10}}}, {}),
       0,
       0,
       2540,
       1270,
       {10, 10},
       1,
       1},
  };
  for (const auto& c : cases) {
    const auto records = Read(ConvertWmfToEmf(c.file, c.width, c.height));
    const Words& header = records[0].fields;
    // Fields 4 to 7 are the frame in hundredths of a millimetre. The tolerance is about one pixel,
    // 2540 / 96 = 26.5.
    EXPECT_NEAR(header[6] - header[4], c.frameWidth, 27) << c.name;
    EXPECT_NEAR(header[7] - header[5], c.frameHeight, 27) << c.name;
    EXPECT_EQ(Last(records, EMR_SETWINDOWORGEX), c.origin) << c.name;
    const Words window = Last(records, EMR_SETWINDOWEXTEX), viewport = Last(records, EMR_SETVIEWPORTEXTEX);
    // Compares the ratio, so the converter may choose the extents themselves.
    EXPECT_NEAR(double(viewport[0]) / window[0], c.scaleX, 0.01) << c.name;
    EXPECT_NEAR(double(viewport[1]) / window[1], c.scaleY, 0.01) << c.name;
  }
}

TEST(WmfToEmf, Pictures) {
  // 1 x 2 pixels of 8 bits: numbers 1 and 0 of the palette, whose colours are red and blue.
  const Words palette = {0x300, 2, 0x00FF, 0, 0, 0xFF};
  const Words dib = {
      40, 0, 1, 0, 2, 0, 1, 8, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, /* numbers */ 0, 1, /* rows */ 1, 0, 0, 0};
  // Operation, then 1 for colours given as palette numbers, then height, width, y and x of the
  // source and of the target.
  Words stretch = {0x20, 0xCC, 1, 2, 1, 0, 0, 40, 30, 20, 10};
  stretch.insert(stretch.end(), dib.begin(), dib.end());
  const Words fields = Last(
      ConvertWmfToEmf(
          Wmf({{META_CREATEPALETTE, palette}, {META_SELECTPALETTE, {0}}, {META_STRETCHDIB, stretch}}), 0, 0),
      EMR_STRETCHDIBITS);
  ASSERT_FALSE(fields.empty());
  EXPECT_EQ(Words(fields.begin() + 4, fields.begin() + 6), (Words{10, 20}));
  EXPECT_EQ(Words(fields.begin() + 15, fields.begin() + 18), (Words{0xCC0020, 30, 40}));
  // Field 12 is the byte offset of the rows. Each row of one pixel fills one field, whose top byte
  // is no part of the colour.
  const int32_t rows = (fields[12] - 8) / 4;
  EXPECT_EQ(fields[rows] & 0xFFFFFF, 0x0000FF);      // blue below, as blue, green, red
  EXPECT_EQ(fields[rows + 1] & 0xFFFFFF, 0xFF0000);  // red above

  // A file without a size is as large as what it draws, wherever its window starts: here 96 pixels wide.
  const Bytes bare = Wmf(
      {{META_SETWINDOWORG, {500, 500}}, {META_RECTANGLE, {70, 106, 10, 10}}, {META_STRETCHDIB, stretch}}, {});
  // The rectangle runs from 10 to 106 and encloses the picture, which makes 96 pixels or one inch.
  EXPECT_NEAR(Metafile::FromBytes(bare)->WidthMM100(), 2540, 27);
}

TEST(WmfToEmf, PicturesStayPacked) {
  // Rows of 200 pixels in blue, green, red and white, the lowest first. Two of them are drawn.
  const Words dib = {40,
                     0,
                     200,
                     0,
                     4,
                     0,
                     1,
                     8,
                     1,
                     0,
                     0,
                     0,
                     0,
                     0,
                     0,
                     0,
                     4,
                     0,
                     0,
                     0,
                     255,
                     0,
                     0xFF00,
                     0,
                     0,
                     255,
                     0xFFFF,
                     255,
                     200,
                     0,
                     200 | 1 << 8,
                     0,
                     200 | 2 << 8,
                     0,
                     200 | 3 << 8,
                     1 << 8};
  const struct {
    uint16_t function;
    Words start;
    Colour upper, lower;
  } cases[] = {
      {META_STRETCHDIB, {0x20, 0xCC, 0, 2, 200, 0, 0, 500, 1000, 0, 0}, Rgb(0, 255, 0), Rgb(0, 0, 255)},
      {META_DIBSTRETCHBLT, {0x20, 0xCC, 2, 200, 0, 0, 500, 1000, 0, 0}, Rgb(255, 255, 255), Rgb(255, 0, 0)},
  };
  for (const auto& c : cases) {
    Words stretch = c.start;
    stretch.insert(stretch.end(), dib.begin(), dib.end());
    const Bytes emf = ConvertWmfToEmf(Wmf({{c.function, stretch}}), 0, 0);
    // The four rows unpacked would fill 800 bytes even at one byte a pixel.
    EXPECT_LT(emf.size(), 800u) << c.function;
    TBitmap bitmap(96, 48, PixelFormat::Bit24);
    ASSERT_TRUE(PlayIntoBitmap(emf, bitmap, {0, 0, 96, 48}));
    EXPECT_EQ(bitmap.Pixel(48, 10), c.upper) << c.function;
    EXPECT_EQ(bitmap.Pixel(48, 40), c.lower) << c.function;
  }
}

TEST(WmfToEmf, PrefersTheMetafileThatItWasMadeFrom) {
  const Bytes original = ConvertWmfToEmf(Wmf({{META_RECTANGLE, {4, 3, 2, 1}}}), 0, 0);
  const auto size = static_cast<int32_t>(original.size());
  // An escape record that carries a whole EMF. The 34 bytes counted besides the EMF are the 17
  // words from the signature on. Sizes are written as a low word and a zero, so the EMF must be
  // smaller than 65536 bytes. The line behind it shows which of the two was converted: the EMF
  // contains a rectangle and no such line.
  const auto comment = [&](int32_t checksum) {
    const Words start = {15, 34 + size, 0x4D57, 0x4346, 1, 0, 0, 1,    checksum, 0,
                         0,  1,         0,      size,   0, 0, 0, size, 0};
    const std::string_view bytes(reinterpret_cast<const char*>(original.data()), original.size());
    return Wmf({{META_ESCAPE, start, bytes}, {META_LINETO, {2, 1}}});
  };
  // The length in the header, and a checksum that makes the sum of all words 0.
  const auto complete = [](Bytes file) {
    const auto words = static_cast<uint32_t>((file.size() - kPlaceableSize) / 2);
    std::memcpy(&file[kPlaceableSize + 6], &words, sizeof words);
    return file;
  };
  // The length has to be filled in before summing, as it is part of the sum. The checksum is still
  // 0, so putting in -sum brings the total to 0 modulo 65536.
  const Bytes draft = complete(comment(0));
  uint16_t sum = 0;
  for (size_t at = kPlaceableSize; at < draft.size(); at += 2)
    sum += static_cast<uint16_t>(draft[at] | draft[at + 1] << 8);
  EXPECT_EQ(ConvertWmfToEmf(complete(comment(-sum)), 0, 0), original);
  // A size from outside may change the file, so only the drawing is looked for.
  EXPECT_FALSE(Last(ConvertWmfToEmf(complete(comment(-sum)), 5000, 5000), EMR_RECTANGLE).empty());
  // One too many makes the sum 1. The embedded file must then be ignored and the records
  // themselves converted.
  EXPECT_FALSE(Last(ConvertWmfToEmf(complete(comment(1 - sum)), 0, 0), EMR_LINETO).empty());
}

TEST(WmfToEmf, DamagedFiles) {
  EXPECT_THROW(ConvertWmfToEmf(Bytes(100), 0, 0), Error);
  EXPECT_THROW(ConvertWmfToEmf({}, 0, 0), Error);
  // The polygon claims 30000 points but has one, and nothing was saved that could be restored. The
  // rectangle behind them must still arrive.
  Bytes file = Wmf({{META_LINETO, {2, 1}},
                    {META_POLYGON, {30000, 1, 2}},
                    {META_RESTOREDC, {-5}},
                    {META_RECTANGLE, {4, 3, 2, 1}}});
  EXPECT_FALSE(Last(ConvertWmfToEmf(file, 0, 0), EMR_RECTANGLE).empty());
  // What comes before a record that is cut off is kept.
  file.resize(file.size() - 10);
  const auto records = Read(ConvertWmfToEmf(file, 0, 0));
  EXPECT_FALSE(Last(records, EMR_LINETO).empty());
  EXPECT_TRUE(Last(records, EMR_RECTANGLE).empty());
  EXPECT_EQ(records.back().type, EMR_EOF);
}

}  // namespace
}  // namespace vexa
