// Extending the selection from its anchor to a place: the direction, the marks, whole fields, whole words
// under the mouse, and rectangles of cells.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/text_block.h"
#include "wordproc/core/engine_link.h"

namespace vexa {

namespace {

TQXTextObj* FieldMarkAt(TextPlace place) {
  TQXTextObj* object = ObjectAt(place);
  return object && object->ObjType() == qxobjMergeField ? object : nullptr;
}

// The loop has no bound of its own, so it relies on IsNonABC being true behind the last character.
// In "ab cd", 3 gives 5, and 2, the space, stays.
TextPlace WordEndAt(TextPlace place) {
  while (!place.par->IsNonABC(place.pos)) ++place.pos;
  return place;
}

// A place on a character outside words stays, even directly behind a word. In "ab cd", 4 gives 3
// and 2 stays 2.
TextPlace WordStartAt(TextPlace place) {
  if (place.par->IsNonABC(place.pos)) return place;
  while (!place.par->IsNonABC(place.pos - 1)) --place.pos;
  return place;
}

// Reaching the end of the word is already too far: in "ab cd", 3 to 4 is within the word, but 3 to
// 5 is not.
bool IsWithinOneWord(TextSpan span) {
  return span.start.par == span.end.par && WordEndAt(span.start).pos > span.end.pos;
}

}  // namespace

// Carries out one extension for SelectToHere. The anchor, reach and snap state are references into
// the cursor, so each assignment changes the selection at once. Only wasReversed_ keeps the old
// direction, for comparison with the new one.
class SelectionStretch {
 public:
  SelectionStretch(TQXRTFDataCursor& cursor, SelectionGrowth how)
      : cursor_(cursor),
        anchor_(cursor.anchor_),
        reach_(cursor.reach_),
        snap_(cursor.snap_),
        how_(how),
        wasReversed_(cursor.reversed_) {}

  bool To(TextPlace target) {
    // The same target again changes nothing, unless cells are selected or the selection spans
    // paragraphs; then the marks are made anew.
    if (target == reach_ && target.par == anchor_.par && cursor_.cellCount_ == 0) return false;
    if (!target || target.par->RTFData() != anchor_.par->RTFData()) return false;
    const bool confined = cursor_.EngineHas(qxOnlySelectInSameCell);
    if (confined && LeadsIntoOtherTable(target)) return false;
    // UnmarkAll looks at cellCount_, so the count may be cleared only after it.
    cursor_.UnmarkAll();
    cursor_.cellCount_ = 0;
    reach_ = target;
    // The mouse has crossed to the other side of the place where it started, so the anchor goes
    // back there exactly. With origin 10, a reach that moves from 15 to 6 does this.
    if (how_.mouseMove && snap_.origin && PlaceIsBefore(reach_, snap_.origin) != wasReversed_)
      ReturnToOrigin();
    FindDirection();

    if (TParagraph* cell = confined ? anchor_.par->Cell() : nullptr; cell && cell != reach_.par->Cell()) {
      // A reach outside the anchor's cell is pulled to the edge of the cell on that side, and
      // neither fields nor words widen it further.
      reach_ = cursor_.reversed_ ? SubtreeSpan(*cell).start : SubtreeSpan(*cell).end;
    } else if (cursor_.engine_ && !how_.noAutoSelExtension && !WidenToFields()) {
      // Words get their turn only when no field has changed the ends.
      if (how_.mouseMove && !cursor_.EngineHas(qxNoAutoWordSelection)) SnapToWords();
    }
    // Widening may have moved either end, and Mark relies on the direction.
    FindDirection();
    Mark();
    if (cursor_.engine_) cursor_.engine_->Repaint();
    return true;
  }

 private:
  // Which end this refers to depends on the direction, so FindDirection must have run for the
  // present ends.
  TextPlace& Start() { return cursor_.reversed_ ? reach_ : anchor_; }
  TextPlace& End() { return cursor_.reversed_ ? anchor_ : reach_; }
  void FindDirection() { cursor_.reversed_ = PlaceIsBefore(reach_, anchor_); }

