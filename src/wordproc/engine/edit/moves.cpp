// The steps of the navigation keys.

#include "platform/runtime/numbers.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/tables/cell_places.h"
#include "wordproc/engine/edit/engine_edit.h"

namespace vexa {
namespace {

// The object must have each of the given modes. An empty set asks for nothing, so it matches any
// merge field object; WordRight uses that.
bool IsFieldHalf(const TQXTextObj* object, TQXTextObjModes modes) {
  return object && object->ObjType() == qxobjMergeField && (object->Mode() & modes) == modes;
}

// From the place on; nowhere when there is none.
TextPlace FindFieldHalf(TextPlace place, bool back, TQXTextObjModes modes) {
  // The starting place is tested before the first step. A caller that wants to leave it out has to
  // step first.
  do {
    if (IsFieldHalf(ObjectAt(place), modes)) return place;
  } while (TQXRTFDataCursor::CPMoveStep(back, place));
  return {};
}

// Tells whether a character was laid out with no width. It is false while the paragraph still
// waits for its setup or has no measured entry for the position, so callers do not skip text on
// stale widths.
bool TakesNoRoom(const TParagraph& par, int pos) {
  return par.InText(pos) && !par.Has(paprMustInit) && pos < std::ssize(par.CharPos()) &&
         par.CharPos()[pos].width == 0;
}

// Punctuation is a stop of its own and takes the spaces behind it along; a run of spaces or a
// single object is also one step. A word takes the delimiters behind it, but not punctuation or
// objects. In "one, two" the steps from 0 are 3 and then 5; in "one two" the first step is 4.
int StartOfNextWord(const TParagraph& par, int pos) {
  const int end = par.CharCount();
  const auto skip = [&](auto test) {
    while (pos < end && test(pos)) ++pos;
  };
  const auto isSpace = [&](int at) { return par.IsSpace(at); };
  if (par.IsPunctation(pos)) {
    ++pos;
    skip(isSpace);
    return pos;
  }
  const int start = pos;
  if (par.IsWordDelimiter(pos) && par.IsSpace(pos)) {
    skip(isSpace);
    return pos;
  }
  ++pos;
  if (par.IsCharObject(start)) return pos;
  skip([&](int at) { return !par.IsWordDelimiter(at); });
  if (!par.IsCharObject(pos))
    skip([&](int at) { return par.IsWordDelimiter(at) && !par.IsPunctation(at) && !par.IsCharObject(at); });
  return pos;
}

// From the character at pos, which is no punctuation.
int StartOfWord(const TParagraph& par, int pos) {
  while (pos > 0 && par.IsWordDelimiter(pos) && !par.IsPunctation(pos)) --pos;
  // The caret now stands on the last character of a word and goes back while the one before
  // belongs to it. In "one two" a start on the space at 3 leads to 2 and then to 0. An object also
  // ends the word.
  while (pos > 0 && !par.IsWordDelimiter(pos) && !par.IsWordDelimiter(pos - 1) && !par.IsCharObject(pos - 1))
    --pos;
  return pos;
}

}  // namespace

class CursorMover {
 public:
  // Needs a cursor with an active paragraph, which c_move checks first. Paragraph and position are
  // read once, so they keep naming the start of the step even after the cursor has moved.
  explicit CursorMover(TQXRTFEngineEdit& engine)
      : engine_(engine),
        cursor_(*engine.Cursor()),
        par_(*cursor_.ActiveParagraph()),
        pos_(cursor_.ActivePosInPar()) {}

