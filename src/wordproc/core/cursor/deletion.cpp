// What may be deleted, and what deleting the selection means.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/range_deletion.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/interfaces/kept_typing_attr.h"

namespace vexa {

namespace {

// Whether the test holds for a character of the span, or with offset -1 for an empty paragraph.
template <class Test>
bool AnyPlaceOf(TextSpan span, Test test) {
  // ForEachPiece has no way to stop early here, so once a place has passed the test the remaining
  // pieces are walked without testing. The end of a piece is exclusive: from 2 to 5 tests 2, 3 and
  // 4.
  bool found = false;
  ForEachPiece(span, [&](TParagraph& par, int from, int to) {
    if (!found && par.CharCount() == 0) found = test(par, -1);
    for (int pos = from; pos < to && !found; ++pos) found = test(par, pos);
  });
  return found;
}

// One of the three flags is enough. With pos -1 the question is about the paragraph itself, as
// AnyPlaceOf asks it for an empty one.
bool RefusesDeletion(EngineLink& engine, TParagraph& par, int pos) {
  return engine.IsProtected(&par, pos, true).HasAny({qxNoOverwrite, qxNoDeletePar, qxNoDeleteChar});
}

// Ends below different parents have nothing that could be joined, unless a table frames both.
bool EndsAreRelated(TextSpan span) {
  const TParagraph *start = span.start.par, *end = span.end.par;
  if (start->ParentPar() == end->ParentPar() || start->Contains(end) || CoversBlock(span)) return true;
  // Covers a selection that runs from one cell to another: their parents differ, but the tables
  // around them hang in the same outer table, or in none.
  if (start->ParentTable() && start->ParentParentTable() == end->ParentParentTable()) return true;
  const TParagraph* table = end->ParentTable();
  // The span may also stop right before the first text of a table that stands beside the start's
  // paragraph, since nothing inside the table is then touched.
  return table && span.end.pos == 0 && table->ParentPar() == start->ParentPar() && table->ColFirst() == end;
}

// A row without cells counts as wholly selected, so ClearSelectedCells first checks that the row
// carries a selection mark.
bool IsWhollySelected(const TParagraph& row) {
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar())
    if (!cell->Has(paprCellIsSelected)) return false;
  return true;
}

}  // namespace

bool TQXRTFDataCursor::IsSelectionProtected() const {
  return ProtectionIsOn() && std::ranges::any_of(SelectedSpans(), [&](TextSpan span) {
           return AnyPlaceOf(span,
                             [&](TParagraph& par, int pos) { return RefusesDeletion(*engine_, par, pos); });
         });
}

// In form mode the start must accept typing, and no edit field may lie in the span. So text inside
// a field can go, but not a stretch that takes a field with it.
bool TQXRTFDataCursor::FormForbidsDeletion(TextSpan span) const {
  if (!ProtectionIsOn() || !EngineHas(ppAllExceptForEditFields)) return false;
  return engine_->IsProtected(span.start.par, span.start.pos, false)
             .HasAny({qxNoInsertPar, qxNoInsertChar}) ||
         std::ranges::any_of(ObjectsIn(span), IsEditField);
}

// The objects that are kept anyway do not count.
bool TQXRTFDataCursor::HoldsProtectedText(TextSpan span) const {
  return ProtectionIsOn() && AnyPlaceOf(span, [&](TParagraph& par, int pos) {
           return !IsKeptStructure(par.GetObjectRef(pos)) && RefusesDeletion(*engine_, par, pos);
         });
}

bool TQXRTFDataCursor::IsKeptStructure(const TQXTextObj* object) const {
  if (!IsStartTag(object) && !IsEndTag(object)) return false;
  return (object->ObjType() == qxobjBookmark && EngineHas(ppBookmarkKeepStructure)) ||
         (object->ObjType() == qxobjMergeField && EngineHas(ppInsertpointKeepStructure));
}

ClearedText TQXRTFDataCursor::ClearSpan(TextSpan span, TextClearing how) {
  // The two refusals differ for the caller: a form returns an empty result, protected text also
  // sets isProtected. Both come before any change, so a refused span stays whole.
  if (!how.overrideProtection) {
    if (FormForbidsDeletion(span)) return {};
    if (EngineHas(ppProtectSelectedTextToo) && HoldsProtectedText(span)) return {.isProtected = true};
  }
  // The data block comes from the span and not from block_, because ClearTextInbetween also
  // accepts text outside the active block.
  const ClearedText cleared = RangeDeletion(*this, *span.start.par->RTFData(), how).Delete(span);
  if (cleared) AnnounceCaret();
  return cleared;
}

