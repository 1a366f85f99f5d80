/*
 * Sends keys and engine commands to an editor and checks the text, the cursor and the state of the
 * layout afterwards. Keys arrive as characters of a string: "\r" is Enter, "\b" Backspace, "\x7F"
 * Delete and "\f" a page break. The documents use the same kind of notation for input and result,
 * with "^" for the cursor and "‹›" around a selection. Later tests cover deleted pages, footnotes,
 * page references and spelling, where a layout often has to run before the result can be read.
 */
#include <gtest/gtest.h>

#include "platform/text/code_pages.h"
#include "support/edited_in_editor.h"
#include "wordproc/core/pages/page.h"

namespace vexa {
namespace {

TEST(Typing, KeysEditAsOneStep) {
  const struct {
    // Keys without anything left to delete do nothing: in "ab^c" the third Backspace finds the
    // start of the text. An emoji is two UTF-16 units but goes with one key. Backspace at the
    // start of a cell moves into the cell before and joins nothing, which the x typed next makes
    // visible.
    std::u16string_view text, keys;
    std::string_view result;
  } cases[] = {
      {u"x^y", u"ab\rc", "xab|c^y"},
      {u"a‹bc|d›e", u"x", "ax^e"},
      {u"a‹bc›d", u"\b", "a^d"},
      {u"ab^c", u"\b\b\b", "^c"},
      {u"ab|^c", u"\b", "ab^c"},
      {u"a||^c", u"\b", "a|^c"},
      {u"ab^|c", u"\x7F\x7F\x7F", "ab^"},
      {u"a\U0001F600^\U0001F600b", u"\b\x7F", "a^b"},
      {u"a<f>b|c</f>^d", u"\b", "ab|c^d"},
      {u"^<f>b</f>", u"\x7F", "^b"},
      {u"[[^a|b]]", u"\r", "^|[[a|b]]"},
      {u"[[a|b^]]", u"\rx", "[[a|b]]|x^"},
      {u"[[a^b|c]]|d", u"\r", "[[a[^b]|c]]|d"},
      {u"[[a[^b]|c]]|d", u"\b", "[[a^b|c]]|d"},
      {u"[[a|^b]]|c", u"\bx", "[[ax^|b]]|c"},
      {u"a^|[[b]]", u"\x7Fx", "ax^|[[b]]"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(ToUtf8(each.text));
    EditedInEditor text(each.text);
    text.ExpectEdit([&] { text.memo.InputString(each.keys); }, each.result);
  }
}

// A key at a paragraph's edge first removes what is special about that edge. After the page break,
// Delete takes the break and Backspace the alignment, and the two paragraphs are still separate
// after both.
TEST(Typing, KeysTakeAwayBreaksAndFormatsBeforeText) {
  EditedInEditor text(u"ab^cd");
  text.ExpectEdit([&] { text.memo.InputString(u"\f"); }, "ab|^cd");
  EXPECT_EQ(text.editor.PageCount(), 2);
  // Gives the paragraph a format for the later Backspace to remove; Delete from the line before
  // must not be the key that clears it.
  text.Par(u"cd")->SetAlign(1);
  text.cursor.MoveTo(text.Par(u"ab"), 2);
  text.ExpectEdit([&] { text.memo.InputString(u"\x7F"); }, "ab^|cd");
  EXPECT_EQ(text.editor.PageCount(), 1);
  text.cursor.MoveTo(text.Par(u"cd"), 0);
  text.ExpectEdit([&] { text.memo.InputString(u"\b"); }, "ab|^cd");
  EXPECT_EQ(text.Par(u"cd")->Align(), 0);

  EditedInEditor table(u"x|[[a]|[b^]|[c]]|y");
  // Inside a table the break belongs to the row, so the text stays as it was and just the page
  // count changes. A second press takes the break away again.
  table.ExpectEdit([&] { table.memo.InputString(u"\f"); }, "x|[[a]|[b^]|[c]]|y");
  EXPECT_EQ(table.editor.PageCount(), 2);
  table.memo.InputString(u"\f");
  EXPECT_EQ(table.editor.PageCount(), 1);

  EditedInEditor framed(u"[[a^b]]");
  // The border belongs to the cell. A paragraph that Enter makes inside it must not draw the frame
  // a second time.
  framed.Par(u"ab")->ASet(attr::BorderFlags, 15);
  framed.ExpectEdit([&] { framed.memo.InputString(u"\r"); }, "[[a[^b]]]");
  EXPECT_FALSE(framed.Par(u"b")->AGet(attr::BorderFlags));

  EditedInEditor list(u"a|^");
  TParagraph& item = *list.cursor.ActiveParagraph();
  // The number hangs: its line starts at 720 - 360 = 360. Enter on an empty item ends the list,
  // and the paragraph then keeps 360 as its left indent, where the number stood.
  item.SetProperty(attr::NumberStyle, 1)
      .SetProperty(attr::IndentLeft, 720)
      .SetProperty(attr::IndentFirst, -360);
  list.ExpectEdit([&] { list.memo.InputString(u"\r"); }, "a||^");
  EXPECT_FALSE(list.Par(u"a")->NextPar()->AGet(attr::NumberStyle));
  EXPECT_EQ(list.Par(u"a")->NextPar()->IndentLeft(), 360);
}

// Refused input must leave the cursor in place as well as the text. Both modes are tried, because
// overwriting also deletes characters.
TEST(Typing, RefusedTextMovesNothing) {
  for (const bool inserting : {true, false}) {
    EditedInEditor text(u"a^b|c");
    text.Par(u"ab")->SetParProtected(true);
    text.editor.SetProtectedProp({ppParProtected, ppProtectSelectedTextToo});
    text.editor.SetInserting(inserting);
    // The string mixes text, Enter and Delete, so a single kind of key that ignores the protection
    // would already show in the printed text.
    text.memo.InputString(u"long text\r\x7F");
    text.memo.InsertWideString(u"more");
    EXPECT_EQ(text.Print(), "a^b|c");
  }
  EditedInEditor form(u"a<e>b^</e>c");
  form.editor.SetFormCompletion(true);
  form.memo.OnEditFieldCheckInputString = [](TQXTextObj&, std::u16string& input, bool& abort) {
    // Refuses one exact input and lets others pass; InputString then reports the refusal by
    // returning false.
    abort = input == u"no";
  };
  EXPECT_FALSE(form.memo.InputString(u"no"));
  // Delete at the end of the field must not reach c. Of the four Backspaces the first removes b
  // and the others stop at the start of the field, so a remains and "yes" lands inside.
  form.memo.InputString(u"\x7F\b\b\b\byes");
  EXPECT_EQ(form.Print(), "a<e>yes^</e>c");
}

TEST(Typing, OverwritingLeavesObjectsAndSkippedInputIsDropped) {
  EditedInEditor text(u"^ab<f>c</f>");
  text.editor.SetInserting(false);
  // The first two characters, 1 and 2, are dropped. Then 3 and 4 replace a and b, and 5 is
  // inserted before the field instead of overwriting it.
  text.memo.typing.ignoreNextXChars = 2;
  text.ExpectEdit([&] { text.memo.InputString(u"12345"); }, "345^<f>c</f>");

  // One typed character replaces the whole emoji; replacing a single UTF-16 unit would leave half
  // of a surrogate pair.
  EditedInEditor emoji(u"^\U0001F600b");
  emoji.editor.SetInserting(false);
  emoji.ExpectEdit([&] { emoji.memo.InputString(u"a"); }, "a^b");
}

TEST(Typing, APageIsDeleted) {
  auto editor = EditorWith(R"(a{\*\bkmkstart m}\par\page b{\*\bkmkend m}\par c\par\page d)");
  // Pages are found by index, so the layout must exist before one can be deleted. The index counts
  // from 0: page 1 holds b and c.
  editor->ReformatAll();
  editor->Memo()->DeletePage(1);
  // The bookmark began on the page before, so its end is kept, in a paragraph that is otherwise
  // empty.
  EXPECT_EQ(BodyOf(*editor), "a<m>|</m>|d");
  editor = EditorWith(R"(a\par b)");
  editor->ReformatAll();
  editor->Memo()->DeletePage(0);
  EXPECT_EQ(BodyOf(*editor), "");
  editor = EditorWith(R"(\trowd\clvmgf\cellx1000\cellx2000\intbl a\cell b\cell\row)"
                      R"(\trowd\clvmrg\cellx1000\cellx2000\intbl\cell c\cell\row\pard\page d)");
  editor->ReformatAll();
  editor->Memo()->DeletePage(0);
  EXPECT_EQ(BodyOf(*editor), "d");
  // What is left of a section stays one.
  editor = EditorWith(R"(a\par\sect\sectd\lndscpsxn\pgwsxn16000\pghsxn9000 b\par\page c)");
  editor->ReformatAll();
  editor->Memo()->DeletePage(1);
  EXPECT_EQ(BodyOf(*editor), "a|c");
  // The page of c is now at index 1 and still has the width of its landscape section, although
  // that section's first page is gone.
  EXPECT_EQ(editor->Memo()->GetPaintPageWH(1).cx, 16000);
}

// Typing should lay out just what it touches. The needReformat flag has to stay false, while line
// lengths and the line numbers of later paragraphs must already be right.
TEST(Typing, CharactersNeedNoWholeLayout) {
  EditedInEditor text(u"one^ two|three");
  text.memo.InputString(u"s");
  text.editor.InputString(u"t");
  EXPECT_FALSE(text.document.RTFEngineParams.needReformat);
  // The s and the t make "onest two", nine characters, without a layout having been asked for.
  EXPECT_EQ(text.Par(u"one")->LineLength(0), 9);
  // Enough text to wrap over several lines, so that the following paragraph has to move down.
  text.memo.InputString(std::u16string(200, u'w'));
  EXPECT_FALSE(text.document.RTFEngineParams.needReformat);
  EXPECT_TRUE(text.document.state.lastReformatWasSpeedReformat);
  EXPECT_GT(text.Par(u"one")->LineCount(), 2);
  EXPECT_EQ(text.Par(u"three")->LineStartNr(), text.Par(u"one")->LineCount());

  const int linesBefore = text.Par(u"three")->LineStartNr();
  text.cursor.MoveTo(text.Par(u"one"), text.Par(u"one")->CharCount());
  for (const char16_t* key : {u"\r", u"a", u"\t", u"\r"}) {
    text.memo.InputString(key);
    EXPECT_FALSE(text.document.RTFEngineParams.needReformat);
  }
  // Two of the four keys are Enter and add a line each. The letter and the tab share the first new
  // line.
  EXPECT_EQ(text.Par(u"three")->LineStartNr(), linesBefore + 2);
}

TEST(EngineCommands, FootnotesAndJoinedTables) {
  EditedInEditor text(u"a^|[[b]]|[[c]]|[[d]]|e");
  // The result counts the joins and not the tables: three tables become one in 2 steps.
  text.ExpectEdit([&] { EXPECT_EQ(text.memo.CombineAdjacentTables(nullptr, false), 2); },
                  "a^|[[b]|[c]|[d]]|e");
  text.memo.InputFootnote(u"first", {});
  // The first footnote left the cursor in the body, so this one follows it there. From here on the
  // cursor is inside the second footnote, which the checks of its text and style and the refused
  // nested footnote depend on.
  text.memo.InputFootnote(u"second", {qxPlaceCursorInFootnote, qxCreateNumberInFootnote});
  EXPECT_EQ(PrintBody(text.document), "a<FOOT_1/><FOOT_2/>|[[b]|[c]|[d]]|e");
  // The symbol comes from qxCreateNumberInFootnote; without that option the note would hold just
  // its text.
  EXPECT_EQ(PrintBlock(*text.cursor.RTFData()), "<SYMBOL/>second");
  EXPECT_EQ(text.editor.ActiveStyleName(), u"footnote");
  EXPECT_EQ(text.document.Body()->GetAPage(0)->BottomLineCount(), 2);
  EXPECT_FALSE(text.memo.InputFootnote(u"in a footnote", {}));
}

TEST(EngineCommands, AFootnoteLooksAsThoseOfAWordProcessor) {
  EditedInEditor text(u"a");
  // When the document has a style of this name, it is used in place of the "footnote" style that
  // the test above gets.
  text.document.RTFProps()->ParStyles().AddFor(text.document.DocumentBit(), u"footnote text");
  text.memo.InputFootnote(u"", {qxPlaceCursorInFootnote});
  EXPECT_EQ(text.editor.ActiveStyleName(), u"footnote text");
}

TEST(EngineCommands, ExternPagesAreTriedNewestFirstAndLeaveNoTrace) {
  EditedInEditor text(u"a");
  // Both references ask for the same page, so the order in which they were added decides which one
  // is used.
  const auto* older = text.memo.ExternPageRefAdd(qxFirstPage, 0, 1, nullptr, new TObject);
  const auto* newer = text.memo.ExternPageRefAdd(qxFirstPage, 0, 1, nullptr, new TObject);
  text.editor.ReformatAll();
  EXPECT_EQ(text.memo.PaintPage(0)->watermarkRef, newer->watermarkRef);
  text.memo.ExternPageRefDelete(newer);
  // No layout runs after the deletion. The page must drop the pointer at once, as it would
  // otherwise refer to a deleted object; it does not yet turn to the older reference.
  EXPECT_EQ(text.memo.PaintPage(0)->watermarkRef, nullptr);
  EXPECT_EQ(text.memo.externPageRefs.at(0).get(), older);
}

TEST(Spelling, WordsAreMarkedReplacedAndIgnored) {
  EditedInEditor text(u"teh bad badge^");
  text.memo.OnSpellCheckWord = [](std::u16string& word, TSpellCheckResult& result, TSpellCheckHyphen&,
                                  TParagraph&, int) {
    // The checker answers through its reference parameters. Testing the beginning catches both
    // "bad" and "badge", which lets the test tell ignoring one word from ignoring a beginning.
    if (word.starts_with(u"bad")) result = {spMisSpelled};
    if (word == u"teh") result = {spReplaceWord}, word = u"these";
  };
  EXPECT_FALSE(text.editor.StartSpellCheck(qxStartSpellAsYouGo));
  EXPECT_EQ(text.Print(), "these bad badge^");
  const auto marked = [&](int pos) { return (text.cursor.FirstPar()->CharAttr(pos) & kCharMisspelled) != 0; };
  // The replacement is two letters longer, so "bad" now starts at 6 and "badge" at 10.
  EXPECT_TRUE(!marked(0) && marked(6) && marked(10));
  // Given in capitals, it still clears the mark of "bad", while "badge" keeps its own.
  text.editor.Spell_IgnoreWord(u"BAD", true);
  EXPECT_TRUE(!marked(6) && marked(10));

  text.memo.InputString(u" bad");
  text.editor.UpdateLayout();
  EXPECT_FALSE(marked(16));  // it is still being typed
  // Ends the wait for the word at the cursor, which then gets its mark at position 16.
  text.memo.CompleteSpellCheck();
  EXPECT_TRUE(marked(16));

  text.editor.Spell_FromStart();
  text.editor.Spell_GetNextWord();
  // The first call stopped at "these", so this is the second word. Being ignored doesn't keep it
  // out of the walk, and the replacement changes this one place and leaves the "bad" at the end.
  EXPECT_EQ(text.editor.Spell_GetNextWord(), u"bad");
  text.editor.Spell_ReplaceWord(u"good");
  EXPECT_EQ(text.Print(), "these good^ badge bad");
}

}  // namespace
}  // namespace vexa