  // Forwards out of a table's last cell is not: that ends in the cell.
  bool LeadsIntoOtherTable(TextPlace target) const {
    // Places in the same table, or both outside tables, are fine. Otherwise going backwards is
    // refused at once, and going forwards only when a further cell is met on the way.
    if (anchor_.par->ParentTable() == target.par->ParentTable()) return false;
    if (PlaceIsBefore(target, anchor_)) return true;
    bool meetsCell = false;
    ForEachPiece({anchor_, target}, [&](const TParagraph& par, int, int) {
      meetsCell |= &par != anchor_.par && par.Has(paprIsTable);
    });
    return meetsCell;
  }

  // ---- Marks

  void Mark() {
    TParagraph* first = anchor_.par->Cell();
    TParagraph* second = reach_.par->Cell();
    // Two cells under the same outer table give a rectangle. If that cannot be formed, the
    // selection is marked as text.
    if (first && second && first != second && first->ParentParentTable() == second->ParentParentTable() &&
        MarkRectangle(first, second))
      return;
    if (anchor_.par != reach_.par) return MarkText();
    // A cell without children whose text is covered from 0 to its end counts as selected too.
    // cellCount_ stays 0 here, so mayHaveMarks_ is what makes UnmarkAll find the mark.
    if (first == anchor_.par && !first->HasChildren() && Start().pos == 0 &&
        End().pos >= first->CharCount()) {
      first->Include(paprCellIsSelected);
      cursor_.mayHaveMarks_ = true;
    }
  }

  void MarkText() {
    // A selection that starts in a text box stays in it.
    if (TParagraph* box = anchor_.par->ParentSubPar();
        box && box != anchor_.par && !box->Contains(reach_.par)) {
      reach_ = cursor_.reversed_ ? TextPlace{box->ChildPar(), 0} : SubtreeSpan(*box).end;
      cursor_.caret_ = reach_;
    }
    const TextSpan span = cursor_.Selection();
    ForEachPiece(span, [&](TParagraph& par, int, int) {
      // The last paragraph is left unmarked because its end is compared by position, and so is the
      // first. An empty first paragraph has no characters to compare, so it is marked, but only
      // when going forwards.
      const bool wholly =
          &par == span.start.par ? par.CharCount() == 0 && !cursor_.reversed_ : &par != span.end.par;
      if (wholly && par.ParagraphType() != qxIsTable) cursor_.MarkSelected(par);
    });
  }

  bool MarkRectangle(TParagraph* first, TParagraph* second) {
    TParagraph* table = first->ParentTable();
    // Cells from different tables are replaced by the cells of the common outer table that hold
    // them.
    if (table != second->ParentTable()) {
      table = first->ParentParentTable();
      first = first->ParentCellFromTable(table);
      second = second->ParentCellFromTable(table);
    }
    if (!table || !first || !second || first == second) return false;
    // Going forwards into the first of vertically merged cells, the rectangle takes in the last
    // one of them, and the reach moves along.
    if (TParagraph* last =
            second->Has(paprRowMergeFirst) && !cursor_.reversed_ ? second->EndSpanV() : nullptr) {
      second = last;
      reach_ = EndOfParagraph(last);
    }
    // Rows without widths yet still have columns.
    const bool byWidth = first->IsWidthTw() > 0 && second->IsWidthTw() > 0;
    const auto offsetOf = [&](const TParagraph* cell) { return byWidth ? cell->ColXOffTw() : cell->ColNr(); };
    const int left = std::min(offsetOf(first), offsetOf(second)),
              right = std::max(offsetOf(first), offsetOf(second));
    // When the rightmost cell ends its row, other rows are taken to their own end, even if they
    // are longer.
    const bool toRowEnd = left < right && !(offsetOf(first) == right ? first : second)->ColRight();
    const int lastRow = std::max(first->RowNr(), second->RowNr());
    for (int rowNr = std::min(first->RowNr(), second->RowNr()); rowNr <= lastRow; ++rowNr) {
      const TParagraph* row = table->Rows(rowNr);
      int x = 0;
      for (TParagraph* cell = row ? row->ChildPar() : nullptr; cell && (toRowEnd || x <= right);
           cell = cell->NextPar()) {
        x += byWidth ? cell->IsWidthTw() : 1;
        // x is now the right edge of the cell, so cells ending at or before the left edge are
        // skipped. With columns 1 to 2, column 0 gives x 1 and is skipped, 1 and 2 are marked, and
        // at x 3 the loop ends.
        if (x <= left) continue;
        cursor_.MarkCell(*cell, true);
        ++cursor_.cellCount_;
      }
    }
    return cursor_.cellCount_ > 0;
  }

