/*
 * Deletes text through the cursor, either the selection or the range between two places, and
 * compares the document that is left. EditedText builds a document from a notation and prints it
 * back: ‹ and › bound the selection, ^ is the caret, | parts paragraphs or cells, [[a|b]|[c|d]] is
 * a table with two rows, and <f> and </f> are the tags of a field. ExpectEdit runs the edit and
 * checks it against the expected notation.
 */
#include <gtest/gtest.h>

#include <span>
#include <utility>

#include "platform/text/code_pages.h"
#include "support/edited_text.h"

namespace vexa {
namespace {

using Clearing = std::pair<std::u16string_view, std::string_view>;  // the text before and after

// A new document is made for each case, so none depends on the one before. The trace names the
// failing case by its starting text.
void ExpectClearings(std::span<const Clearing> cases, SelectionClearing how = {}) {
  for (const auto& [before, after] : cases) {
    SCOPED_TRACE(ToUtf8(before));
    EditedText text(before);
    text.ExpectEdit([&] { EXPECT_TRUE(text.cursor.ClearSelection(how)); }, after);
  }
}

TEST(Deletion, TakesTheSelectionOutAsOneStep) {
  // A selection that starts before a table and ends in it, as in a‹b|[[c|d›e], empties c and
  // shortens the second cell to e. If it goes past the table, the table vanishes and a and f join.
  // A tag whose partner lies outside the selection is kept and moved to the edge of the gap, but a
  // selection of nothing except one tag takes the partner too.
  const Clearing cases[] = {
      {u"a‹bc›d", "a^d"},
      {u"a›b|c|d‹e", "a^e"},
      {u"ab‹|›cd", "ab^cd"},
      {u"‹ab|[[c]]|d›", "^"},
      {u"a‹b|[[c|d]]|e›f", "a^f"},
      // Cells are emptied and stay; a table goes only as a whole.
      {u"a‹b|[[c|d›e]|[f|g]]|h", "a^|[[|e]|[f|g]]|h"},
      {u"[[a|b]|[c‹d|e]]|f|g›h", "[[a|b]|[c^|]]|h"},
      {u"a‹b|[[›c]]|d", "a^|[[c]]|d"},
      {u"x|[[‹a|b]]|c›d", "x|^d"},
      {u"[[a‹b[c|d›e|f]|g]]|h", "[[a^e[f]|g]]|h"},
      {u"[[a[b‹c|[[d]]|e›f]]]|g", "[[a[b^f]]]|g"},
      {u"[[a|b‹c]]|d|[[e›f]]", "[[a|b^]]|[[f]]"},
      // Pairs of objects die together or not at all.
      {u"a‹<f>b</f>›c", "a^c"},
      {u"a‹b<f>c›d</f>", "a^<f>d</f>"},
      {u"<f>a‹b|c</f>d|e<g>f›g</g>", "<f>a^</f><g>g</g>"},
      {u"a<f>b|c‹</f>›d", "ab|c^d"},
      {u"<f>a‹b|[[c</f>]]|d›e", "<f>a^</f>e"},
  };
  ExpectClearings(cases);
}

TEST(Deletion, EmptiesSelectedCellsAndRemovesWholeRowsAndTables) {
  // Cells that do not fill a row are emptied, along with paragraphs nested in them such as x. With
  // both cells of a row selected the row goes, and with both rows the table. A field whose end tag
  // was in a removed row loses its start tag as well.
  const Clearing cases[] = {
      {u"[[‹a[x]|b›|c]|[d|e|f]]", "[[^||c]|[d|e|f]]"},
      {u"[[‹a|b›]|[c|d]]", "[[^c|d]]"},
      {u"[[a|b]|[‹c|d›]]", "[[^a|b]]"},
      {u"x|[[‹a|b]|[c|d›]]", "x|^"},
      {u"<f>x|[[‹a</f>|b›]|[c|d]]", "x|[[^c|d]]"},
  };
  ExpectClearings(cases);
}

// Merging would delete it there.
TEST(Deletion, WhatTakesThePlaceStaysOutOfFieldsThatTheTextWasNotWhollyIn) {
  // With makesRoom the caret marks where new text will go. In a<f>‹b</f>c›d it ends up behind
  // </f>, as c was outside the field. In a<f>‹b›</f>c the selection was wholly inside, so the
  // caret stays inside.
  const Clearing cases[] = {
      {u"a<f>‹b</f>c›d", "a<f></f>^d"},
      {u"a‹b<f>c›d</f>", "a^<f>d</f>"},
      {u"<f>a‹b|c</f>d<g>e›f</g>", "<f>a</f>^<g>f</g>"},
      {u"a<f>‹b›</f>c", "a<f>^</f>c"},
      {u"<f>a<g>‹b</g>c›d</f>", "<f>a<g></g>^d</f>"},
  };
  ExpectClearings(cases, {.makesRoom = true});
}

TEST(Deletion, ARangeThatStartsInsideACellKeepsTheTextBeforeIt) {
  // The range runs from behind a to behind e. The cell cd between them is emptied, but a and f
  // stay in their own cells and are not joined.
  EditedText text(u"[[ab|cd]|[e^f|gh]]");
  text.ExpectEdit([&] { text.cursor.ClearTextInbetween(text.Par(u"ab"), 1, text.Par(u"ef"), 1); },
                  "[[a|]|[^f|gh]]");
}

TEST(Deletion, HalfOfAPairIsNotPutBackIntoATableWithoutRows) {
  EditedText text(u"x<f>a</f>|[]|c^");
  // The table has no text to look it up by, so it is reached from the last paragraph.
  TParagraph* last = text.cursor.ActiveParagraph();
  TParagraph* table = last->PrevPar();
  // Position 2 is behind x and <f>, so a and </f> are deleted. The end tag may not go into the
  // empty table, so it moves to the start of the next paragraph.
  text.ExpectEdit([&] { text.cursor.ClearTextInbetween(table->PrevPar(), 2, table, 0); }, "x<f>|[]|</f>c^");
}

TEST(Deletion, CaretAndMarkersStayWithTheirCharacters) {
  // Deleting from ab to hi leaves "abhi". A marker in the deleted part goes to the seam at 2, and
  // the one at the end moves from 3 to 4, because one character before it went and two were put in
  // front.
  EditedText text(u"abc|def|gh^i");
  const int inside = text.cursor.DropMarkerAt(text.Par(u"def"), 1);
  const int behind = text.cursor.DropMarkerAt(text.Par(u"ghi"), 3);
  text.cursor.ClearTextInbetween(text.Par(u"abc"), 2, text.Par(u"ghi"), 1);
  EXPECT_EQ(text.Print(), "abh^i");
  EXPECT_EQ(text.cursor.DropMarkerPosition(inside), 2);
  EXPECT_EQ(text.cursor.DropMarkerPosition(behind), 4);
}

TEST(Deletion, TheJoinedParagraphLooksLikeTheOneWhoseStartIsLeft) {
  // In the first text a is left, so its indent of 100 counts. In the second nothing of ab is left
  // and the joined paragraph takes the 200 of cd.
  for (const auto& [notation, indent] : {std::pair{u"x|a‹b|c›d", 100}, {u"x|‹ab|c›d", 200}}) {
    EditedText text(notation);
    text.Par(u"ab")->SetIndentLeft(100);
    text.Par(u"cd")->SetIndentLeft(200);
    text.cursor.ClearSelection();
    EXPECT_EQ(text.cursor.LastPar()->IndentLeft(), indent);
  }
}

TEST(Deletion, OptionsDecideWhatBecomesOfPairs) {
  EditedText kept(u"a‹b<f>c</f>d›e");
  // With this property the tags stay although the whole field was selected, and just its text
  // goes.
  kept.engine.SetProtectedProp({ppInsertpointKeepStructure});
  kept.ExpectEdit([&] { kept.cursor.ClearSelection(); }, "a^<f></f>e");

  // Half a field is selected here. The option, or overrideProtection below, removes the tag
  // outside the selection too instead of keeping the pair.
  EditedText dropped(u"a‹b<f>c›d|e</f>");
  dropped.engine.SetEditOptionsEx({qxDontPreserveObjectsAgainstDeletion});
  dropped.ExpectEdit([&] { dropped.cursor.ClearSelection(); }, "a^d|e");

  EditedText forced(u"a‹b<f>c›d|e</f>");
  forced.ExpectEdit([&] { forced.cursor.ClearSelection({.overrideProtection = true}); }, "a^d|e");
}

TEST(Deletion, ProtectedTextStays) {
  // X stands for protected text. One protected paragraph in the range is enough to refuse the
  // whole deletion, so b and c stay as well.
  EditedText text(u"a‹b|X|c›d|[[X|e]|[f|g]]");
  text.engine.SetProtectedProp({ppProtected, ppProtectSelectedTextToo});
  const std::string before = text.Fingerprint();
  EXPECT_TRUE(text.cursor.IsSelectionProtected());
  EXPECT_TRUE(text.cursor.ClearSelection().isProtected);
  EXPECT_TRUE(text.cursor.ClearTextInbetween(text.Par(u"ab"), 0, text.Par(u"cd"), 1).isProtected);

  text.cursor.SelectThisRow(false, text.Par(u"e"));
  // The messages of the steps before are thrown away so that those of the refused deletion can be
  // compared. It still reports SelectionDeleted, though the fingerprint shows an unchanged
  // document.
  text.engine.heard.clear();
  EXPECT_FALSE(text.cursor.ClearSelection());
  EXPECT_EQ(text.engine.heard, std::vector{EngineMessage::SelectionDeleted});
  EXPECT_EQ(text.Fingerprint(), before);
  EXPECT_TRUE(text.document.Body()->ActivateUNDO());

  EXPECT_TRUE(text.cursor.ClearSelection({.overrideProtection = true}));
  EXPECT_EQ(PrintBody(text.document), "ab|X|cd|[[f|g]]");
}

TEST(Deletion, CutsOutRowsInATableOfTheirOwnAndLetsGoOfThem) {
  EditedText text(u"[[‹a|b]|[c|d›]|[e|f]]");
  // The returned pointer holds a table of its own with the two rows, while the document keeps the
  // third. The empty result of CheckDocument means that it found nothing wrong in what remains.
  const ParagraphPtr table = text.cursor.GetSelectedParTree();
  ASSERT_TRUE(table);
  EXPECT_EQ(table->RowCount(), 2);
  EXPECT_EQ(text.Print(), "[[^e|f]]");
  EXPECT_EQ(CheckDocument(text.document), "");
}

}  // namespace
}  // namespace vexa