ClearedText TQXRTFDataCursor::ClearTextInbetween(TParagraph* startPar, int startPos, TParagraph* endPar,
                                                 int endPos, TextClearing how) {
  if (!startPar || !endPar || startPar->Document() != &owner_ || startPar->RTFData() != endPar->RTFData())
    return {};
  const TextSpan span{InsideText({startPar, startPos}), InsideText({endPar, endPos})};
  // The ends are not swapped: a start that lies behind the end deletes nothing.
  if (!PlaceIsBefore(span.start, span.end) || !EndsAreRelated(span)) return {};
  how.withUndo = how.withUndo && block_;
  return ClearSpan(span, how);
}

ClearedText TQXRTFDataCursor::ClearSelection(SelectionClearing how) {
  if (!block_) return {};
  lastSelectMode_ = qxSelectUnknown;
  selectText_ = false;
  const TextClearing clearing{.withUndo = block_->ActivateUNDO(),
                              .overrideProtection = how.overrideProtection,
                              .makesRoom = how.makesRoom};
  // The table must be looked up while the cells are still marked, as each of the three ways below
  // may hide the selection.
  TParagraph* table = TableOfSelectedCells();
  const ClearedText cleared = !table          ? ClearSelectedText(clearing, how.updateCPPosition)
                              : how.makesRoom ? ReplaceSelectedCells(*table, clearing)
                                              : ClearSelectedCells(*table, clearing);
  if (cleared) {
    owner_.BroadcastToEngines(EngineMessage::Reformat);
    owner_.BroadcastToEngines(EngineMessage::Repaint);
  }
  // Sent even if nothing was deleted, unlike the two messages above, so engines must not take it
  // as proof of a change.
  owner_.BroadcastToEngines(EngineMessage::SelectionDeleted);
  return cleared;
}

ClearedText TQXRTFDataCursor::ClearSelectedText(TextClearing how, bool moveCaret) {
  const TextSpan span{InsideText(GetBlockStart()), InsideText(GetBlockEnd())};
  // Both ends must lie in the active block. Otherwise the selection is still hidden, but the caret
  // and the text stay as they are.
  const bool isRange = span && span.start.par->RTFData() == block_ && span.end.par->RTFData() == block_ &&
                       PlaceIsBefore(span.start, span.end);
  // The offset belongs to the span's first paragraph. If the caret has to go to another one, it
  // starts there at 0. This happens before protection is checked, so the caret moves even when the
  // deletion is then refused.
  if (TParagraph* text = isRange && moveCaret ? TextParagraphFrom(span.start.par) : nullptr)
    caret_ = text == span.start.par ? span.start : TextPlace{text, 0};
  HideSelection();
  if (!isRange) return {};

  // Selecting the whole text bypasses the checks in ClearSpan, unless the engine protects that
  // case too.
  if (CoversBlock(span) && !EngineHas(ppProtectSelectedWholeTextToo)) {
    // Read now, because the paragraph goes with the text. The style is put back on the paragraph
    // where DeleteAllText leaves the caret.
    const int style = caret_ ? caret_.par->Style() : 0;
    {
      const KeptTypingAttr typing(owner_);
      RangeDeletion(*this, *block_, how).DeleteAllText();
    }
    caret_.par->SetStyleNr(style);
    AnnounceCaret();
    return {.done = true};
  }
  const bool touchesTable = span.start.par->ParentTable() || span.end.par->ParentTable();
  return touchesTable || EndsAreRelated(span) ? ClearSpan(span, how) : ClearedText{};
}