  bool Move(TQXMoveMode mode) {
    // pagingOff_ holds how far the page keys have scrolled ahead of the caret. Other navigation
    // ends that, so it is cleared. The comparison relies on the order of the modes in the
    // enumeration.
    if (mode <= qxmWRight && mode != qxmPagUp && mode != qxmPagDown) engine_.pagingOff_ = 0;
    switch (mode) {
      case qxmLStart: return ToLineStart();
      case qxmLEnd: return ToLineEnd();
      case qxmPagUp: return ByPage(true);
      case qxmPagDown: return ByPage(false);
      // Inside a paragraph that ParentSubPar gives, Home and End stay within it instead of going
      // to the ends of the whole text.
      case qxmHome: return Show({par_.ParentSubPar() ? par_.ParentSubPar() : cursor_.FirstPar(), 0}, false);
      case qxmEnd:
        return Show(
            EndOfParagraph(par_.ParentSubPar() ? par_.ParentSubPar()->LastInnerChild() : cursor_.LastPar()),
            true);
      case qxmCLeft: return ByCharacter(true, engine_.showMergeFieldNames);
      case qxmCRight: return Right();
      // Without a line above, the step tries an earlier header, footer, footnote or text box. Down
      // does the same with a later one.
      case qxmCUp: return cursor_.MoveUpLine() || ToLayer(true);
      case qxmCDown: return cursor_.MoveDownLine() || ToLayer(false);
      case qxmWLeft: return WordLeft();
      case qxmWRight: return WordRight();
      case qxmEndOfSelection: return cursor_.IsSelected() && cursor_.MoveTo(cursor_.GetBlockEnd());
      case qxmStartOfSelection: return cursor_.IsSelected() && cursor_.MoveTo(cursor_.GetBlockStart());
      case qxmFieldStart: return ToFieldStart();
      case qxmFieldEnd: return Show(FindFieldHalf(cursor_.Place(), false, {qxobjIsClosing}), false);
      case qxmRowUp: return ToCell(par_.RowUp()) || ToTable(true);
      case qxmRowDown: return ToCell(CellOneStepDown(par_)) || ToTable(false);
      case qxmColumnLeft: return ToCell(par_.ColLeft());
      case qxmColumnRight: return ToCell(par_.ColRight());
      case qxmTableUp: return ToTable(true);
      case qxmTableDown: return ToTable(false);
      case qxmNextLayer: return ToLayer(true);
      case qxmPrevLayer: return ToLayer(false);
    }
    return false;
  }

 private:
  // At a line wrap one position is both the end of a line and the start of the next, and the flag
  // chooses between them. It is set after the move and before the caret is shown. An empty target
  // changes nothing.
  bool Show(TextPlace target, bool atLineEnd) {
    if (!target) return false;
    const bool moved = cursor_.MoveTo(target);
    cursor_.switches.showCAtLineEnd = atLineEnd;
    engine_.ShowCursor();
    return moved;
  }

  int CaretLine() const { return par_.LineOfPos(pos_, cursor_.switches.showCAtLineEnd); }

  bool ToLineStart() { return Show({&par_, par_.LineOffset(CaretLine())}, false); }

  bool ToLineEnd() {
    const int line = CaretLine();
    if (line >= par_.LastLine()) return Show(EndOfParagraph(&par_), true);
    // The end is first put behind the last character of the line. A single trailing space or a
    // line break then takes it back by one: if "one two" wraps after "one ", 4 becomes 3.
    int end = par_.LineEndOffset(line) + 1;
    const bool oneSpace =
        par_.CharAtIs(end - 1, u' ') && !par_.CharAtIs(end, u' ') && !par_.CharAtIs(end - 2, u' ');
    if (oneSpace || par_.CharAtIs(end - 1, u'\n')) --end;
    return Show({&par_, end}, true);
  }

  bool ByPage(bool up) {
    // A page step is four fifths of the window, so some text stays in view: 400 pixels for a
    // height of 500, negative when going up.
    const int distance = MulDiv(engine_.desktop.windowHeight, up ? -4 : 4, 5);
    const bool movesCaret = engine_.EditOptions().Has(qxMoveCPOnPageUpDown);
    const TQXPoint probe{up ? 0 : engine_.caretPoint_.x,
                         engine_.caretPoint_.y + distance + engine_.pagingOff_};
    // Without a place at the probe, or when the page keys do not move the caret, the code below
    // scrolls instead.
    if (const TextPlace place = movesCaret ? engine_.GetParAtXY(probe, true) : TextPlace{}) {
      // If the probe ends at the caret's own place, the caret moves by one line, so that the key
      // does not get stuck there.
      const bool moved = place != cursor_.Place() ? cursor_.MoveTo(place)
                         : up                     ? cursor_.MoveUpLine()
                                                  : cursor_.MoveDownLine();
      // The next page step starts from the height aimed at, not from the line that was found.
      engine_.caretPoint_.y = probe.y;
      engine_.pagingOff_ = 0;
      engine_.ShowCursor();
      return moved;
    }
    engine_.SetTopOffset(engine_.TopOffset() + distance);
    const bool atEdge = movesCaret && engine_.ScrolledOut();
    // Each scroll without a caret move adds to the offset, so the next probe starts where the view
    // is. Two steps down of 400 give 800. At the edge it starts anew and the caret goes to the
    // start or end of the text.
    if (movesCaret) engine_.pagingOff_ = atEdge ? 0 : engine_.pagingOff_ + distance;
    const bool moved =
        atEdge && cursor_.MoveTo(up ? TextPlace{cursor_.FirstPar(), 0} : EndOfParagraph(cursor_.LastPar()),
                                 {.updateScreen = false});
    engine_.Repaint();
    return moved;
  }

