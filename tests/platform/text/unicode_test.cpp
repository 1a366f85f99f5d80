#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/text/code_pages.h"
#include "platform/text/locale.h"

namespace vexa {
namespace {

TEST(Unicode, NamesFoldOnlyAToZ) {
  EXPECT_EQ(FoldAscii(u"ÄBC[z]"), u"Äbc[z]");
  EXPECT_EQ(UpperAscii("aé{z}"), "Aé{Z}");
  EXPECT_TRUE(SameText(u"Size", u"sIZE"));
  EXPECT_FALSE(SameText(u"É", u"é"));
  EXPECT_FALSE(SameText("@", "`"));
  EXPECT_TRUE(StartsWithText("CharFontSize", "charfont"));
  EXPECT_FALSE(StartsWithText(u"Ch", u"Char"));
}

TEST(Unicode, LettersOfAllLanguages) {
  EXPECT_EQ(ToUpperText(u"straße łódź мир αθήνα ÿ ē"), u"STRAßE ŁÓDŹ МИР ΑΘΉΝΑ Ÿ Ē");
  EXPECT_EQ(ToLowerText(u"ÀÞŁŹ МИР ΑΘΉΝΑ Ÿ Ē × 1"), u"àþłź мир αθήνα ÿ ē × 1");
}

TEST(Unicode, OrderForPeople) {
  std::vector<std::u16string> words = {u"zebra", u"Öl",    u"oben",  u"Ofen", u"2 Eier",
                                       u"_x",    u"Äpfel", u"apfel", u"Мир",  u"Élan",
                                       u"elan",  u"ab",    u"Eton",  u"ёлка", u"жук"};
  std::stable_sort(words.begin(), words.end(), [](auto& a, auto& b) { return CompareText(a, b) < 0; });
  std::string sorted;
  for (const auto& word : words) sorted += ToUtf8(word) + " ";
  EXPECT_EQ(sorted, "_x 2 Eier ab apfel Äpfel elan Élan Eton oben Ofen Öl zebra ёлка жук Мир ");
  EXPECT_EQ(CompareText(u"ÉLAN", u"élan"), 0);
  EXPECT_LT(CompareText(u"role", u"rôle"), 0);
  EXPECT_LT(CompareText(u"rôle", u"roles"), 0);
}

TEST(Unicode, Pairs) {
  std::u16string text;
  for (char32_t c : {U'a', U'😀', char32_t(0xFFFF), char32_t(0x10FFFF)}) AppendCodePoint(text, c);
  text += u'\xD83D';
  std::u32string points;
  for (size_t i = 0; i < text.size();) points += NextCodePoint(text, i);
  EXPECT_EQ(points, (std::u32string{U'a', U'😀', 0xFFFF, 0x10FFFF, 0xD83D}));
}

TEST(Locale, HostChangesItsOwnRecord) {
  EXPECT_EQ(HostFormat().monthNames[8], u"September");
  FormatSettings german;
  german.decimalSeparator = u',';
  SetHostFormat(german);
  EXPECT_EQ(HostFormat().decimalSeparator, u',');
  EXPECT_EQ(FixedFormat().decimalSeparator, u'.');
  SetHostFormat({});
}

}  // namespace
}  // namespace vexa