  // ---- Fields

  // True when the selection has changed.
  bool WidenToFields() {
    if (cursor_.EngineHas(qxDontSelectCompleteField) || cursor_.EngineHas(ppAllExceptForEditFields))
      return false;
    const TextPlace oldAnchor = anchor_, oldReach = reach_;
    // The nearest field mark before the start, in the same paragraph, tells whether the start is
    // inside a field. If it is an opening mark, the start moves onto it, and the search for lone
    // halves below then takes care of the end.
    if (cursor_.EngineHas(qxSelectCompleteFieldAlsoWhenInside)) {
      TextPlace place = Start();
      while (--place.pos >= 0 && !FieldMarkAt(place)) {
      }
      if (IsStartTag(FieldMarkAt(place))) Start() = place;
    }
    const TQXTextObj *lastClosing = nullptr, *firstOpening = nullptr;
    for (const TQXTextObj* half : LoneHalves(cursor_.Selection())) {
      if (half->ObjType() != qxobjMergeField) continue;
      if (half->IsEndTag()) lastClosing = half;
      if (half->IsStartTag() && !firstOpening) firstOpening = half;
    }
    // A step of the caret into the selection that cuts a field gives the whole field up.
    if (const TextPlace start = lastClosing ? lastClosing->GetStartTag() : TextPlace{}) {
      // Take a field with its marks at 5 and 9 and a reversed selection reaching to 5. A step
      // right to 6 moves the start to 10, behind the field; any other cut sets it to 5.
      const bool steppedIn =
          cursor_.reversed_ && cursor_.lastCPMove_ == 1 && reach_ == TextPlace{start.par, start.pos + 1};
      Start() = steppedIn ? PlaceOfObject(lastClosing, 1) : start;
    }
    if (const TextPlace end = firstOpening ? firstOpening->GetEndTag() : TextPlace{}) {
      // With the same marks at 5 and 9, a step left from 10 to 9 moves the end to 5, in front of
      // the field; otherwise it becomes 10.
      const bool steppedIn = !cursor_.reversed_ && cursor_.lastCPMove_ == -1 && reach_ == end;
      End() = steppedIn ? PlaceOfObject(firstOpening) : TextPlace{end.par, end.pos + 1};
    }
    if (reach_ != oldReach) cursor_.caret_ = reach_;
    return anchor_ != oldAnchor || reach_ != oldReach;
  }

  // ---- Words

  void ReturnToOrigin() {
    anchor_ = snap_.origin;
    snap_.backAtOrigin = true;
  }

  TextPlace Outwards(TextPlace place) const {
    return cursor_.reversed_ ? WordStartAt(place) : WordEndAt(place);
  }
  bool NotBeyond(TextPlace place, TextPlace edge) const {
    return place.par == edge.par && (cursor_.reversed_ ? place.pos >= edge.pos : place.pos <= edge.pos);
  }

