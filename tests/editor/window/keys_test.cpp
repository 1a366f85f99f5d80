#include "support/shown_editor.h"

namespace vexa {
namespace {

TEST(WindowKeys, TypingDeletingUndoAndRedo) {
  ShownEditor s("");
  s.window.Type(u"Hello worlx\bd\rNext \U0001F600");
  EXPECT_EQ(s.Body(), "Hello world|Next \U0001F600");
  EXPECT_TRUE(s.editor.Modified());
  while (s.editor.CanUndo()) s.window.Press('Z', {ssCtrl});
  EXPECT_EQ(s.Body(), "");
  while (s.editor.CanRedo()) s.window.Press('Y', {ssCtrl});
  EXPECT_EQ(s.Body(), "Hello world|Next \U0001F600");
}

TEST(WindowKeys, EachKeyDoesItsWork) {
  using Keys = std::vector<std::pair<int, TShiftState>>;
  const struct {
    Keys keys;
    const char* then;  // after an X is typed
  } cases[] = {
      {{}, "one Xtwo three|four"},
      {{{kKeyEnd, {}}}, "one two threeX|four"},
      {{{kKeyHome, {}}, {kKeyDown, {}}}, "one two three|Xfour"},
      {{{kKeyEnd, {ssCtrl}}, {kKeyLeft, {}}}, "one two three|fouXr"},
      {{{kKeyRight, {ssCtrl}}}, "one two Xthree|four"},
      {{{kKeyEnd, {ssShift}}}, "one X|four"},
      {{{kKeyEnd, {ssCtrl, ssShift}}}, "one X"},
      {{{kKeyHome, {}}, {kKeyEnd, {ssCtrl, ssShift}}}, "X"},
      {{{kKeyUp, {ssShift}}}, "Xtwo three|four"},
      {{{'A', {ssCtrl}}}, "X"},
      {{{kKeyEnd, {ssShift}}, {kKeyEscape, {}}}, "one two threeX|four"},
      {{{kKeyDelete, {}}}, "one Xwo three|four"},
      {{{kKeyDelete, {ssCtrl}}}, "one Xthree|four"},
      {{{kKeyBackspace, {ssCtrl}}}, "Xtwo three|four"},
      {{{kKeyBackspace, {ssCtrl}}, {kKeyBackspace, {ssCtrl}}}, "Xtwo three|four"},
      {{{kKeyBackspace, {ssCtrl}}, {kKeyBackspace, {ssAlt}}}, "one Xtwo three|four"},
      {{{kKeyDown, {}}, {kKeyHome, {}}, {kKeyBackspace, {ssCtrl}}}, "one two threeXfour"},
      {{{kKeyInsert, {}}}, "one Xwo three|four"},
      {{{kKeyTab, {}}}, "one \tXtwo three|four"},
      {{{kKeyReturn, {}}}, "one |Xtwo three|four"},
      {{{kKeyReturn, {ssShift}}}, "one \nXtwo three|four"},
      {{{kKeySpace, {ssCtrl, ssShift}}}, "one \u00A0Xtwo three|four"},
      {{{kKeyHome, {ssShift}}, {'X', {ssCtrl}}, {kKeyEnd, {ssCtrl}}, {'V', {ssCtrl}}}, "two three|fourone X"},
      {{{kKeyHome, {ssShift}}, {kKeyInsert, {ssCtrl}}, {kKeyHome, {}}, {kKeyInsert, {ssShift}}},
       "one Xone two three|four"},
  };
  for (const auto& [keys, then] : cases) {
    ShownEditor s(R"(one two three\par four)", {200, 100});
    s.editor.SetCPPosition(4);
    for (const auto& [key, modifiers] : keys) s.window.Press(key, modifiers);
    s.window.Type(u"X");
    EXPECT_EQ(s.Body(), then);
  }
}

TEST(WindowKeys, OverlappingKeysActOnce) {
  ShownEditor s("ab");
  s.window.KeyDown(kKeyReturn);
  s.window.KeyDown(kKeyRight);
  s.window.KeyUp(kKeyReturn);
  s.window.KeyUp(kKeyRight);
  s.window.Type(u"X");
  EXPECT_EQ(s.Body(), "|aXb");
}

TEST(WindowKeys, TabWalksThroughCellsAndLevels) {
  ShownEditor s(kTwoByTwo);
  s.editor.SetEditOptions(s.editor.EditOptions() | TQXEditOptions{qxAutoInsertRow});
  s.window.Type(u"\tB\t\t");
  EXPECT_EQ(s.editor.GetCell(0, 1)->Text(), u"B");
  EXPECT_EQ(s.editor.TableRowCount(), 2);
  s.window.Type(u"\t");
  EXPECT_EQ(s.editor.TableRowCount(), 3);

  ShownEditor page("");
  page.editor.LoadFromString("<table><tr><td>a<td><p>b</p></table>", u"HTML");
  ASSERT_TRUE(page.editor.MoveToTable({}));
  page.window.Type(u"\tB");
  EXPECT_EQ(page.Body(), "[[a|B]]");

  ShownEditor list("item");
  list.editor.FirstPar()->SetNumberingLevel(1);
  list.window.Type(u"\t\t");
  list.window.Press(kKeyTab, {ssShift});
  EXPECT_EQ(list.editor.FirstPar()->NumberingLevel(), 2);
  EXPECT_EQ(list.Body(), "item");
}

TEST(WindowKeys, AddressesBecomeLinks) {
  const std::pair<std::u16string, std::u16string> cases[] = {{u"see www.a.org now", u"www.a.org"},
                                                             {u"HTTP://a.org/b, and", u"HTTP://a.org/b"},
                                                             {u"to me@a.org. Then", u"mailto:me@a.org"}};
  for (const auto& [typed, address] : cases) {
    ShownEditor s("", {200, 100});
    s.editor.SetEditOptions(s.editor.EditOptions() | TQXEditOptions{qxAutoDetectHyperlinks});
    s.window.Type(typed);
    EXPECT_EQ(CheckDocument(*s.editor.RTFData()), "");
    EXPECT_EQ(s.editor.FirstPar()->Text(), typed);
    const TQXTextObjList links = s.editor.CodeListTags(qxobjHyperlink, kAllCodeNames, true);
    ASSERT_EQ(links.Count(), 1);
    EXPECT_EQ(links.First()->Source(), address);
  }
}

TEST(WindowKeys, TheHostReplacesACompletedWord) {
  ShownEditor s("", {200, 100});
  s.editor.inputEvents.AfterCompleteWordEvent = [&](char16_t&) {
    if (s.editor.CPWord() == u"teh") s.editor.SetCPWord(u"the");
  };
  s.window.Type(u"teh end, hello worlds\b");
  EXPECT_EQ(s.Body(), "the end, hello world");
  EXPECT_EQ(s.editor.GetHistoryChars(-40), u"world");
  EXPECT_EQ(s.editor.GetHistoryChars(7), u"o world");
}

TEST(WindowKeys, AnInputMethodGivesItsTextOnce) {
  ShownEditor s("x");
  s.window.keyboardLanguage = 0x411;
  s.window.Compose(u"日本");
  EXPECT_EQ(s.Body(), "日本x");
  EXPECT_EQ(s.window.Composition().fontHeight, -16);

  s.window.keyboardLanguage = 0x409;
  s.window.Send([](WindowInput& input) {
    input.CompositionStarts();
    input.CompositionGrows(u"\U0001F600");
    input.CompositionGrows(u"\U0001F600\U0001F680");
    input.CompositionEnds(u"\U0001F600\U0001F680");
  });
  EXPECT_EQ(s.editor.TextObjects()->ObjCount(), 2);
}

TEST(WindowKeys, AReadOnlyEditorOnlyCopies) {
  ShownEditor s("one two");
  s.editor.SetReadonly(true);
  SetClipboard({});
  s.window.Press(kKeyEnd);
  s.window.Press(kKeyBackspace, {ssCtrl});
  s.window.Press(kKeyHome, {ssShift});
  s.window.Send([](WindowInput& input) { input.Command(EditCommand::Clear); });
  s.window.Press('X', {ssCtrl});
  EXPECT_TRUE(GetClipboard()->empty());
  s.window.Press('C', {ssCtrl});
  EXPECT_FALSE(GetClipboard()->empty());
  EXPECT_EQ(s.Body(), "one two");
  EXPECT_FALSE(s.editor.Modified());
}

}  // namespace
}  // namespace vexa
