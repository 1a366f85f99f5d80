#include "wordproc/core/basics/field_words.h"

#include <gtest/gtest.h>

namespace vexa {
namespace {

std::u16string Lines(std::u16string_view instruction) {
  const TQXWordCommands words(instruction);
  std::u16string lines;
  for (int i = 0; i < words.Count(); ++i) lines += words.Line(i) + u";";
  return lines;
}

TEST(FieldWords, NamesThatAreKnownAreWrittenInCapitals) {
  const std::pair<std::u16string_view, std::u16string_view> cases[] = {
      {u" page ", u"PAGE"},
      {u"Page\\* MERGEFORMAT", u"PAGE \\* MERGEFORMAT"},
      {u"MergeField Name\\* MERGEFORMAT", u"MERGEFIELD Name \\* MERGEFORMAT"},
      {u"MergeField Name", u"MERGEFIELD Name"},
      {u"hyperlink\"x\"", u"HYPERLINK \"x\""},
      {u"customer x", u"customer x"},
      {u"", u""}};
  for (const auto& [written, known] : cases) EXPECT_EQ(CanonicalInstruction(written), known);
}

TEST(FieldWords, Splitting) {
  struct Case {
    std::u16string_view instruction, lines;
  };
  for (const Case& c : std::initializer_list<Case>{
           {u"SYMBOL 65 \\f Symbol \\s 12", u"SYMBOL;65;f=Symbol;s=12;"},
           {u"TOC \\o \"1-3\" \\h", u"TOC;o=1-3;h;"},
           {u"TOC \\h \\z \\f Symbol", u"TOC;h;z;f=Symbol;"},
           {u"\\* MERGEFORMAT", u"*=MERGEFORMAT;"},
           {u"  A\t\"b c", u"A;b c;"},
           {u"\\f\"x\" \"\" \\", u"f=x;"},
           {u"", u""},
       })
    EXPECT_EQ(Lines(c.instruction), c.lines);
}

TEST(FieldWords, NumbersAndSymbols) {
  struct Case {
    std::u16string_view instruction;
    int number;
    std::u16string_view symbol;
  };
  for (const Case& c : std::initializer_list<Case>{
           {u"SYMBOL 65 66", 65, u"A"},
           {u"SYMBOL 0x41", 65, u"A"},
           {u"SYMBOL 150 \\a", 150, u"\u2013"},
           {u"SYMBOL -3", -3, u""},
           {u"SYMBOL 128512 \\s 12", 128512, u"\U0001F600"},
           {u"SYMBOL \\s 12", 0, u""},
           {u"", 0, u""},
       }) {
    const TQXWordCommands words(c.instruction);
    EXPECT_EQ(words.GetNumber(), c.number);
    EXPECT_EQ(words.GetSymbol(), c.symbol);
  }
}

TEST(FieldWords, Values) {
  const TQXWordCommands words(u"SYMBOL 65 \\f Symbol \\s 12.5 \\t twelve =x");
  EXPECT_EQ(words.GetValue(u"F"), u"Symbol");
  EXPECT_EQ(words.GetValue(u"z"), u"");
  EXPECT_EQ(words.GetValue(u""), u"");
  EXPECT_EQ(words.GetValueF(u"s"), 12.5f);
  EXPECT_EQ(words.GetValueF(u"t"), 0);
  EXPECT_EQ(words.GetValueF(u"z"), 0);
}

TEST(FieldWords, ModifiersOfEmojis) {
  EXPECT_EQ(TQXWordCommands::GetSymbolModifier(0, nullptr, false), u"");
  EXPECT_EQ(TQXWordCommands::GetSymbolModifier(3, nullptr, false), u"\U0001F3FD");
  EXPECT_EQ(TQXWordCommands::GetSymbolModifier(0x101, nullptr, false), u"\U0001F3FB\u200D\u2640\uFE0F");
  EXPECT_EQ(TQXWordCommands::GetSymbolModifier(0x200, nullptr, false), u"\u200D\u2642\uFE0F");
  TStringList more;
  EXPECT_EQ(TQXWordCommands::GetSymbolModifier(0, &more, false), u"");
  more.Add(u"129456");  // red hair
  more.Add(u"none");
  EXPECT_EQ(TQXWordCommands::GetSymbolModifier(2, &more, false), u"\U0001F3FC\u200D\U0001F9B0\uFE0F");
  EXPECT_EQ(TQXWordCommands::GetSymbolModifier(2, &more, true), u"\U0001F3FC\uFE0F");
}

}  // namespace
}  // namespace vexa
