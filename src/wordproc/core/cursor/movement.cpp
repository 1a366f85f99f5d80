// The checked move of the caret, and the moves by characters and paragraphs.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/paragraph_object.h"

namespace vexa {

namespace {

using paragraph_tools::IsRow;

// False at the end of the paragraph and for characters that have no layout record yet.
bool IsZeroWidth(TextPlace place) {
  return place.par->InText(place.pos) && place.pos < std::ssize(place.par->CharPos()) &&
         place.par->CharPos()[place.pos].width == 0;
}

bool EndsALine(TextPlace place) {
  return std::ranges::any_of(place.par->Lines(),
                             [&](const TLine& line) { return line.charStart + line.charPLen == place.pos; });
}

// The row that the paragraph is the very last of.
TParagraph* RowEndingWith(const TParagraph* par) {
  TParagraph* row = par->ParentRow();
  return row && row != par && row->LastInnerChild() == par ? row : nullptr;
}

}  // namespace

// True also when the caret was there already; switches.moved is set only by Arrive and tells the
// difference.
bool TQXRTFDataCursor::MoveTo(TParagraph* par, int pos, CursorMove how) {
  switches.moved = switches.positionedAtField = false;
  // Even a refused move forgets the column and x offset, so MoveByLine has to write them back
  // after its own move.
  switches.maxPosInLine = switches.maxPosInLineX = 0;
  if (!par || switches.noManualChange || switches.lockedByCode) return false;
  TextPlace target{par, pos};
  if (par->ParagraphType() == qxIsTextBoxPar) target = {par->ChildParagraph(), 0};
  const bool inActiveBlock = target.par->RTFData() == block_;
  if (target == caret_ && inActiveBlock) return true;

  if (const TParagraph* cell = target.par->Cell()) {
    // While text is being selected the link of the cell is not asked.
    IQXEditLinkCheck* link = selectText_ ? nullptr : cell->GetEditLink();
    if (link && !link->CheckCursorMove(*this, target.par, target.pos)) return false;
    // A cell merged into one before it is not entered; the caret goes to the end of the cell where
    // the span starts.
    if (const TParagraph* first = cell->Has(paprColMerge) ? cell->StartSpan() : nullptr)
      target = EndOfParagraph(first->LastInnerChild());
  }
  target = InsideText(target);
  // May change the target as well as refuse it, hence the second comparison with the caret below.
  if (formsLock_ < 1 && EngineHas(ppAllExceptForEditFields) && inActiveBlock && !LeadToEditField(target))
    return false;
  return (target == caret_ && inActiveBlock) || Arrive(target, how);
}

bool TQXRTFDataCursor::Arrive(TextPlace target, CursorMove how) {
  const bool mayStayInRow = switches.movedToRow || EngineHas(qxAllowCursorInRow);
  // A table as such cannot hold the caret, which goes to its first cell. A row can, if a step has
  // just led there or the engine allows it.
  if (target.par->IsTable() && !(IsRow(target.par) && mayStayInRow)) target = {target.par->ColFirst(), 0};
  if (!target) return false;
  const bool otherParagraph = target.par != caret_.par;
  // Must come before caret_ changes, as the band to leave is found through the old paragraph.
  if (otherParagraph && IsReportBand(caret_.par)) owner_.InternalLeaveBand(caret_.par);
  if (target.par->RTFData() != block_) {
    if (!target.par->RTFData()) return false;
    SetRTFData(target.par->RTFData());
    // Checked again because the switch may not have taken place; the caret must not point into a
    // block that is not active.
    if (target.par->RTFData() != block_) return false;
  }
  caret_ = target;
  // The wish to show the caret at a line's end lasts only if the new offset is one. With lines of
  // 10 and 8 characters these are 10 and 18.
  if (switches.showCAtLineEnd && !switches.positionedAtField) switches.showCAtLineEnd = EndsALine(caret_);
  if (selectText_ && !switches.disableTextSelection)
    SelectToHere(target.par, target.pos, {.mouseMove = how.mouseMove});
  if (how.updateScreen) {
    AnnounceCaret();
    if (engine_) engine_->BroadcastMsg(&owner_, EngineMessage::AfterCursorMove, {});
  }
  const bool inBand = IsReportBand(caret_.par);
  if (inBand && otherParagraph) owner_.InternalEnterBand(caret_.par);
  switches.moved = true;
  // lastInReport_ is updated on each arrival. Entering or leaving bands counts as a change, and so
  // does going to another paragraph within them.
  const bool bandChanged = std::exchange(lastInReport_, inBand) != inBand || (inBand && otherParagraph);
  if (bandChanged && engine_) {
    engine_->BroadcastMsg(&owner_, EngineMessage::Repaint, {});
    engine_->BroadcastMsg(&owner_, EngineMessage::SelectionChanged, {});
  }
  return true;
}

void TQXRTFDataCursor::AnnounceCaret() {
  owner_.BroadcastToEngines(
      switches.dontCallShowCursor ? EngineMessage::CursorMovedQuietly : EngineMessage::CursorMoved,
      caret_.par);
}

bool TQXRTFDataCursor::MoveTo(const TQXTextObj* object, ObjectMove how) {
  const TextPlace place = PlaceOfObject(object, how.afterObject ? 1 : 0);
  return place && MoveTo(place, {.updateScreen = how.updateScreen});
}

// For a step of the user. The engines hear of it even when the caret stays, so that they show it.
bool TQXRTFDataCursor::FinishMove(TextPlace target) {
  // MoveTo also succeeds when nothing had to move, so switches.moved decides the result.
  const bool moved = target && MoveTo(target) && switches.moved;
  if (!moved) AnnounceCaret();
  return moved;
}

// ---- By characters

bool TQXRTFDataCursor::StepForward(TextPlace& place) {
  // Reads and clears the flag in one go: standing in a row holds for one step only, unless the
  // step fails at the end.
  const bool wasInRow = std::exchange(switches.movedToRow, false) && IsRow(place.par);
  if (place.pos < place.par->CharCount()) {
    ++place.pos;
    return true;
  }
  switches.noMoveToRow = wasInRow;
  // Behind the last paragraph of a row the row itself is a stop of its own, if the engine allows
  // it. The step after that leaves the row.
  if (TParagraph* row = EngineHas(qxAllowCursorInRow) && !wasInRow ? RowEndingWith(place.par) : nullptr) {
    switches.movedToRow = true;
    place = {row, 0};
    return true;
  }
  // From a row, Next would lead back into its cells, so NextAfter is used to get past them.
  TParagraph* next = wasInRow ? place.par->NextAfter() : place.par->Next();
  while (next && (next->IsTable() || next->Has(paprColMerge)))
    next = next->IsTable() ? next->Next() : next->NextAfter();
  if (next) place = {next, 0};
  if (!next) switches.movedToRow = wasInRow;
  return next != nullptr;
}

bool TQXRTFDataCursor::StepBack(TextPlace& place) {
  const bool wasInRow = std::exchange(switches.movedToRow, false) && IsRow(place.par);
  if (place.pos > 0) {
    --place.pos;
    return true;
  }
  // Going back from a row leads to the last paragraph inside it, the reverse of the step that
  // reached the row.
  TParagraph* previous = TextParagraphBackFrom(wasInRow ? place.par->LastInnerChild() : place.par->Prev());
  if (previous) place = EndOfParagraph(previous);
  return previous != nullptr;
}

bool TQXRTFDataCursor::MoveByCharacters(int count, bool back, bool skipHidden) {
  if (switches.noManualChange || !caret_) return false;
  lastCPMove_ = back ? -count : count;
  TextPlace place = caret_;
  while (count > 0 && (back ? StepBack(place) : StepForward(place)))
    if (!skipHidden || !IsZeroWidth(place)) --count;
  // A step forward that gets nowhere returns without telling the engines; one backward still goes
  // through FinishMove, which does.
  return (back || place != caret_) && FinishMove(place);
}

bool TQXRTFDataCursor::MoveNext(int count, bool skipHidden) {
  return MoveByCharacters(count, false, skipHidden);
}

bool TQXRTFDataCursor::MoveBack(int count, bool skipHidden) {
  return MoveByCharacters(count, true, skipHidden);
}

// The plain step, without regard to tables, merged cells or switches. Crossing to the next
// paragraph is a step too: from 5 of 5 it leads to 0 of the next. At either end of the text the
// place is left unchanged.
bool TQXRTFDataCursor::CPMoveStep(bool back, TextPlace& place) {
  if (!place) return false;
  if (back ? place.pos < 1 : place.pos >= place.par->CharCount()) {
    TParagraph* neighbour = back ? place.par->Prev() : place.par->Next();
    if (neighbour) place = back ? EndOfParagraph(neighbour) : TextPlace{neighbour, 0};
    return neighbour != nullptr;
  }
  place.pos += back ? -1 : 1;
  return true;
}

// ---- By paragraphs

bool TQXRTFDataCursor::MoveDownPar(TextPlace& place) {
  TParagraph* next = place ? place.par->Next() : nullptr;
  // A table is followed by its first row; the step goes on to that row's first child so that it
  // does not stop at the row.
  if (IsRow(next) && next->ParentPar() == place.par && next->HasChildren()) next = next->ChildPar();
  if (next) place = {next, 0};
  return next != nullptr;
}

bool TQXRTFDataCursor::MoveUpPar(TextPlace& place) {
  TParagraph* previous = place ? place.par->Prev() : nullptr;
  if (previous) place = EndOfParagraph(previous);
  return previous != nullptr;
}

// Both pass over what MoveTo would lead back from.
bool TQXRTFDataCursor::MoveDownPar() {
  if (switches.noManualChange) return false;
  TParagraph* next = TextParagraphFrom(caret_ ? caret_.par->Next() : nullptr);
  while (next && next->Has(paprColMerge)) next = TextParagraphFrom(next->NextAfter());
  // Without a next paragraph the place is nowhere; FinishMove then only announces the caret and
  // returns false.
  return FinishMove({next, 0});
}

bool TQXRTFDataCursor::MoveUpPar() {
  if (switches.noManualChange) return false;
  switches.maxPosInLine = 0;
  return FinishMove(EndOfParagraph(TextParagraphBackFrom(caret_ ? caret_.par->Prev() : nullptr)));
}

}  // namespace vexa