ClearedText TQXRTFDataCursor::ClearSelectedCells(TParagraph& table, TextClearing how) {
  const bool guarded = !how.overrideProtection && ProtectionIsOn() && EngineHas(ppProtectSelectedTextToo);
  // Rows and cells are gathered first and changed later. A protected row can thus stop everything
  // while the table and its marks are intact, and the walk never steps over a deleted row. With
  // row 1 fully selected and one of two cells in row 2, row 1 is deleted and that cell is emptied.
  std::vector<TParagraph*> rows, cells;
  for (TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
    if (!row->HasProp(paprCellIsSelected)) continue;
    if (guarded && engine_->IsProtectedRow(row, true)) return {.isProtected = true};
    if (IsWhollySelected(*row)) {
      rows.push_back(row);
      continue;
    }
    // In a partly selected row a protected cell is passed over, while the other selected cells are
    // still emptied.
    for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar())
      if (cell->Has(paprCellIsSelected) &&
          !(guarded && engine_->IsProtected(cell, -1, true).Has(qxNoDeletePar)))
        cells.push_back(cell);
  }
  HideSelection();

  RangeDeletion deletion(*this, *block_, how);
  // Deleting all rows one by one would leave a table without rows, so the table goes as a whole.
  if (std::ssize(rows) == table.ChildrenCount()) {
    deletion.DeleteTable(table);
    return {.done = true};
  }
  for (TParagraph* row : rows) deletion.DeleteRow(*row);
  for (TParagraph* cell : cells) deletion.ClearCell(*cell);
  if (!cells.empty()) caret_ = {cells.front(), 0};
  return {.done = !rows.empty() || !cells.empty()};
}

// A whole table is replaced, unless it is no more than one cell.
ClearedText TQXRTFDataCursor::ReplaceSelectedCells(TParagraph& table, TextClearing how) {
  const std::vector<TParagraph*> cells = GetSelectedCells({.noNestedCells = true});
  const bool wholeTable = cells.size() > 1 && SelectionContents().Has(qxSelCompleteTable);
  // Protection is asked before HideSelection, since it reads the selected spans. If something is
  // protected, ClearSelectedCells below decides row by row and cell by cell.
  if (!cells.empty() && !wholeTable && !IsSelectionProtected()) {
    HideSelection();
    RangeDeletion deletion(*this, *block_, how);
    for (TParagraph* cell : cells) deletion.ClearCell(*cell);
    caret_ = {cells.front(), 0};
    return {.done = true};
  }

  const UndoStep step(owner_, how.withUndo);
  // Fetched before the deletion, because the table may be gone afterwards.
  TParagraph* const behind = table.NextPar();
  const ClearedText cleared = ClearSelectedCells(table, how);
  // The text that follows is no place for what replaces the table.
  const bool holdsText = behind && (behind->HasChildren() || !behind->IsEmpty());
  // An empty paragraph behind the table can take the replacement itself. Otherwise a new one is
  // put before it, and the undo entry lets undo remove it again.
  if (cleared && holdsText && (caret_.par == behind || behind->Contains(caret_.par))) {
    caret_ = {behind->SetPrevPar(TParagraph::Create(block_)), 0};
    if (how.withUndo) owner_.UndoBufferSaveTo(caret_.par, qxuDeletePar, qxutDeleteText);
  }
  return cleared;
}

ParagraphPtr TQXRTFDataCursor::GetSelectedParTree() {
  const auto [start, end] = Selection();
  if (!start) return nullptr;
  // A cell stands for its row, so a selection inside a table takes whole rows.
  const auto rowOrItself = [](TParagraph* par) { return par->Cell() ? par->Cell()->ParentPar() : par; };
  TParagraph* const last = rowOrItself(end.par);
  TParagraph* par = rowOrItself(start.par);
  // If the ends lie at different levels, the block start gets a second try. Failing that, nothing
  // has been changed yet.
  if (par->ParentPar() != last->ParentPar()) par = GetBlockStart().par;
  if (par->ParentPar() != last->ParentPar()) return nullptr;
  UnmarkAll();
  DropSelectionEnds();

  const BlockRecording paused(block_, false);
  TParagraph* const table = par->ParagraphType() == qxIsTableRow ? par->ParentPar() : nullptr;
  ParagraphPtr holder = TParagraph::Create(block_);
  if (table) {
    holder->TakeLook(*table);
    holder->SetParagraphType(qxIsTable);
  }
  // The paragraphs are moved out of the document, not copied. The stop is fixed beforehand and par
  // steps on before its paragraph is unlinked, as unlinking cuts the chain that the loop follows.
  for (const TParagraph* const stop = last->NextPar(); par && par != stop;)
    holder->AppendChildren(std::exchange(par, par->NextPar())->UnlinkParagraph());
  if (!table) return holder->UnlinkChildren();
  // A table that has given up all its rows must not stay behind empty.
  if (!table->HasChildren()) table->DeleteParagraph();
  return holder;
}

}  // namespace vexa
