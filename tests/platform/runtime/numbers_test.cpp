#include "platform/runtime/numbers.h"

#include <gtest/gtest.h>

#include <limits>

#include "platform/runtime/error.h"

namespace vexa {
namespace {

constexpr int32_t kMin = std::numeric_limits<int32_t>::min();
constexpr int32_t kMax = std::numeric_limits<int32_t>::max();
constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(Numbers, FixedNotation) {
  struct Case {
    double value;
    int decimals, significant;
    const char* text;
  };
  const Case cases[] = {
      {12345.678, 3, 7, "12345.680"},
      {1234.56789, 5, 7, "1234.56800"},
      {1.23456789, 5, 7, "1.23457"},
      {0, 3, 7, "0.000"},
      {-0.0, 3, 7, "0.000"},
      {-0.0004, 3, 7, "0.000"},
      {-2.5, 0, 7, "-3"},
      {0.0625, 3, 7, "0.063"},
      // A little more and a little less than a half, as they are stored.
      {0.0005, 3, 7, "0.001"},
      {1.0005, 3, 7, "1.000"},
      // Not twice: 7 digits alone would make 0.1235 of it first.
      {0.12349999999, 3, 7, "0.123"},
      {999.9996, 3, 7, "1000.000"},
      {123456789.25, 3, 7, "123456800.000"},
      {123456789.25, 3, 15, "123456789.250"},
      {0.000012345678, 9, 3, "0.000012300"},
      {9007199254740993.0, 1, 17, "9007199254740992.0"},
      {1e22, 0, 7, "10000000000000000000000"},
      {5e-324, 3, 7, "0.000"},
      {kInfinity, 1, 7, "0.0"},
      {-kInfinity, 1, 7, "0.0"},
      {std::numeric_limits<double>::quiet_NaN(), 1, 7, "0.0"},
  };
  for (const Case& c : cases) EXPECT_EQ(FormatFixed(c.value, c.decimals, c.significant), c.text) << c.value;
  EXPECT_EQ(FormatFixed(-1e300, 2).size(), 1u + 301 + 3);
}

TEST(Numbers, MulDivAndRounding) {
  EXPECT_EQ(MulDiv(7, 1, 2), 4);
  EXPECT_EQ(MulDiv(-7, 1, 2), -4);
  EXPECT_EQ(MulDiv(7, 1, -2), -4);
  EXPECT_EQ(MulDiv(kMax, kMax, kMax), kMax);
  EXPECT_EQ(MulDiv(kMax, 2, 1), -1);
  EXPECT_EQ(MulDiv(kMin, kMin, -1), -1);
  EXPECT_EQ(MulDiv(5, 5, 0), -1);

  EXPECT_EQ(Round(2.5), 2);
  EXPECT_EQ(Round(3.5), 4);
  EXPECT_EQ(Round(-1e20), kMin);
  EXPECT_EQ(Round(kInfinity), kMax);
  EXPECT_EQ(Round(std::numeric_limits<double>::quiet_NaN()), 0);
  EXPECT_EQ(Trunc(-2.9), -2);
  EXPECT_EQ(Round64(1e19), std::numeric_limits<int64_t>::max());
  EXPECT_EQ(Round64(0x1p62), int64_t(1) << 62);
}

TEST(Numbers, IntegersFromTexts) {
  constexpr int kNone = -99;
  struct Case {
    const char16_t* text;
    int value;
  };
  const Case cases[] = {{u"12", 12},
                        {u"  -12", -12},
                        {u"+7", 7},
                        {u"$ff", 255},
                        {u"0x1F", 31},
                        {u"x1F", 31},
                        {u"-$10", -16},
                        {u"$FF00000F", kMin + 0x7F00000F},
                        {u"2147483647", kMax},
                        {u"-2147483648", kMin},
                        {u"2147483648", kNone},
                        {u"$100000000", kNone},
                        {u"", kNone},
                        {u"-", kNone},
                        {u"$", kNone},
                        {u"12 ", kNone},
                        {u"1F", kNone},
                        {u"1.5", kNone},
                        {u"99999999999999999999999", kNone}};
  for (const Case& c : cases) EXPECT_EQ(StrToIntDef(c.text, kNone), c.value) << c.value;
  EXPECT_EQ(ParseInteger(u"-9223372036854775808"), std::numeric_limits<int64_t>::min());
  EXPECT_EQ(ParseInteger(u"9223372036854775808"), std::nullopt);
  EXPECT_THROW(StrToInt(u"twelve"), ConvertError);
}

TEST(Numbers, RealNumbersFromTexts) {
  EXPECT_EQ(ParseFloat(" 1.5 "), 1.5);
  EXPECT_EQ(ParseFloat("+.25"), 0.25);
  EXPECT_EQ(ParseFloat(u"-1e3"), -1000);
  for (const char* text : {"", "1,5", "1.5pt", "inf", "nan", "+-1", "0x10", "1e999"})
    EXPECT_EQ(ParseFloat(text), std::nullopt) << text;
}

TEST(Numbers, Texts) {
  EXPECT_EQ(IntToStr(std::numeric_limits<int64_t>::min()), "-9223372036854775808");
  EXPECT_EQ(IntToStr16(-5), u"-5");
  EXPECT_EQ(IntToHex(0xABC, 8), "00000ABC");
  EXPECT_EQ(IntToHex(0xABC, 1), "ABC");
}

}  // namespace
}  // namespace vexa
