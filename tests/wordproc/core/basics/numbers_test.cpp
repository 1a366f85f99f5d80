// Lengths, scaling and numbers as texts.
#include <gtest/gtest.h>

#include "platform/text/locale.h"
#include "wordproc/core/basics/hashing.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"

namespace vexa {
namespace {

TEST(ParseHostNumber, ReadsWhatPeopleWrite) {
  const std::pair<const char16_t*, std::optional<double>> english[] = {
      {u"1,234,567.50", 1234567.5}, {u"-1,234", -1234}, {u"12.5", 12.5}, {u"1,5", {}}, {u"12,34.5", {}}};
  for (const auto& [text, value] : english) EXPECT_EQ(ParseHostNumber(text), value);
  SetHostLanguage(u"de");
  EXPECT_EQ(ParseHostNumber(u"1.234,50"), 1234.5);
  EXPECT_EQ(ParseHostNumber(u"1.5"), std::nullopt);
  SetHostLanguage({});
}

TEST(Units, Twips) {
  EXPECT_EQ(QXCmToTwips(1), 567);
  EXPECT_EQ(QXCmToTwips(2.54), 1440);
  EXPECT_EQ(QXInchToTwips(0.5), 720);
  EXPECT_EQ(QXInchToTwips(0.5 / 1440), 0);
  EXPECT_EQ(QXInchToTwips(1.5 / 1440), 2);
  EXPECT_NEAR(QXTwipsToCm(567), 1.0001, 0.0001);
}

TEST(Scaling, MulDivCutsTowardZeroAndNeverWraps) {
  EXPECT_EQ(QXMulDiv(-7, 1, 2), -3);
  EXPECT_EQ(QXMulDiv(100000, 100000, 100000), 100000);
  EXPECT_EQ(QXMulDiv(100000, 100000, 1), 2147483647);
  EXPECT_EQ(QXMulDiv(INT32_MIN, 1, -1), INT32_MAX);
  EXPECT_EQ(QXMulDiv(1, 1, 0), 0);
}

TEST(Scaling, Hash) {
  const uint8_t bytes[] = {'a', 'b', 'c'};
  EXPECT_EQ(QXHash16(bytes), 0x8822);
  EXPECT_EQ(QXHash16({}), 0);
}

TEST(Scaling, FitsASizeIntoABox) {
  struct Case {
    int width, height, maxWidth, maxHeight, fitWidth, fitHeight;
    float factor;
  };
  for (const Case& c : std::initializer_list<Case>{{200, 100, 100, 100, 100, 50, 2},
                                                   {50, 25, 100, 100, 100, 50, 0.5},
                                                   {200, 100, 0, 50, 100, 50, 2},
                                                   {200, 100, 0, 0, 200, 100, 1},
                                                   {0, 10, 5, 5, 0, 10, 1}}) {
    int32_t width = c.width, height = c.height;
    EXPECT_EQ(QXFitSizeAspect(width, height, c.maxWidth, c.maxHeight), c.factor);
    EXPECT_EQ(width, c.fitWidth);
    EXPECT_EQ(height, c.fitHeight);
  }
}

TEST(NumberText, EveryMode) {
  struct Case {
    int value, mode;
    std::u16string_view text;
  };
  for (const Case& c : std::initializer_list<Case>{
           {-5, 1, u"-5"},        {1994, 2, u"MCMXCIV"}, {14, 3, u"xiv"},
           {4000, 2, u"MMMM"},    {0, 2, u""},           {26, 4, u"Z"},
           {1, 5, u"a"},          {27, 5, u"aa"},        {52, 5, u"az"},
           {53, 4, u"BA"},        {701, 5, u"zy"},       {702, 5, u"zz"},
           {703, 5, u"a"},        {0, 5, u""},           {-3, 5, u""},
           {7, 23, u"07"},        {12, 23, u"12"},       {23, 6, u"23rd"},
           {112, 6, u"112th"},    {3, 24, u""},          {32'000, 3, u"mmmmmmmmmmmmmmmmmmmmmmmmmmmmmmmm"},
           {32'768, 2, u"32768"}, {7, 63, u"007"},       {12, 65, u"00012"},
           {1234, 63, u"1234"},
       })
    EXPECT_EQ(QXNumberText(c.value, c.mode), c.text) << c.value << " in mode " << c.mode;
  std::u16string text = u"No. ";
  QXIntToRoman(text, 9, false);
  EXPECT_EQ(text, u"No. IX");
}

}  // namespace
}  // namespace vexa
