/*
 * Selects text, cells, fields, words and objects and reads the selection back. A selection has a
 * fixed end, printed as ‹, and an end that moves with the caret, printed as ›, so it may run
 * backwards. Within text it is a run of characters; across cells it becomes a rectangle of whole
 * cells. SelectFromHere sets the fixed end and SelectToHere the moving one, so they are called in
 * that order.
 */
#include <gtest/gtest.h>

#include "platform/text/code_pages.h"
#include "support/edited_text.h"

namespace vexa {
namespace {

// The texts of the cells must be one character long, because their total length is compared with
// the number of selected cells.
std::u16string SelectedCellsOf(const EditedText& text) {
  std::u16string cells;
  for (const TParagraph* cell : text.cursor.GetSelectedCells()) cells += cell->Text();
  EXPECT_EQ(text.cursor.ParBlockCount(), std::ssize(cells));
  return cells;
}

TEST(Selection, KnowsItsEndsInTextOrder) {
  EditedText text(u"a›b|c\u2013|<x/>d‹e");
  EXPECT_TRUE(text.cursor.BlockReverse());
  EXPECT_EQ(text.cursor.SelStart(), 1);
  // The length counts b, a paragraph end, c, the dash, another end, the object and d: seven.
  // GetSelText turns the dash into a plain one and the object into code 1, while GetSelTextW keeps
  // the dash and leaves the object out.
  EXPECT_EQ(text.cursor.SelLength(), 7);
  EXPECT_EQ(text.cursor.GetSelPosLen()->len, 7);
  EXPECT_EQ(text.cursor.GetSelText(), u"b\rc-\r\1d");
  EXPECT_EQ(text.cursor.GetSelTextW(), u"b\rc\u2013\rd");
  EXPECT_TRUE(text.cursor.IsTextSelected(text.Par(u"c"), 0));
  // Position 2 is e, just behind the selection, so the end itself does not belong to it.
  EXPECT_FALSE(text.cursor.IsTextSelected(text.Par(u"d"), 2));
  // The end that is later in the text moves, although the selection was made backwards: d drops
  // out.
  text.cursor.SelectionExtend(-1);
  EXPECT_EQ(text.cursor.GetSelTextW(), u"b\rc\u2013\r");

  text.engine.heard.clear();
  EXPECT_TRUE(text.cursor.HideSelection());
  EXPECT_EQ(text.engine.heard, (std::vector{EngineMessage::Repaint, EngineMessage::SelectionChanged}));
  EXPECT_FALSE(text.Par(u"c")->Has(paprIsSelected));
}

TEST(Selection, IsSetByPositionsAndMarkers) {
  EditedText text(u"abc|def");
  // Start and length together exceed the range of int, so the end must be cut to the text without
  // overflow.
  EXPECT_TRUE(text.cursor.SetSelPosLen(2, INT32_MAX - 1));
  EXPECT_EQ(text.Print(), "ab‹c|def›");
  // A length of 0 sets just the caret and answers false, as nothing is selected.
  EXPECT_FALSE(text.cursor.SetSelPosLen(5, 0));
  EXPECT_EQ(text.Print(), "abc|d^ef");
  const int from = text.cursor.DropMarkerAt(text.Par(u"a"), 1);
  EXPECT_TRUE(text.cursor.SelectMarker(from, text.cursor.DropMarker()));
  EXPECT_EQ(text.cursor.GetSelTextW(), u"bc\rd");
  text.cursor.SelectAll(text.document.Body());
  EXPECT_EQ(text.Print(), "‹abc|def›");
  text.engine.SetEditOptionsEx({qxDisableSelection});
  EXPECT_FALSE(text.cursor.SetSelPosLen(0, 1));
}

TEST(Selection, AcrossCellsIsARectangle) {
  EditedText text(u"[[a|‹b|c]|[d|e|f]|[g›|h|i]]");
  // The corners are b in the second column and g in the first, so the first two columns of the
  // three rows are selected.
  EXPECT_EQ(SelectedCellsOf(text), u"abdegh");
  EXPECT_EQ(text.cursor.SelectionContents(), TQXSelectionContents{qxSelTableCells});
  text.cursor.SelectThisRow();
  // The true extends the selection from the row of g, where the caret was, up to the row of d.
  // Without it the row would replace the selection.
  text.cursor.SelectThisRow(true, text.Par(u"d"));
  EXPECT_EQ(SelectedCellsOf(text), u"defghi");
  text.cursor.SelectThisColumn(false, text.Par(u"c"));
  EXPECT_EQ(SelectedCellsOf(text), u"cfi");
  // Continuing with toggle takes f out again, because it was selected already. This leaves a gap
  // in the column.
  text.cursor.SelectCell(text.Par(u"f"), {.continueSelection = true, .toggleSelection = true});
  EXPECT_EQ(SelectedCellsOf(text), u"ci");
  text.cursor.SelectThisTable();
  EXPECT_EQ(text.cursor.SelectionContents(),
            (TQXSelectionContents{qxSelTableCells, qxSelCompleteTable, qxSelCompleteTableRow}));
}

TEST(Selection, OfCellsGoesByTheirWidths) {
  EditedText text(u"[[a|b|c]|[d|e]|[f|g|h]]");
  for (const char16_t name : std::u16string_view(u"abcefgh"))
    text.Par({&name, 1})->ASet(attr::COLWIDTH, 1000);
  // The double width of d makes it reach under a and b. The span from b to g runs from 1000 to
  // 2000, which d overlaps but e, beginning at 2000, does not.
  text.Par(u"d")->ASet(attr::COLWIDTH, 2000);
  text.cursor.SelectFromHere(text.Par(u"b"), 0);
  text.cursor.SelectToHere(text.Par(u"g"), 0);
  EXPECT_EQ(SelectedCellsOf(text), u"bdg");
}

TEST(Selection, OfCellsGivesAllTheirParagraphs) {
  EditedText text(u"[[‹a[b|c]|d›|e]|[f]]");
  EXPECT_EQ(text.cursor.GetSelTextW(), u"a\rb\rc\rd");
  int rows = 0;
  text.cursor.CallForSelectedText(
      {.options = {qxReportParentRows}, .paragraph = [&](TParagraph& par, bool, int, int, bool&) {
         rows += par.ParagraphType() == qxIsTableRow;
       }});
  // Several paragraphs of the row are selected, but the row is reported once and not for each of
  // them.
  EXPECT_EQ(rows, 1);
}

TEST(Selection, MayBeConfinedToItsCell) {
  EditedText text(u"[[a^b[c]|d]]");
  text.engine.SetEditOptionsEx2({qxOnlySelectInSameCell});
  // The target is in another cell, so the end stops at the last paragraph of the first cell, the
  // nested c.
  text.cursor.SelectToHere(text.Par(u"d"), 1);
  EXPECT_EQ(text.Print(), "[[a‹b[c›]|d]]");
}

TEST(Selection, TakesAndGivesUpFieldsAsAWhole) {
  EditedText text(u"^a<f>bc</f>d");
  text.cursor.SetSelectText(true);
  // In selecting mode the second step meets the start tag and takes the whole field, so that no
  // half of a pair is selected. One step back gives the whole field up again.
  text.cursor.MoveNext(2);
  EXPECT_EQ(text.Print(), "‹a<f>bc</f>›d");
  text.cursor.MoveBack();
  EXPECT_EQ(text.Print(), "‹a›<f>bc</f>d");

  text.cursor.HideSelection();
  text.cursor.MoveNext(2);
  // This takes the text between the tags and leaves the tags out.
  EXPECT_TRUE(text.cursor.SelectThisField());
  EXPECT_EQ(text.Print(), "a<f>‹bc›</f>d");
}

TEST(Selection, SnapsToWordsUnderTheMouse) {
  EditedText text(u"one two three");
  TParagraph* par = text.Par(u"one");
  const auto dragTo = [&](int pos) {
    text.cursor.SelectToHere(par, pos, {.mouseMove = true});
    return text.Print();
  };
  // Within the first word the ends are exact. At 10 the drag has reached the third word, so both
  // ends snap to whole words. Going back to 9 makes the moving end exact, and back in the first
  // word the start returns to 1. Backwards from 10, the fixed end snaps to the end of three.
  text.cursor.SelectFromHere(par, 1);
  EXPECT_EQ(dragTo(2), "o‹n›e two three");
  EXPECT_EQ(dragTo(10), "‹one two three›");
  EXPECT_EQ(dragTo(9), "‹one two t›hree");
  EXPECT_EQ(dragTo(2), "o‹n›e two three");
  text.cursor.SelectFromHere(par, 10);
  EXPECT_EQ(dragTo(5), "one ›two three‹");
}

TEST(Selection, OfAWordKnowsBracketsAndFields) {
  // Behind a comma the word is "a,b", but in front of a it ends at the comma. At a bracket the
  // text up to its partner is taken, with inner pairs counted. A field is taken whole, even with a
  // space in it.
  const std::pair<std::u16string_view, std::string_view> cases[] = {
      {u"x a,^b y", "x ‹a,b› y"},         {u"^a,b", "‹a›,b"},
      {u"f^(a(b)c)", "f‹(a(b)c)›"},       {u"f(a(b)c^)", "f‹(a(b)c)›"},
      {u"a^<f>b c</f>", "a‹<f>b c</f>›"}, {u"a ^ b", "a ‹ ›b"},
  };
  for (const auto& [before, after] : cases) {
    EditedText text(before);
    text.cursor.SelectWord(text.cursor.ActiveParagraph(), text.cursor.ActivePosInPar());
    EXPECT_EQ(text.Print(), after);
  }
}

TEST(Selection, OfAWordGrowsToSentenceParagraphAndCell) {
  EditedText text(u"[[No! It is 1.5 m. Yes|b]]");
  // Repeating the call at the same place widens the selection: word, sentence, paragraph. The dot
  // in 1.5 does not end the sentence, as the whole of "It is 1.5 m. " is expected.
  for (const std::u16string_view expected : {u"is", u"It is 1.5 m. ", u"No! It is 1.5 m. Yes"}) {
    EXPECT_TRUE(text.cursor.SelectWord(text.Par(u"No"), 7, true));
    EXPECT_EQ(text.cursor.GetSelTextW(), expected);
  }
  EXPECT_FALSE(text.cursor.SelectWord(text.Par(u"No"), 7, true));
  // The last call selects the cell as a block, though its answer is false.
  EXPECT_EQ(text.cursor.ParBlockCount(), 1);
}

TEST(Selection, ForgetsAnObjectThatDies) {
  EditedText text(u"<x/><y/>a<f>b</f>");
  TParagraph* par = text.Par(u"a");
  text.cursor.SetSelectedObject(par->GetObjectRef(0));
  // The selected object is deleted here, so the cursor must drop its reference before the next one
  // is set. The field then moves up to position 2, and selecting its start tag selects the whole
  // field.
  par->DeleteChar(0);
  text.cursor.SetSelectedObject(par->GetObjectRef(2));
  EXPECT_EQ(text.Print(), "<y/>a‹<f>b</f>›");
  EXPECT_EQ(text.cursor.SelectedObject(), par->GetObjectRef(2));
}

}  // namespace
}  // namespace vexa
