/*
 * Moves the cursor through small documents by command, by item and by mouse point, and compares
 * where it lands with what is expected. The table-driven tests build an EditedInEditor from a
 * string in which ^ is the cursor, make one move and print the document back in the same notation.
 * The hit tests turn places into points and points into places, so they lay the text out before
 * asking for coordinates. The caret test paints several times on one bitmap and reads a pixel
 * back.
 */
#include <gtest/gtest.h>

#include "platform/graphics/raster_context.h"
#include "platform/text/code_pages.h"
#include "support/edited_in_editor.h"
#include "support/painting.h"
#include "wordproc/core/cursor/text_walk.h"

namespace vexa {
namespace {

// Numbers the words so that no two are alike, with a blank after each: ManyWords(2) gives "word0
// word1 ". There is no paragraph break in it, so a large count makes one paragraph of many lines.
std::string ManyWords(int count) {
  std::string words;
  for (int i = 0; i < count; ++i) words += "word" + std::to_string(i) + ' ';
  return words;
}

TEST(Moves, EachStepFindsItsPlace) {
  // A word move stops on both sides of punctuation: from inside "one" in "one, two" it goes before
  // the comma, and from there before "two". A row move keeps the column and passes a paragraph
  // between two tables. Where the new row is shorter it takes the last cell, as from c in [a|b|c]
  // to e in [d|e].
  const struct {
    std::u16string_view text;
    TQXMoveMode how;
    std::string_view result;
  } cases[] = {
      {u"o^ne  two", qxmWRight, "one  ^two"},
      {u"o^ne, two", qxmWRight, "one^, two"},
      {u"one^, two", qxmWRight, "one, ^two"},
      {u"^a b", qxmWRight, "a ^b"},
      {u"one^|two", qxmWRight, "one|^two"},
      {u"^<f>a b</f> c", qxmWRight, "<f>a b</f>^ c"},
      {u"one two ^three", qxmWLeft, "one ^two three"},
      {u"on^e", qxmWLeft, "^one"},
      {u"a <f>bc^d</f>", qxmWLeft, "a ^<f>bcd</f>"},
      {u"<f></f>^", qxmWLeft, "^<f></f>"},
      {u"[[a]]|b^", qxmHome, "[[^a]]|b"},
      {u"^a|[[b|c[d]]]", qxmEnd, "a|[[b|c[d^]]]"},
      {u"<f>a|b^</f>", qxmFieldStart, "<f>^a|b</f>"},
      {u"^<f>a|b</f>", qxmFieldEnd, "<f>a|b^</f>"},
      {u"[[a|^b]]|x|[[c|d]]", qxmRowDown, "[[a|b]]|x|[[c|^d]]"},
      {u"[[a|b|^c]|[d|e]]", qxmRowDown, "[[a|b|c]|[d|^e]]"},
      {u"[[a]|[b]]|x|[[c|^d]]", qxmTableUp, "[[a]|[^b]]|x|[[c|d]]"},
      {u"[[long^|b]]", qxmColumnRight, "[[long|b^]]"},
  };
  for (const auto& each : cases) {
    EditedInEditor text(each.text);
    EXPECT_TRUE(text.editor.MovePosition(each.how)) << ToUtf8(each.text);
    EXPECT_EQ(text.Print(), each.result);
  }
  // The emoji takes two UTF-16 units. One step has to pass both, or CPChar would give the second
  // half instead of b.
  EditedInEditor emoji(u"^\U0001F600b");
  emoji.editor.MovePosition(qxmCRight);
  EXPECT_EQ(emoji.editor.CPChar(), u'b');
  EditedInEditor text(u"^one two");
  // There is no line above the first, so the move reports false and the cursor is still at the
  // start for the next one.
  EXPECT_FALSE(text.editor.MovePosition(qxmCUp));
  // With true the move extends the selection, which Print shows between ‹ and ›. The blank after
  // the word is part of it.
  text.editor.MovePosition(qxmWRight, true);
  EXPECT_EQ(text.Print(), "‹one ›two");
}

TEST(Moves, InAFormTheCursorStaysInEditFields) {
  const struct {
    std::u16string_view text;
    TQXMoveMode how;
    std::string_view result;
  } cases[] = {
      {u"a<e>b^</e>c<e2>d</e2>x", qxmCRight, "a<e>b</e>c<e2>^d</e2>x"},
      {u"a<e>b</e>c<e2>d^</e2>x", qxmCRight, "a<e>b</e>c<e2>d^</e2>x"},
      {u"a<e>^b</e>c", qxmCLeft, "a<e>^b</e>c"},
      {u"a<e>b</e>c<e2>d^</e2>x", qxmHome, "a<e>b^</e>c<e2>d</e2>x"},
  };
  for (const auto& each : cases) {
    EditedInEditor text(each.text);
    text.editor.SetFormCompletion(true);
    // The result is not checked here, because two of the rows expect the cursor to stay where it
    // is.
    text.editor.MovePosition(each.how);
    EXPECT_EQ(text.Print(), each.result);
  }
}

TEST(Moves, LinesAndPages) {
  auto editor = EditorWith(ManyWords(2000));
  editor->MovePosition(qxmCDown);
  const int start = editor->ActiveLineStart(), length = editor->ActiveLineLen();
  editor->MovePosition(qxmLEnd);
  // The line's end is the place before its last character, the blank. One place further, start +
  // length, is already the beginning of the next line.
  EXPECT_EQ(editor->CPPosition(), start + length - 1);
  EXPECT_EQ(editor->CPChar(), u' ');
  editor->MovePosition(qxmLStart);
  EXPECT_EQ(editor->GetPosition(), (TextPosition{start, 1, 0, start}));
  editor->SetPosition({.lin = 3});
  EXPECT_EQ(editor->CPLineNr(), 3);

  editor->Memo()->desktop.windowHeight = 500;
  editor->Memo()->SetTopOffset(0);
  editor->SetEditOptions({});
  // Without qxMoveCPOnPageUpDown only the view scrolls, so the move reports false. The view goes
  // on by 400 of the window's 500, which leaves a strip of the old text visible.
  EXPECT_FALSE(editor->MovePosition(qxmPagDown));
  EXPECT_EQ(editor->TopOffset(), 400);
  editor->SetEditOptions({qxMoveCPOnPageUpDown});
  for (int i = 0; i < 30; ++i) {
    editor->Memo()->GetCursorXYWH();
    editor->MovePosition(qxmPagDown);
  }
  EXPECT_TRUE(editor->Eof());
}

TEST(Moves, ItemsAreVisitedInTurn) {
  EditedInEditor text(u"^a<f>b</f>|[[c]]|<g>d</g>|[[e]]");
  // The cursor is in no item yet. After the move to field f, "next" means the next field: it
  // passes the table with c and finds g, then reports false although the table with e still
  // follows.
  EXPECT_FALSE(text.editor.CPMoveToItem(qxMoveNextItem));
  EXPECT_TRUE(text.editor.CPMoveToItem(qxMoveField) && text.editor.CPMoveToItem(qxMoveNextItem));
  EXPECT_EQ(text.editor.CPObj()->Name(), u"g");
  EXPECT_FALSE(text.editor.CPMoveToItem(qxMoveNextItem));
  // True searches backwards: from g the table before it is the one with c, not the one with e.
  EXPECT_TRUE(text.editor.CPMoveToItem(qxMoveTable, true));
  EXPECT_EQ(text.editor.CPPar(), u"c");
  const TextPosition saved = text.editor.GetPosition();
  text.editor.MovePosition(qxmEnd);
  text.editor.SetPosition(saved);
  EXPECT_EQ(text.editor.CPPar(), u"c");
}

TEST(HitTests, EveryPlaceIsFoundWhereItIsShown) {
  // Mixes a centred line, table cells, a wrapped paragraph and a second page, so that each adds
  // its own offset to the coordinates.
  auto editor = EditorWith(
      R"({\header top}\qc centred\par\pard\trowd\trgaph200\cellx3000\cellx6000\intbl left\cell right\cell\row\pard )" +
      ManyWords(30) + R"(\par\page last)");
  TQXRTFEnginePaint& engine = *editor->Memo();
  for (const TQXLayoutMode layout : {qxlayFullLayout, qxlayNormal}) {
    editor->SetLayoutMode(layout);
    // Zoom and a scrolled view are both set to uneven values, so a conversion that leaves one of
    // them out misses its place.
    editor->SetZooming(150);
    engine.desktop.windowHeight = 300;
    editor->ReformatAll();
    engine.SetTopOffset(70);
    for (TParagraph* par = editor->FirstPar(); par; par = par->Next()) {
      // The upper bound is included, as the place after the last character can hold the cursor
      // too.
      for (int pos = 0; !par->IsTable() && pos <= par->CharCount(); ++pos) {
        if (par->LineOfPos(pos + 1) > par->LineOfPos(pos))
          continue;  // the blank at a line's end takes no room
        const TQXPoint point = editor->GetParXYBaselineScreen(par, pos).value();
        const CaretBox caret = engine.GetCursorXYWH({par, pos});
        ASSERT_NEAR(caret.x, point.x, 1);
        ASSERT_TRUE(caret.y < point.y && point.y < caret.y + caret.h);
        // Aims just right of the place and a little above the baseline, inside the character. A
        // point exactly on the edge could round to the neighbour.
        ASSERT_TRUE(engine.c_pos({point.x + 1, point.y - 4}, false));
        ASSERT_EQ(editor->TextCursor()->Place(), (TextPlace{par, pos}))
            << ToUtf8(par->Text()) << pos << " in " << +layout;
      }
    }
  }
}

TEST(HitTests, MarginsHeadersAndCoordinates) {
  auto editor = EditorWith(R"(\margl1000\margt2000{\header top}one\par two)");
  TQXRTFEnginePaint& engine = *editor->Memo();
  editor->SetLayoutMode(qxlayFullLayout);
  editor->ReformatAll();
  EXPECT_EQ(editor->GetXPositionTw(), 0);
  // The vertical position counts from the top of the page, hence the margin of 2000, while the
  // horizontal one above counts from the left margin and is 0. The tolerance leaves room for
  // rounding.
  EXPECT_NEAR(editor->GetYPositionTw(), 2000, 3);
  EXPECT_EQ(editor->SelRect(), TQXRect{});
  EXPECT_FALSE(engine.GetPageAtXY({0, -50}));
  // With findNextPage a point above the first page still gets a page, and its y stays negative.
  EXPECT_LT(engine.GetPageAtXY({0, -50}, {.findNextPage = true}).point.y, 0);
  EXPECT_EQ(engine.MarginAreaAt({0, {500, 3000}}), qxLeftMargin);
  EXPECT_EQ(engine.MarginAreaAt({0, {3000, 9000}}), qxAfterTextBody);
  EXPECT_TRUE(engine.GetRTFPositionAtXY({0, {6000, 2100}}, true).atLineEnd);

  EXPECT_TRUE(engine.MoveCursor({0, {3000, 9000}}, false));
  EXPECT_TRUE(editor->Eof());
  // The point lies in the top margin, where the header is. The same point is refused with true and
  // enters the header with false.
  EXPECT_FALSE(engine.MoveCursor({0, {1100, 800}}, true));
  EXPECT_TRUE(engine.MoveCursor({0, {1100, 800}}, false));
  EXPECT_EQ(editor->CPPar(), u"top");
  editor->SetEditOptionsEx2({qxDontEnterHeaderOnClick});
  EXPECT_TRUE(engine.MoveCursor({0, {1100, 800}}, false));
  EXPECT_EQ(editor->CPPar(), u"one");
}

TEST(HitTests, DraggingBelowTheTextSelectsUpToTheMargin) {
  auto editor = EditorWith(R"(\margl1000\margt2000 one)");
  TQXRTFEnginePaint& engine = *editor->Memo();
  editor->SetLayoutMode(qxlayFullLayout);
  editor->ReformatAll();
  const auto marginIsLit = [&] {
    // Compares a point beside the word, on its line, with one far below on bare paper. They differ
    // when the selection is painted on past the word.
    const TBitmap page = PaintedBitmap(engine, 0, 72, {qxpShowSelection});
    return page.Pixel(300, 105) != page.Pixel(300, 300);
  };
  editor->TextCursor()->SetSelectText(true);
  ASSERT_TRUE(engine.MoveCursor({0, {3000, 9000}}, false));
  EXPECT_EQ(editor->SelText(), u"one");
  EXPECT_TRUE(marginIsLit());
  // This selection also ends after the last letter but was not dragged beyond it, so the space
  // beside the word stays unlit.
  editor->SetSelPosLen(1, 2);
  EXPECT_FALSE(marginIsLit());
}

TEST(Caret, AnInvertedOneIsTakenAwayAgain) {
  auto editor = EditorWith("text");
  editor->ReformatAll();
  TQXRTFEnginePaint& engine = *editor->Memo();
  const CaretBox box = engine.GetCursorXYWH();
  EXPECT_EQ(box.w, 2);
  for (const TQXPaintCursorMode mode : {qxInvertedRect, qxDottedLine}) {
    TBitmap bitmap(400, 400);
    const auto paint = [&](TQXPaintCursorMode how) {
      RasterContext context(bitmap);
      TCanvas canvas(context);
      engine.PaintCursor(how, {}, &canvas);
    };
    const Colour paper = bitmap.Pixel(box.x, box.y);
    paint(mode);
    // Inverting the same pixels twice would bring the paper back. The caret must still show after
    // the second call, so the engine has to take the old one away before it draws again.
    paint(mode);
    EXPECT_NE(bitmap.Pixel(box.x, box.y), paper);
    paint(qxDontDrawCaret);
    EXPECT_EQ(bitmap.Pixel(box.x, box.y), paper);
  }
}

}  // namespace
}  // namespace vexa
