/*
 * Moves the cursor through paragraphs, lines, cells, form fields, text boxes and other blocks, and
 * follows markers through edits. A move answers whether it took place, and the printed notation
 * shows the caret as ^. Up and down need lines, so LayOutInLines gives paragraphs a simple layout
 * by hand where the column matters. Callbacks of the engine, the document or an edit link can
 * refuse a move, and the caret then stays.
 */
#include <gtest/gtest.h>

#include "platform/text/code_pages.h"
#include "support/edited_text.h"
#include "wordproc/core/paragraph/paragraph_object.h"

namespace vexa {
namespace {

// Lines of the given length, with characters 10 units wide.
void LayOutInLines(TParagraph& par, int length) {
  // The last line gets what is left: eight characters at length 5 make lines of 5 and 3.
  for (int start = 0; start < par.CharCount(); start += length)
    par.MakeLine(start / length) = {.charStart = start,
                                    .charPLen = std::min(length, par.CharCount() - start)};
  // Here xoff is 0 for the first character of a line and 10 for the others, so it is the step from
  // the character before and not the distance from the line's start.
  for (int pos = 0; TQXCharPos & place : par.NeedCharPos())
    place = {.width = 10, .xoff = static_cast<uint16_t>(pos++ % length ? 10 : 0)};
  // With both flags off the paragraph counts as laid out, so the lines made here stand.
  par.SetProp(par.Prop() - TParProp{paprMustInit, paprMustReformat});
}

TEST(Movement, StepsThroughParagraphsAndCells) {
  using Move = bool (*)(TQXRTFDataCursor&);
  const Move next = [](TQXRTFDataCursor&c) { return c.MoveNext(); },
             back = [](TQXRTFDataCursor&c) { return c.MoveBack(); };
  const Move down = [](TQXRTFDataCursor&c) { return c.MoveDownLine(); },
             up = [](TQXRTFDataCursor&c) { return c.MoveUpLine(); };
  const Move upPar = [](TQXRTFDataCursor& c) { return c.MoveUpPar(); };
  // Up and down keep to the column in a table, but paragraphs nested in a cell come first: from a
  // the caret goes to b in the same cell, not to the next row. From the last row of a nested table
  // it goes on to the row below in the outer table.
  const std::tuple<std::u16string_view, Move, std::string_view> cases[] = {
      {u"a^|[[b]]", next, "a|[[^b]]"},
      {u"[[a^]|[b]]", next, "[[a]|[^b]]"},
      {u"a^", next, "a^"},
      {u"a|[[^b]]", back, "a^|[[b]]"},
      {u"[[^b]]", back, "[[^b]]"},
      {u"a|[[b^]]", upPar, "a^|[[b]]"},
      {u"[[a|b^b]|[c|dd]]", down, "[[a|bb]|[c|d^d]]"},
      {u"[[a^[b]|c]]|d", down, "[[a[b^]|c]]|d"},
      {u"[[a^|b]]|cd", down, "[[a|b]]|c^d"},
      {u"[[x[[[a^|b]]]|y]|[z|w]]", down, "[[x[[[a|b]]]|y]|[z^|w]]"},
      {u"[[a[bb]]|[c|d^]]", up, "[[a[b^b]]|[c|d]]"},
      {u"xy|[[a|b^]]", up, "x^y|[[a|b]]"},
      {u"[[a|b]]|^c", up, "[[^a|b]]|c"},
  };
  for (const auto& [before, move, after] : cases) {
    EditedText text(before);
    // A move must report success exactly when the printed text differs from the start, so the
    // cases at the edges of the document expect false.
    EXPECT_EQ(move(text.cursor), ToUtf8(before) != after) << ToUtf8(before);
    EXPECT_EQ(text.Print(), after);
  }
}

TEST(Movement, ComesBackToItsColumnAfterAShortLine) {
  for (const TQXEditOptionsEx options : {TQXEditOptionsEx{}, {qxDisableXPosLineUpDown}}) {
    EditedText text(u"abc^defg|hijklmno");
    text.engine.SetEditOptionsEx(options);
    // With lines of five the first paragraph breaks into abcde and fg. The caret starts in column
    // 3, which fg does not have, so it stops at the end there. The next step down reaches column 3
    // again, so the wanted column is remembered and not taken from the short line.
    LayOutInLines(*text.Par(u"a"), 5);
    LayOutInLines(*text.Par(u"h"), 5);
    text.cursor.MoveDownLine();
    EXPECT_EQ(text.Print(), "abcdefg^|hijklmno");
    text.cursor.MoveDownLine();
    EXPECT_EQ(text.Print(), "abcdefg|hij^klmno");
    text.cursor.MoveUpLine();
    text.cursor.MoveUpLine();
    EXPECT_EQ(text.Print(), "abc^defg|hijklmno");
  }
}

TEST(Movement, AColumnBeyondTheLineEndsBeforeItsLineFeed) {
  EditedText text(u"^abc\nefghij");
  // The lines are "abc" with its line feed, "efgh" and "ij". On the first the caret stops at 3, as
  // behind the line feed it would be on the next line.
  LayOutInLines(*text.Par(u"a"), 4);
  text.cursor.SetCursorPos(100);
  EXPECT_EQ(text.cursor.ActivePosInPar(), 3);
  text.cursor.SetActiveLine(1);
  text.cursor.SetCursorPos(100);
  EXPECT_EQ(text.cursor.ActivePosInPar(), 8);
  // Position 8 is both the end of the second line and the start of the third, so the position
  // alone does not tell the line and the cursor has to hold it separately.
  EXPECT_EQ(text.cursor.ActiveLine(), 1);
}

TEST(Movement, PassesOverHiddenCharactersAndMergedCells) {
  EditedText text(u"^abcde|[[f|g|h]|[i]|[j]]");
  LayOutInLines(*text.Par(u"a"), 9);
  // Width 0 hides b. Three steps from the start pass a, c and d, so the caret lands at 4 and not
  // at 3.
  text.Par(u"a")->CharPos()[1].width = 0;
  text.cursor.MoveNext(3, true);
  EXPECT_EQ(text.cursor.ActivePosInPar(), 4);

  // The cell g is merged into f, and i belongs to the cell above it. A move to g ends at the end
  // of f, the next step passes over g to h, and the step down passes over i to j.
  text.Par(u"f")->Include(paprColMergeFirst);
  text.Par(u"g")->Include(paprColMerge);
  text.Par(u"i")->Include(paprRowMerge);
  text.cursor.MoveTo(text.Par(u"g"), 0);
  EXPECT_EQ(text.cursor.Place(), (TextPlace{text.Par(u"f"), 1}));
  text.cursor.MoveNext();
  EXPECT_EQ(text.cursor.ActiveParagraph(), text.Par(u"h"));
  text.cursor.MoveDownLine();
  EXPECT_EQ(text.cursor.ActiveParagraph(), text.Par(u"j"));
}

TEST(Movement, StopsInARowOnlyWhereThatIsAllowed) {
  EditedText text(u"[[a^]|[b]]");
  text.engine.SetEditOptionsEx({qxAllowCursorInRow});
  // With the option set the caret stops in the row of a before it goes on to b, so it takes two
  // steps instead of one.
  text.cursor.MoveNext();
  EXPECT_EQ(text.Print(), "[^[a]|[b]]");
  text.cursor.MoveNext();
  EXPECT_EQ(text.Print(), "[[a]|[^b]]");
}

TEST(Movement, InAFormGoesFromFieldToField) {
  EditedText text(u"a<e1>^b</e1>c<f>d</f>|e<e2>f</e2>g");
  // The caret may stand just in the edit fields e1 and e2. Position 5 is in front of f, outside of
  // both, so the move goes on to the start of the next edit field.
  text.engine.SetProtectedProp({ppAllExceptForEditFields});
  std::u16string calls;
  bool refuse = false;
  text.engine.OnEditFieldFocus = [&](EngineLink&, std::u16string_view name, bool enter, TQXTextObj*,
                                     bool& abort) {
    // The log shows the order: the old field is told that it is left before the new one is
    // entered. Setting abort cancels the move, so MoveBack fails until refuse is off again.
    calls += (enter ? u"+" : u"-") + std::u16string(name);
    abort = refuse;
  };
  EXPECT_TRUE(text.cursor.MoveTo(text.Par(u"a"), 5));
  EXPECT_EQ(text.Print(), "a<e1>b</e1>c<f>d</f>|e<e2>^f</e2>g");
  EXPECT_EQ(calls, u"-e1+e2");
  refuse = true;
  EXPECT_FALSE(text.cursor.MoveBack());
  refuse = false;
  EXPECT_TRUE(text.cursor.MoveBack());
  EXPECT_EQ(text.Print(), "a<e1>b^</e1>c<f>d</f>|e<e2>f</e2>g");
  EXPECT_THROW(text.cursor.EnableForms(), Error);
}

TEST(Movement, ChangesTheBlockUnlessTheOwnerRefuses) {
  EditedText text(u"a^b");
  TQXRTFDataBlock* header = text.document.Get(qxIsHeader, qxraOnAllPages);
  const int marker = text.cursor.DropMarker();
  text.document.BeforeEditRTFBlock = [](auto&, TQXRTFDataBlock*, bool& abort) { abort = true; };
  EXPECT_FALSE(text.cursor.MoveTo(header->FirstPar(), 0));
  text.document.BeforeEditRTFBlock = nullptr;
  EXPECT_TRUE(text.cursor.MoveTo(header->FirstPar(), 0));
  // A marker in the body has no position while the cursor is in the header, and the answer is -1.
  EXPECT_EQ(text.cursor.DropMarkerPosition(marker), -1);

  const int inHeader = text.cursor.DropMarker();
  text.document.DeleteRTFData(header);
  EXPECT_FALSE(text.cursor.GotoMarker(true, inHeader));
  // Deleting the header took its marker along. The number -1 goes to the marker that is left, and
  // the true takes it off the list, which is empty afterwards.
  EXPECT_TRUE(text.cursor.GotoMarker(true, -1));
  EXPECT_EQ(text.Print(), "a^b");
  EXPECT_TRUE(text.cursor.TextMarkers().empty());
}

TEST(Movement, EntersATextBoxWhereASelectionThenStays) {
  EditedText text(u"^a|b|c");
  TParagraph* box = text.Par(u"b");
  box->ClearText();
  box->SetParagraphType(qxIsTextBoxPar);
  // Moving to a text box enters it, so the active paragraph is then one inside the box. The
  // selection towards c may not leave the box and ends at the end of its text.
  EXPECT_TRUE(text.cursor.MoveTo(box, 0));
  text.cursor.ActiveParagraph()->Insert(0, u"in", 0);
  text.cursor.SelectToHere(text.Par(u"c"), 1);
  EXPECT_EQ(text.Print(), "a|[‹in›]|c");
}

TEST(Movement, AsksTheEditLinkOfACellsTemplate) {
  struct Control : TObject, IQXEditLinkCheck {
    // This control agrees to position 0 and refuses the rest.
    bool CheckCursorMove(TQXRTFDataCursor&, TParagraph*, int pos) override { return pos == 0; }
  } control;
  // The link below holds a bare pointer to the control. The control is declared before the
  // document so that it is destroyed after it.
  EditedText text(u"^a|[[bc]]");
  TParagraph* cell = text.Par(u"b");
  cell->ParentTable()->MoveChildrenToTemplate();
  cell = text.Par(u"b");
  // The question goes through the template: the cell names its source cell there, and the edit
  // link hangs on that one, not on the cell itself.
  cell->SetSourceTemplate(cell->ParentTable()->TemplatePar()->LastChild());
  auto link = std::make_unique<TQXEditLinkParagraphObj>();
  link->SetLinkedObject(&control);
  cell->SourceTemplate()->ParagraphObjAdd(std::move(link));
  EXPECT_FALSE(text.cursor.MoveTo(cell, 1));
  EXPECT_TRUE(text.cursor.MoveTo(cell, 0));
}

TEST(Markers, FollowTheirCharacterThroughEdits) {
  EditedText text(u"ab|cd^ef|g");
  const int marker = text.cursor.DropMarker();
  // GotoMarker moves the caret to the marker, so the ^ in the printed text shows where the marker
  // is.
  const auto marked = [&] { return text.cursor.GotoMarker(marker) ? text.Print() : "lost"; };
  text.Par(u"c")->Insert(1, u"xy", 0);
  EXPECT_EQ(marked(), "ab|cxyd^ef|g");
  text.Par(u"c")->SplitAt(2);
  EXPECT_EQ(marked(), "ab|cx|yd^ef|g");
  text.Par(u"c")->DeleteParagraphEnd();
  text.Par(u"a")->DeleteParagraphEnd();
  // The two joins give "abcxydef". Removing three characters from 1 leaves "aydef", and the marker
  // still stands between d and e.
  text.Par(u"a")->DeleteChars(1, 3);
  EXPECT_EQ(marked(), "ayd^ef|g");
  // If its paragraph goes, the marker moves to the start of the next one. It is lost when the
  // whole block is cleared.
  text.Par(u"a")->DeleteParagraph();
  EXPECT_EQ(marked(), "^g");
  text.document.Body()->Clear();
  EXPECT_EQ(marked(), "lost");
}

TEST(Movement, GoesFromObjectToObject) {
  EditedText text(u"^a<f>b|c</f><x/>");
  EXPECT_TRUE(text.cursor.NextObjAtCP()->IsStartTag());
  EXPECT_TRUE(text.cursor.EndTagOfObjAtCP()->IsEndTag());
  EXPECT_EQ(text.cursor.NextObjAtCP()->Name(), u"x");
  // Each hit puts the caret in front of the object found, and the next search begins behind that
  // object. A search without a hit leaves the caret in front of x.
  EXPECT_EQ(text.cursor.NextObjAtCP(), nullptr);
  EXPECT_EQ(text.Print(), "a<f>b|c</f>^<x/>");
}

}  // namespace
}  // namespace vexa
