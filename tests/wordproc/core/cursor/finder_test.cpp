/*
 * Searches a document with the cursor's finder and replaces what it found. Options and attributes
 * are set first; Next and Prev then move the found range, which FoundText, FoundAttr and
 * SetFoundText work on. ReplaceAllW does both for the whole document or up to a limit and returns
 * the number of replacements. The texts use the notation of EditedText, where X is protected once
 * the engine has the matching property.
 */
#include "wordproc/core/cursor/finder.h"

#include <gtest/gtest.h>

#include <ctime>

#include "platform/text/code_pages.h"
#include "support/edited_text.h"
#include "support/growth.h"
#include "wordproc/core/interfaces/selection_attr.h"
#include "wordproc/core/interfaces/stored_attr.h"

namespace vexa {
namespace {

TEST(Finder, FindsEveryMatchOfAPattern) {
  struct Case {
    std::u16string_view text, pattern;
    FindOptions options;
    std::string_view matches;
  };
  // A star takes as little as it can, so a*c finds "abbc" and "ab dc" one after the other. Alone
  // at the end it runs to the end of the paragraph, or stops before a space or before endChar.
  // With endAtWord it may not leave the word. Tags between letters are passed over unless
  // dontIgnoreObjects is set. An empty pattern finds nothing, which also ends the loop below.
  const Case cases[] = {
      {u"xaby|[[AB]]", u"ab", {}, "ab;AB;"},
      {u"ä Ä", u"Ä", {}, "ä;Ä;"},
      {u"ä Ä", u"Ä", {.caseSensitive = true}, "Ä;"},
      {u"cab Ab abc", u"ab", {.wholeWord = true}, "Ab;"},
      {u"abc def", u"a*", {}, "abc def;"},
      {u"abc def", u"a*", {.endAtSpace = true}, "abc;"},
      {u"abc def", u"a*", {.endChar = u'c'}, "ab;"},
      {u"abbc ab dc", u"a*c", {}, "abbc;ab dc;"},
      {u"ab dc abbc", u"a*c", {.endAtWord = true}, "abbc;"},
      {u"{a}b} {c}}", u"{*}}", {}, "{a}b} {c}};"},
      {u"a-b-c", u"a*b*c", {}, "a-b-c;"},
      {u"a<f>b</f>", u"ab", {}, "ab;"},
      {u"a<f>b</f>", u"ab", {.dontIgnoreObjects = true}, ""},
      {u"abc", u"", {}, ""},
  };
  for (const Case& each : cases) {
    EditedText text(each.text);
    TQXTextFinder& finder = text.cursor.Finder();
    finder.options = each.options;
    std::string matches;
    while (finder.Next(each.pattern)) matches += ToUtf8(finder.FoundText()) + ';';
    EXPECT_EQ(matches, each.matches) << ToUtf8(each.text);
  }
}

TEST(Finder, SearchesBackwardsAndUpToALimit) {
  EditedText text(u"abab|[[ab]]");
  TQXTextFinder& finder = text.cursor.Finder();
  std::vector<int> positions;
  for (finder.ToEnd(); finder.Prev(u"ab");) positions.push_back(finder.FoundPosition());
  // Positions count through the whole document, with one for each paragraph end and one each for
  // the table and its row: 4 letters, 1, 1 and 1 put the cell's text at 7.
  EXPECT_EQ(positions, (std::vector{7, 2, 0}));
  // The limit lies behind the third character. The first ab ends at 2 and is replaced, while the
  // second would end at 4.
  finder.SetEndLimit({text.Par(u"abab"), 3});
  EXPECT_EQ(finder.ReplaceAllW(u"ab", u"long"), 1);
}

TEST(Finder, FiltersByAttributesAndKeepsThemInTheReplacement) {
  EditedText text(u"a‹b ab›");
  text.cursor.SelectedTextAttr().IncludeStyle(afsBold);
  TQXTextFinder& finder = text.cursor.Finder();
  // The whole match must be bold. The first ab begins with a plain a and is passed over, so the
  // match at 3 is found. Its replacement takes over the bold style.
  finder.CharAttr().IncludeStyle(afsBold);
  ASSERT_TRUE(finder.Next(u"ab"));
  EXPECT_EQ(finder.FoundPosition(), 3);
  finder.SetFoundText(u"xyz");
  EXPECT_EQ(finder.FoundText(), u"xyz");
  EXPECT_TRUE(finder.FoundAttr().HasAStyle(afsBold));
}

TEST(Finder, ReplacesAsOneStepAndPlacesFollow) {
  struct Case {
    std::u16string_view text, source, dest;
    int count;
    std::string_view result;
  };
  // New text is not searched again, so a can become aa. Letters that source and replacement share
  // at the start or end stay where they are: from "you, hi" to "you, oh my" just hi is exchanged
  // and the field around you survives. A field wholly inside the exchanged part goes, and one that
  // is partly inside keeps its rest. The aX matches without regard to case but is skipped as
  // protected.
  const Case cases[] = {
      {u"aa^a|[[a]]", u"a", u"aa", 4, "aaaa^aa|[[aa]]"},
      {u"ab‹-ab-›ab", u"ab", u"", 3, "‹--›"},
      // Merging would take away what goes into a field.
      {u"a<f>b</f>c<x/>abc^", u"abc", u"1", 2, "1<x/>1^"},
      {u"<f>a</f>b<g>c</g>^", u"abc", u"1", 1, "1^"},
      {u"<f>ab</f>c<g>de</g>^", u"bcd", u"1", 1, "<f>a</f>1<g>e</g>^"},
      {u"to <f>you</f>, hi ^", u"you, hi", u"you, oh my", 1, "to <f>you</f>, oh my ^"},
      {u"to <f>you</f>^", u"to you", u"for you", 1, "for <f>you</f>^"},
      {u"to <f>you</f>^", u"to you", u"to me", 1, "to me^"},
      {u"^ax aX ax", u"ax", u"b", 2, "^b aX b"},
      {u"^abc", u"", u"b", 0, "^abc"},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(ToUtf8(each.text));
    EditedText text(each.text);
    text.engine.SetProtectedProp({ppProtected});
    text.ExpectEdit([&] { EXPECT_EQ(text.cursor.Finder().ReplaceAllW(each.source, each.dest), each.count); },
                    each.result);
  }
}

TEST(Finder, AReplacementOverParagraphsLeavesProtectedTextAlone) {
  for (const auto& [before, after] : {std::pair{u"^ab|x|cd", "^a-d"}, {u"^ab|X|cd", "^ab|X|cd"}}) {
    EditedText text(before);
    text.engine.SetProtectedProp({ppProtected, ppProtectSelectedTextToo});
    TQXTextFinder& finder = text.cursor.Finder();
    finder.Next(u"c");
    // The match is c alone. Moving its start to 1 stretches it back over the middle paragraph to
    // behind a, so the replacement joins three paragraphs, or does nothing if the middle one is
    // protected.
    finder.SetFoundPosition(1);
    text.ExpectEdit([&] { finder.SetFoundText(u"-"); }, after);
    EXPECT_EQ(finder.WasProtected(), before[4] == u'X');
  }
}

// The unit must contain "old" exactly once, because the count is checked against places. The clock
// measures processor time and starts after the document is built, so replacing and undoing count,
// not the building.
double SecondsToReplace(int places, std::u16string_view unit) {
  std::u16string notation;
  for (int i = 0; i < places; ++i) notation += unit;
  EditedText text(notation);
  const std::clock_t start = std::clock();
  EXPECT_EQ(text.cursor.Finder().ReplaceAllW(u"old", u"newer"), places);
  text.document.Undo();
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// Ten times the places would take a hundred times as long if each cost more for the others.
TEST(Finder, ReplacingAndUndoingItTakeTimeInStepWithThePlaces) {
  // The first unit spreads the places over many paragraphs, the second puts them all into one long
  // one, so that both a slow walk over paragraphs and slow edits in a long text would show.
  for (const std::u16string_view unit : {u"an old one|", u"an old one "}) {
    SCOPED_TRACE(ToUtf8(unit));
    // For ten times the places up to 35 times the time is allowed: well above the 10 of steady
    // growth, to bear uneven timing, and well below 100.
    ExpectAtMostTimes(35, 10'000, 100'000, [&](int places) { return SecondsToReplace(places, unit); });
  }
}

}  // namespace
}  // namespace vexa
