// Selecting cells, rows, columns and tables.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/tables/cell_places.h"

namespace vexa {

// The ends span all selected cells, in whatever order they are added.
void TQXRTFDataCursor::AddCellToSelection(TParagraph& cell) {
  if (!cell.Has(paprCellIsSelected) || cellCount_ == 0) ++cellCount_;
  MarkCell(cell, true);
  const TextSpan old = Selection();
  const TextSpan added = SubtreeSpan(cell);
  anchor_ = old && PlaceIsBefore(old.start, added.start) ? old.start : added.start;
  reach_ = old && PlaceIsBefore(added.end, old.end) ? old.end : added.end;
  reversed_ = false;
}

void TQXRTFDataCursor::MarkCell(TParagraph& cell, bool selected) {
  selected ? cell.IncludeProp(paprIsSelected) : cell.ExcludeProps(kSelectionMarks);
  cell.Put(paprCellIsSelected, selected);
  mayHaveMarks_ = true;
}

// The cell that an operation starts from, with the old selection removed unless it is to be continued.
TParagraph* TQXRTFDataCursor::StartCellSelection(bool addToSelection, TParagraph* given) {
  if (!given) given = caret_.par;
  TParagraph* cell = given && caret_ && given->RTFData() == block_ ? given->Cell() : nullptr;
  if (!cell || !cell->ParentTable()) return nullptr;
  if (!addToSelection || cellCount_ < 1) HideSelection();
  return cell;
}

bool TQXRTFDataCursor::SelectThisCell(bool addToSelection) {
  TParagraph* cell = EngineHas(qxDisableSelection) ? nullptr : StartCellSelection(addToSelection, nullptr);
  if (!cell) return false;
  AddCellToSelection(*cell);
  SelectionChanged();
  return true;
}

bool TQXRTFDataCursor::SelectThisRow(bool addToSelection, TParagraph* cell) {
  if (EngineHas(qxDisableSelection)) return false;
  cell = StartCellSelection(addToSelection && !reversed_, cell);
  for (TParagraph* each = cell ? cell->FirstSibling() : nullptr; each; each = each->NextPar())
    AddCellToSelection(*each);
  SelectionChanged();
  return cell != nullptr;
}

bool TQXRTFDataCursor::SelectThisColumn(bool addToSelection, TParagraph* cell) {
  if (EngineHas(qxDisableSelection)) return false;
  cell = StartCellSelection(addToSelection, cell);
  if (cell)
    for (TParagraph* each : CellsOfColumn(*cell)) AddCellToSelection(*each);
  SelectionChanged();
  return cell != nullptr;
}

bool TQXRTFDataCursor::SelectThisTable() {
  if (EngineHas(qxDisableSelection)) return false;
  const TParagraph* table = caret_ ? caret_.par->ParentTable() : nullptr;
  if (table) {
    HideSelection();
    ForEachCell(*table, [&](TParagraph& cell) { AddCellToSelection(cell); });
  }
  SelectionChanged();
  return table != nullptr;
}

void TQXRTFDataCursor::SpanMarkedCells(bool wholeRows) {
  DropSelectionEnds();
  TParagraph *first = nullptr, *last = nullptr;
  for (TParagraph* par = FirstPar(); par; par = par->Next()) {
    if (!par->Has(paprCellIsSelected)) continue;
    ++cellCount_;
    last = par;
    if (!first) first = par;
  }
  if (!first) return;
  if (wholeRows && first->ParentPar() != last->ParentPar()) {
    first = first->FirstSibling();
    last = last->LastSibling();
  }
  anchor_ = {first, 0};
  reach_ = EndOfParagraph(last->LastInnerChild());
}

bool TQXRTFDataCursor::SelectRow(TParagraph* par, CellMarking how) {
  if (!how.continueSelection || cellCount_ < 1) UnmarkAll();
  const TParagraph* row = !par || par->ParagraphType() == qxIsTableRow ? par : par->ParentRow();
  if (row && row->RTFData() == block_) {
    const bool select = !how.toggleSelection || !row->HasProp(paprCellIsSelected);
    for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) MarkCell(*cell, select);
  }
  SpanMarkedCells(false);
  return cellCount_ > 0;
}

bool TQXRTFDataCursor::SelectCell(TParagraph* par, CellMarking how) {
  if (!how.continueSelection || cellCount_ < 1) UnmarkAll();
  if (TParagraph* cell = par && par->RTFData() == block_ ? par->Cell() : nullptr)
    MarkCell(*cell, !how.toggleSelection || !cell->Has(paprCellIsSelected));
  SpanMarkedCells(true);
  return cellCount_ > 0;
}

// The table whose cells are selected. The ends may lie deeper, in tables inside those cells.
TParagraph* TQXRTFDataCursor::TableOfSelectedCells() const {
  if (cellCount_ < 1) return nullptr;
  TParagraph* start = Selection().start.par;
  TParagraph* table = start ? start->ParentTable() : nullptr;
  for (const TParagraph* par = start; par; par = par->ParentPar())
    if (par->Has(paprCellIsSelected) && par->Has(paprIsTable)) table = par->ParentTable();
  return table;
}

std::vector<TParagraph*> TQXRTFDataCursor::GetSelectedCells(SelectedCellsFilter filter) const {
  std::vector<TParagraph*> cells;
  const TParagraph* table = TableOfSelectedCells();
  if (!table) return cells;
  const auto add = [&](TParagraph& cell) {
    if (cell.Has(paprCellIsSelected) && !(filter.noMergedCols && cell.Has(paprColMerge)))
      cells.push_back(&cell);
  };
  if (filter.noNestedCells) {
    ForEachCell(*table, add);
    return cells;
  }
  const auto addNested = [&](TParagraph& outer) {
    add(outer);
    if (!outer.Has(paprCellIsSelected)) return;
    for (TParagraph* par = outer.ChildPar(); par; par = par->NextWithin(&outer))
      if (par->Has(paprIsTable) && !(filter.noMergedCols && par->Has(paprColMerge))) cells.push_back(par);
  };
  ForEachCell(*table, addNested);
  return cells;
}

std::vector<TextSpan> TQXRTFDataCursor::SelectedSpans() const {
  std::vector<TextSpan> spans;
  for (TParagraph* cell : GetSelectedCells({.noNestedCells = true})) spans.push_back(SubtreeSpan(*cell));
  if (spans.empty() && Selection()) spans.push_back(Selection());
  return spans;
}

}  // namespace vexa
