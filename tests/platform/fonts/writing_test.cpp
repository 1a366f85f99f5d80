#include <gtest/gtest.h>

#include "platform/fonts/stacked_marks.h"
#include "support.h"

namespace vexa::test {
namespace {

using Order = std::vector<uint32_t>;

TEST(Writing, RightToLeftTextsAsTheyAreSeen) {
  struct Case {
    const char* what;
    uint8_t charset;
    std::u16string_view text, seen;
    Order order;
  };
  const Case cases[] = {
      {"Hebrew", 177, u"\u05E9\u05DC\u05D5\u05DD", u"\u05DD\u05D5\u05DC\u05E9", {3, 2, 1, 0}},
      {"numbers and brackets", 177, u"\u05D0 (12)", u"(12) \u05D0", {5, 4, 3, 1, 2, 0}},
      {"Latin inside", 177, u"\u05D0 ab", u"ab \u05D0", {3, 2, 0, 1}},
      // Initial beh, medial yeh, final teh.
      {"joined Arabic", 178, u"\u0628\u064A\u062A", u"\uFE96\uFEF4\uFE91", {2, 1, 0}},
      // Alef does not join what follows it.
      {"unjoined Arabic", 178, u"\u0628\u0627\u0628", u"\uFE8F\uFE8E\uFE91", {2, 1, 0}},
      {"two letters in one", 178, u"\u0644\u0627", u"\uFEFB\uFEFF", {1, 0}},
      {"a mark comes before its letter", 178, u"\u0628\u0650\u062A", u"\uFE96\u0650\uFE91", {2, 1, 0}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const auto font = MakeFont({u"Arial", -1000, 400, false, c.charset});
    const CharacterPlacement placed = font->Place(c.text, true);
    EXPECT_EQ(placed.text, c.seen);
    EXPECT_EQ(placed.order, c.order);
    ASSERT_EQ(placed.advances.size(), c.text.size());
    int32_t placedWidth = 0;
    for (int32_t advance : placed.advances) placedWidth += advance;
    EXPECT_EQ(placedWidth, font->TextWidth(c.seen));
  }
}

TEST(Writing, HebrewPointsStandAtTheirLetters) {
  const auto font = MakeFont({u"Arial", -1000});
  uint16_t shinWithDot = 0, qamats = 0;
  font->GlyphIndexes(u"\uFB2A", &shinWithDot);
  font->GlyphIndexes(u"\u05B8", &qamats);
  // Shin with its dot and a qamats, as they are seen: the marks before their letter.
  const std::vector<StackedMark> marks = StackedMarks(*font, u"ab \u05B8\u05C1\u05E9");
  ASSERT_EQ(marks.size(), 3u);
  EXPECT_EQ(marks[0].unit, 3u);
  EXPECT_EQ(marks[0].glyph, qamats);
  EXPECT_NEAR(marks[0].x, font->TextWidth(u"\u05E9") / 2, 60);  // its ink lies around its origin
  EXPECT_EQ(marks[1].glyph, kMissingGlyph);
  EXPECT_EQ(marks[2].glyph, shinWithDot);
  EXPECT_TRUE(StackedMarks(*font, u"ab \u05E9").empty());
}

TEST(Writing, ArabicMarksStandAboveEachOther) {
  const auto font = MakeFont({u"DejaVu Sans", -1000});
  uint16_t lamAlef = 0, shadda = 0;
  font->GlyphIndexes(u"\uFEFC", &lamAlef);
  font->GlyphIndexes(u"\u0651", &shadda);
  // Kaf, lam with shadda and fatha, and alef, as they are seen.
  const std::vector<StackedMark> marks = StackedMarks(*font, u"\uFE8E\u064E\u0651\uFEE0\uFEDB");
  ASSERT_EQ(marks.size(), 4u);
  EXPECT_EQ(marks[0].glyph, kMissingGlyph) << "one letter with lam";
  EXPECT_NE(marks[1].glyph == kMissingGlyph, marks[2].glyph == kMissingGlyph) << "one mark for both";
  EXPECT_NE(marks[2].glyph, shadda);
  EXPECT_EQ(marks[3].glyph, lamAlef);
  EXPECT_EQ(marks[3].x, font->TextWidth(u"\uFEE0") - font->TextWidth(u"\uFEFC")) << "joined on its right";
  EXPECT_TRUE(StackedMarks(*font, u"\uFE8E\uFEE0\uFEDB").empty());
}

TEST(Writing, ALetterMayHaveAnyNumberOfMarks) {
  const auto font = MakeFont({u"DejaVu Sans", -1000});
  for (const char16_t mark : {u'\u05B8', u'\u0E48', u'\u064E'}) {
    const std::u16string marks(100000, mark);
    EXPECT_LE(StackedMarks(*font, marks + u"\u05DC\u0644").size(), marks.size() + 2);
  }
}

TEST(Writing, AnEmptyTextStaysEmpty) {
  EXPECT_TRUE(MakeFont({u"Arial"})->Place(u"", true).text.empty());
}

}  // namespace
}  // namespace vexa::test