  bool ByCharacter(bool back, bool skipHidden) {
    // Two units are taken when one step would end inside a character. When hidden text is skipped,
    // the count stays at 1.
    const int count = SplitsCharacter({&par_, back ? pos_ - 1 : pos_ + 1}) && !skipHidden ? 2 : 1;
    return back ? cursor_.MoveBack(count, skipHidden) : cursor_.MoveNext(count, skipHidden);
  }

  bool Right() {
    cursor_.switches.showCAtLineEnd = false;
    if (!engine_.ProtectedProp().Has(ppAllExceptForEditFields))
      return ByCharacter(false, engine_.showMergeFieldNames);
    // When just the edit fields are open to input, the caret at a closing mark jumps to the next
    // opening mark of an editable field. Elsewhere it goes by one character and does not skip
    // hidden text.
    if (!IsFieldHalf(cursor_.ObjAtCP(), {qxobjIsClosing})) return ByCharacter(false, false);
    return cursor_.MoveTo(FindFieldHalf(cursor_.Place(), false, {qxobjIsOpening, qxobjWithinEditable}));
  }

  bool StepsOverField(int posBehindOpening) const {
    // The position is the one behind the opening mark, so the mark itself is one before it.
    return IsFieldHalf(par_.GetObjectRef(posBehindOpening - 1), {qxobjIsOpening}) &&
           !engine_.EditOptionsEx().Has(qxNoAutoWordStartEndFieldSelection);
  }

  bool WordRight() {
    if (pos_ >= par_.CharCount()) return cursor_.MoveNext();
    int pos = StartOfNextWord(par_, pos_);
    const TQXTextObj* passed = par_.GetObjectRef(pos - 1);
    // A word step that ends behind an opening mark goes on behind its closing mark, so the whole
    // field is passed at once.
    if (const TQXTextObj* closing = StepsOverField(pos) ? passed->EndTag() : nullptr)
      return cursor_.MoveTo(closing, {.afterObject = true});
    // Behind an end tag the step falls back to Right, which goes by one character or, in a form,
    // to the next field.
    if (IsEndTag(passed)) return Right();
    while (TakesNoRoom(par_, pos) && !IsFieldHalf(par_.GetObjectRef(pos), {})) ++pos;
    return cursor_.MoveTo(&par_, pos);
  }

  bool WordLeft() {
    // At the start of the first paragraph of a box, the caret leaves the box for the end of the
    // text before it.
    if (const TParagraph* box = pos_ == 0 && !par_.PrevPar() ? par_.ParentSubPar() : nullptr;
        box && box->Prev()) {
      cursor_.SetPlace(EndOfParagraph(TextParagraphBackFrom(box->Prev())));
      return true;
    }
    int pos = pos_ - 1;
    while (pos > 0 && TakesNoRoom(par_, pos)) --pos;
    // At the start of a paragraph pos is -1, and MoveBack handles the change of paragraph.
    // Punctuation is a step of one character, and StartOfWord may not be called on it.
    if (pos < 0 || par_.IsPunctation(pos)) return cursor_.MoveBack();
    pos = StartOfWord(par_, pos);
    // If an opening mark stands right before the word, the caret goes in front of the mark, so the
    // field is not entered from its start.
    if (StepsOverField(pos)) --pos;
    while (TakesNoRoom(par_, pos - 1) && !par_.IsCharObject(pos - 1)) --pos;
    return cursor_.MoveTo(&par_, pos);
  }

  bool ToFieldStart() {
    TextPlace place = cursor_.Place();
    // Stepping back first lets the mark directly before the caret count, and leaves out one
    // directly behind it.
    if (!TQXRTFDataCursor::CPMoveStep(true, place)) return false;
    place = FindFieldHalf(place, true, {qxobjIsOpening});
    // The caret goes behind the opening mark, into the field. If no mark was found, the place has
    // no paragraph and Show returns false.
    return Show({place.par, place.pos + 1}, false);
  }

