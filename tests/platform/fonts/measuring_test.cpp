#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <numeric>

#include "platform/fonts/sfnt.h"
#include "support.h"

namespace vexa::test {
namespace {

constexpr std::u16string_view kText = u"Hamburgefonstiv 1234567890, \u201EÄpfel\u201C & fi AVATAR\u20AC";

// The advance in font units, out of the tables themselves.
int64_t TableAdvance(const Font& font, uint16_t glyph) {
  const uint32_t count = ReadBig16(font.Table(FontTag("hhea")), 34);
  return ReadBig16(font.Table(FontTag("hmtx")), 4 * std::min<uint32_t>(glyph, count - 1));
}

TEST(Measuring, WidthsAreTheFontsOwnAdvancesRoundedOnce) {
  for (std::u16string_view name : {u"Arial", u"Times New Roman", u"Courier New"}) {
    // 10 points at 96 dots an inch and at 600 units an inch, and the em of a PDF.
    for (int32_t height : {-13, -83, -1000}) {
      const auto font = MakeFont({name, height});
      std::vector<uint16_t> glyphs(kText.size());
      font->GlyphIndexes(kText, glyphs.data());
      std::vector<int32_t> advances(kText.size());
      const int32_t width = font->Advances(kText, advances.data());
      const double unitsPerEm = ReadBig16(font->Table(FontTag("head")), 18);
      int32_t sum = 0;
      for (size_t i = 0; i < kText.size(); ++i) {
        ASSERT_NE(glyphs[i], kMissingGlyph);
        const auto expected =
            static_cast<int32_t>(std::lround(TableAdvance(*font, glyphs[i]) * -height / unitsPerEm));
        EXPECT_EQ(advances[i], expected);
        EXPECT_EQ(font->GlyphAdvance(glyphs[i]), expected);
        sum += expected;
      }
      EXPECT_EQ(width, sum);
      EXPECT_EQ(font->TextWidth(kText), sum);
    }
  }
}

TEST(Measuring, MetricsAreThoseOfTheTables) {
  for (std::u16string_view name : {u"Arial", u"Times New Roman", u"Courier New", u"DejaVu Sans"}) {
    const auto font = MakeFont({name});
    const FontBytes os2 = font->Table(FontTag("OS/2")), hhea = font->Table(FontTag("hhea")),
                    head = font->Table(FontTag("head"));
    const int winAscent = ReadBig16(os2, 74), winDescent = ReadBig16(os2, 76);
    const auto signedAt = [](FontBytes table, size_t offset) { return int16_t(ReadBig16(table, offset)); };

    const TextMetrics& text = font->Metrics();
    EXPECT_EQ(text.tmAscent, winAscent);
    EXPECT_EQ(text.tmDescent, winDescent);
    EXPECT_EQ(text.tmHeight, winAscent + winDescent);
    EXPECT_EQ(text.tmInternalLeading, text.tmHeight - 2048);
    const int hheaHeight = signedAt(hhea, 4) - signedAt(hhea, 6);
    EXPECT_EQ(text.tmExternalLeading, std::max(0, signedAt(hhea, 8) - (text.tmHeight - hheaHeight)));

    ASSERT_NE(font->Outline(), nullptr);
    const OutlineMetrics& outline = *font->Outline();
    EXPECT_EQ(outline.otmAscent, signedAt(os2, 68));
    EXPECT_EQ(outline.otmDescent, signedAt(os2, 70));
    EXPECT_EQ(outline.otmrcFontBox,
              (TQXRect{signedAt(head, 36), signedAt(head, 42), signedAt(head, 40), signedAt(head, 38)}));
  }
  EXPECT_EQ(MakeFont({u"Arial", -1000, 400, true})->Outline()->otmItalicAngle, -120);
}

TEST(Measuring, HeightOfACellAndWidthOfACharacterAreKept) {
  const auto cell = MakeFont({u"Arial", 100});
  EXPECT_EQ(cell->Metrics().tmHeight, 100);
  EXPECT_EQ(cell->Metrics().tmInternalLeading, 100 - 90) << "the em is 2048 of 2288 units";

  // The average width that Arial itself has, not the one in the table of its substitute.
  EXPECT_EQ(MakeFont({u"Arial"})->Metrics().tmAveCharWidth, 904);
  const auto wide = MakeFont({u"Arial", -2048, 400, false, 1, 1808});
  EXPECT_EQ(wide->Metrics().tmAveCharWidth, 1808);
  EXPECT_EQ(wide->TextWidth(u"mm"), 2 * MakeFont({u"Arial"})->TextWidth(u"mm"));
}

TEST(Measuring, PairsMissingAndInvisibleCharacters) {
  const auto font = MakeFont({u"DejaVu Sans"});
  const std::u16string_view text =
      u"a\U0001D538\u4E00\u200D\xD800z";  // a double-struck A, an ideograph, a joiner, half a pair
  ASSERT_EQ(text.size(), 7u);
  uint16_t glyphs[7];
  int32_t advances[7];
  font->GlyphIndexes(text, glyphs);
  font->Advances(text, advances);
  EXPECT_NE(glyphs[1], kMissingGlyph);
  EXPECT_EQ(advances[1], font->GlyphAdvance(glyphs[1]));
  EXPECT_EQ(glyphs[2], kMissingGlyph);
  EXPECT_EQ(advances[2], 0);
  EXPECT_EQ(glyphs[3], kMissingGlyph);
  EXPECT_EQ(advances[3], 2048);
  EXPECT_EQ(advances[4], 0);
  EXPECT_EQ(glyphs[5], kMissingGlyph);
}

TEST(Measuring, LongTextsTakeMicroseconds) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__) || !defined(NDEBUG)
  GTEST_SKIP() << "only as users build it";
#endif
  std::u16string text;
  while (text.size() < 5000) text += kText;
  text.resize(5000);
  const auto font = MakeFont({u"Arial", -83});
  std::vector<int32_t> advances(text.size());
  double best = 1e9;
  for (int i = 0; i < 200; ++i) {
    const auto start = std::chrono::steady_clock::now();
    font->Advances(text, advances.data());
    const std::chrono::duration<double, std::micro> taken = std::chrono::steady_clock::now() - start;
    best = std::min(best, taken.count());
  }
  RecordProperty("microseconds", std::to_string(best));
  EXPECT_LT(best, 50);
}

}  // namespace
}  // namespace vexa::test