  // Leaving the first word selects whole words; coming back into it gives the exact start back for good, and
  // going back inside the last word gives the exact end.
  void SnapToWords() {
    if (snap_.origin && NotBeyond(reach_, Outwards(snap_.origin))) ReturnToOrigin();
    FindDirection();
    // Within one word the selection follows the mouse by single characters.
    if (IsWithinOneWord(cursor_.Selection())) return;
    if (!snap_.origin) {
      snap_.origin = anchor_;
      // Going backwards from the start of a word must not take that word in, so the exact anchor
      // is kept from the outset.
      snap_.backAtOrigin =
          cursor_.reversed_ && anchor_.par->IsSpace(anchor_.pos - 1) && !anchor_.par->IsSpace(anchor_.pos);
    }
    if (!snap_.backAtOrigin)
      anchor_ = cursor_.reversed_ ? WordEndAt(snap_.origin) : WordStartAt(snap_.origin);
    // A retreating mouse gets its exact place. In "one two three", a mouse at 11 extends the reach
    // to 13; back at 10 it stays 10, and lastReach becomes 13, so moving up to 13 remains exact.
    const bool wentBack = NotBeyond(reach_, snap_.lastReach);
    snap_.lastReach = wentBack ? Outwards(reach_) : reach_;
    if (wentBack) return;
    reach_ = Outwards(reach_);
    if (!cursor_.EngineHas(qxNoAutoWordStartEndFieldSelection) &&
        !cursor_.EngineHas(ppAllExceptForEditFields))
      SnapToField();
  }

  // Words that reach the edge of the field that they started in take the whole field.
  void SnapToField() {
    const TQXTextObj* mark = FieldMarkAt({reach_.par, reach_.pos - (cursor_.reversed_ ? 1 : 0)});
    if (!mark || mark->IsStartTag() != cursor_.reversed_) return;
    const TextPlace partner = cursor_.reversed_ ? mark->GetEndTag() : mark->GetStartTag();
    // The partner must lie on the other side of the anchor, so that the selection started inside
    // the field. With marks at 4 and 12 and anchor 6, reach 12 gives 4 to 13.
    if (partner.par != anchor_.par || (partner.pos < anchor_.pos) == cursor_.reversed_) return;
    anchor_.pos = partner.pos + (cursor_.reversed_ ? 1 : 0);
    reach_.pos += cursor_.reversed_ ? -1 : 1;
  }

  TQXRTFDataCursor& cursor_;
  TextPlace& anchor_;
  TextPlace& reach_;
  TQXRTFDataCursor::WordSnap& snap_;
  SelectionGrowth how_;
  bool wasReversed_;
};

bool TQXRTFDataCursor::SelectToHere(TParagraph* par, int pos, SelectionGrowth how) {
  hasFieldSelection_ = false;
  if (EngineHas(qxDisableSelection) || lockSelection_ || !caret_) return false;
  // Without a usable anchor in the caret's text, the selection starts anew at the caret.
  if (!selectText_ || !anchor_ || anchor_.par->RTFData() != caret_.par->RTFData()) {
    UnmarkAll();
    Anchor(caret_);
    selectText_ = true;
  }
  const bool changed = SelectionStretch(*this, how).To(InsideText({par, pos}));
  // The caret step has been used for this extension and must not affect the next one.
  lastCPMove_ = 0;
  SelectionChanged();
  return changed;
}

bool TQXRTFDataCursor::SelectToHere(const TQXTextObj* object, bool mouseMove) {
  hasFieldSelection_ = false;
  const TQXTextObj* before = ObjBeforeCP();
  // A selection from inside the field stops before its closing mark; one from outside goes behind
  // it. A caret at position 0 is treated as inside.
  const bool startsInsideIt = caret_.pos == 0 || (before && object && before->Tag() == object->Tag());
  const TextPlace place = PlaceOfObject(object, IsEndTag(object) && !startsInsideIt ? 1 : 0);
  return place && SelectToHere(place.par, place.pos, {.mouseMove = mouseMove});
}

}  // namespace vexa