  bool ToCell(TParagraph* cell) {
    if (!cell) return false;
    // The position is kept from the old cell and brought within the text of the new one, which may
    // be shorter.
    cursor_.SetPlace(InsideText({cell, pos_}));
    engine_.Repaint();
    return true;
  }

  bool ToTable(bool up) {
    const TParagraph* own = par_.ParentTable();
    const TParagraph* from = own ? own : &par_;
    // NextAfter passes over the contents of the current table, which would otherwise be searched
    // for the next one.
    const TParagraph* table = up ? from->Prev() : from->NextAfter();
    while (table && table->ParagraphType() != qxIsTable) table = up ? table->Prev() : table->Next();
    const TParagraph* row = !table ? nullptr : up ? table->RowLast() : table->RowFirst();
    if (!row) return false;
    // From inside a table the column is kept, from outside it is the first. A row with fewer cells
    // gives its first cell.
    TParagraph* cell = row->Children(own ? par_.ColNr() : 0);
    return ToCell(cell ? cell : row->ChildPar());
  }

  // To the header, footer, footnote or text box that was put on the pages before or after this one.
  bool ToLayer(bool earlier) {
    const TQXRTFDataBlock& block = *cursor_.RTFData();
    if (block.DisplayOrder() == 0 || block.Kind() == qxIsBody) {
      if (!earlier) ScrollBelowText();
      return false;
    }
    // Header and footer form one group, so a step can lead from one to the other. Other kinds lead
    // to their own kind.
    constexpr TQXPagePropertyKinds kMarginTexts{qxIsHeader, qxIsFooter};
    const TQXPagePropertyKinds kinds =
        kMarginTexts.Has(block.Kind()) ? kMarginTexts : TQXPagePropertyKinds{block.Kind()};
    // Positive for blocks that lie in the wanted direction. From order 3, going earlier, the
    // orders 1, 2 and 5 give 2, 1 and -2, so the block with order 2 is nearest. Order 0 takes no
    // part in the search.
    const auto distance = [&](const TQXRTFDataBlock& other) {
      return (other.DisplayOrder() - block.DisplayOrder()) * (earlier ? -1 : 1);
    };
    TQXRTFDataBlock* nearest = nullptr;
    for (const auto& other : engine_.RTFData()->Blocks())
      if (kinds.Has(other->Kind()) && other->DisplayOrder() != 0 && other->_FirstPar() &&
          distance(*other) > 0 && (!nearest || distance(*other) < distance(*nearest)))
        nearest = other.get();
    return nearest && cursor_.MoveTo(earlier ? EndOfParagraph(nearest->LastPar()->LastInnerChild())
                                             : TextPlace{nearest->FirstPar(), 0});
  }

  void ScrollBelowText() {
    constexpr int kStep = 100;  // pixels
    // Scrolls on just in a flowing layout and from the last paragraph, where no further line can
    // be reached.
    if (!IsFlowingLayout(engine_.desktop.layoutMode) || par_.Next()) return;
    engine_.SetTopOffset(engine_.TopOffset() + kStep);
    engine_.Repaint();
  }

  TQXRTFEngineEdit& engine_;
  TQXRTFDataCursor& cursor_;
  TParagraph& par_;  // where the step starts
  const int pos_;
};

bool TQXRTFEngineEdit::c_move(TQXMoveMode mode, bool mark) {
  if (!CursorOnText() || !Cursor()->Place()) return false;
  // The two selection modes find their target through the current selection, so the selecting
  // state is not touched before they run.
  if (mode != qxmEndOfSelection && mode != qxmStartOfSelection) Cursor()->SetSelectText(mark);
  const bool moved = CursorMover(*this).Move(mode);
  // After a step that led nowhere the next one selects nothing by itself.
  if (mark && !Cursor()->IsSelected()) Cursor()->SetSelectText(false);
  return moved;
}

// Refuses a point without a text place, and read-only text outside the body. True means that the
// point was accepted, even if the caret already stood there.
bool TQXRTFEngineEdit::c_pos(TQXPoint window, bool mark) {
  const PositionHit hit = GetRTFPositionAtXY(GetPageAtXY(window), true);
  if (!hit.place || (hit.block->Kind() != qxIsBody && hit.block->Readonly())) return false;
  Cursor()->switches.showCAtLineEnd = hit.atLineEnd;
  if (Cursor()->MoveTo(hit.place) && mark) Cursor()->SelectToHere(hit.place.par, hit.place.pos);
  return true;
}

}  // namespace vexa
