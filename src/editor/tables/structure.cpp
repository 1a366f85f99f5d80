// Inserting, deleting and splitting rows, columns and tables.
#include <algorithm>
#include <utility>
#include <vector>

#include "editor/editor.h"
#include "editor/tables/table_change.h"
#include "wordproc/core/io/web_frames.h"
#include "wordproc/core/tables/asked_width.h"
#include "wordproc/core/tables/cell_places.h"
#include "wordproc/core/tables/saved_widths.h"

namespace vexa {

namespace {

// A merged cell outlives its first column: the next one takes over.
TParagraph* HeirOnTheRight(const TParagraph& cell) {
  // Only a cell that starts a merge has one; a cell that continues one, or stands alone, gives
  // null.
  return !cell.Has(paprColMerge) && ContinuesRight(cell.NextPar()) ? cell.NextPar() : nullptr;
}

// The cell on the right gets the width, or the left one at the end of the row. A percentage is
// added as such; otherwise the widths are summed, 1000 and 500 making 1500, and the neighbour
// loses its percentage, which would no longer agree.
void GiveWidthToNeighbour(const TParagraph& cell) {
  TParagraph* neighbour = cell.NextPar() ? cell.NextPar() : cell.PrevPar();
  if (!neighbour) return;
  if (const auto share = cell.AGet(attr::COLWIDTH_PC)) {
    neighbour->AInc(attr::COLWIDTH_PC, *share, 0);
  } else if (const auto width = cell.AGet(attr::COLWIDTH)) {
    neighbour->ASet(attr::COLWIDTH, neighbour->AGetDef(attr::COLWIDTH, neighbour->IsWidthTw()) + *width);
    neighbour->ADel(attr::COLWIDTH_PC);
  }
}

void DeleteCellOfColumn(TParagraph& cell) {
  GiveWidthToNeighbour(cell);
  TParagraph* left = cell.PrevPar();
  if (TParagraph* heir = HeirOnTheRight(cell)) {
    HandOverContents(cell, *heir);
    heir->Exclude(paprColMerge);
    // The heir starts a merge only while another column follows: of three merged columns two stay
    // merged, of two the heir becomes a plain cell.
    heir->Put(paprColMergeFirst, ContinuesRight(heir->NextPar()));
  }
  if (left && !cell.NextPar() && HasLine(&cell, kRightBorderFlag))
    left->ASetAdd(attr::BorderFlags, kRightBorderFlag);
  cell.DeleteParagraph();
  // Looks at the new neighbour, so it comes after the deletion: a cell that spanned just the
  // deleted column besides its own is no longer a merge.
  if (left && !ContinuesRight(left->NextPar())) left->Exclude(paprColMergeFirst);
}

// Every row gains exactly one cell, so that merged cells stay above each other. One that spans the column
// spans both halves.
void HalveCellOfColumn(TParagraph& cell, bool before) {
  TParagraph* spanned = HeirOnTheRight(cell);
  // The merge is opened during the split and closed again below, with the new half in the middle:
  // a span of two columns becomes one of three.
  if (spanned) spanned->Exclude(paprColMerge);
  // For a column before, the cell stays as the empty left half and its text moves right. Merged
  // cells keep their text where it is.
  const bool textMoves = before && !spanned && !cell.Has(paprColMerge);
  TParagraph& half = *cell.SplitCell(textMoves ? 0 : INT32_MAX);
  if (textMoves && cell.HasChildren()) half.PrependChildren(cell.UnlinkChildren());
  half.SetProp(half.Prop() | (cell.Prop() & kVerticalMerge));
  half.SetStyleNr(cell.Style());
  if (!spanned) return;
  half.Include(paprColMerge);
  spanned->Include(paprColMerge);
}

// The cells that are merged into it from below are split with it.
void SplitMergedCell(TParagraph& top, int pos, TQXSplitCellMode mode) {
  std::vector<TParagraph*> parts;
  // All parts are gathered before the first split, since a split adds a cell to its row and could
  // upset the search for the cells below.
  for (TParagraph* part = &top; part; part = MergedCellBelow(*part)) parts.push_back(part);
  for (TParagraph* part : parts)
    if (TParagraph* other = part->SplitCell(pos, mode))
      other->SetProp(other->Prop() | (part->Prop() & kVerticalMerge));
}

std::vector<TParagraph*> ColumnOf(const TParagraph& cell) {
  std::vector<TParagraph*> cells;
  // Goes by sibling number, which means the same column in all rows only while the columns are
  // spread. Short rows add nothing.
  for (const TParagraph* row = cell.ParentTable()->ChildPar(); row; row = row->NextPar())
    if (TParagraph* each = row->Children(cell.SiblingNr())) cells.push_back(each);
  return cells;
}

// Twips, as the cells stand on the page. Tables of web pages fit their text, and each half would fit its own.
std::vector<std::pair<TParagraph*, int>> WidthsToKeep(const TParagraph& table) {
  std::vector<std::pair<TParagraph*, int>> widths;
  if (!FitsItsText(table) || table.CellWidthTwips() <= 0) return widths;
  const SavedWidths saved(*table.ChildPar());
  for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
    TParagraph* cell = row->ChildPar();
    // Both walks go in step: the exchange hands out the cell and moves on to the next. Edges at
    // 1440 and 4320 give a width of 2880.
    for (const SavedCell& each : saved.CellsOf(*row))
      widths.emplace_back(std::exchange(cell, cell->NextPar()), each.right - each.left);
  }
  return widths;
}

}  // namespace

// ---- Rows

bool EditorTables::InsertRowBeside(bool above) {
  TParagraph* row = TableRow();
  HideSelection();
  if (!row || Readonly()) return false;
  TableChange change(*this);
  change.Keep(*Table());
  TParagraph& added = InsertCopy(*row, {.linkBefore = above, .modes = {qxParCopyStyles}});
  DoInsertRow(added);
  TextCursor()->SetPlace(PlaceInText({&added, 0}));
  GetCharAttr();
  return change.DoneWith(added);
}

void EditorTables::RemoveTable(TParagraph& table, bool cursorBefore) {
  TableChange change(*this);
  HideSelection();
  change.Save(nullptr, qxuStoreCursorPos, qxutDeleteText);
  // Found while the table still has a place in the text.
  TParagraph* before = cursorBefore ? TextParagraphBackFrom(table.Prev()) : nullptr;
  change.RemoveParagraph(table);
  if (before) TextCursor()->SetPlace(EndOfParagraph(before));
  GetCharAttr();
  change.Done();
}

bool EditorTables::DeleteRow() {
  TParagraph* row = TableRow();
  HideSelection();
  if (!row || Readonly()) return false;
  TParagraph& table = *Table();
  if (table.ChildrenCount() == 1) {
    RemoveTable(table, true);
    return true;
  }
  TableChange change(*this);
  // Comes before Keep, which turns recording off: partners outside the row need records of their
  // own.
  for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar())
    change.RemovePartnersOutside(SubtreeSpan(*cell), {.ownHalvesToo = true});
  change.Keep(table);
  LeavePlace(*row);
  TParagraph& target = row->NextPar() ? *row->NextPar() : *row->PrevPar();
  // The caret keeps its offset in the neighbouring row, and InsideText brings it back into range
  // there.
  const int pos = CPPosInPar();
  row->DeleteParagraph();
  MarkMergeStarts(table);
  TextCursor()->SetPlace(InsideText({PlaceInText({&target, 0}).par, pos}));
  GetCharAttr();
  return change.Done();
}

bool EditorTables::SplitRow(TQXSplitRowMode mode) {
  TParagraph* cell = TableCell();
  if (!cell || Readonly()) return false;
  TParagraph* following = cell->NextPar();
  const bool intoNextRow =
      cell->ParentPar()->NextPar() && mode.HasAny({qxAppendToNextRow, qxPrependToNextRow});
  // A lone cell can move to an existing row, but splitting it off into a new one would leave
  // nothing behind.
  if (!intoNextRow && cell->SiblingCount() == 1) return false;
  TableChange change(*this);
  HideSelection();
  change.Keep(*Table());
  for (TParagraph* each = cell; each; each = each->NextPar()) change.Isolate(*each);
  TParagraph* left = cell->PrevPar();
  // Read before the cells move, as the cell on the left may become the last of its row and then
  // takes over this line.
  const bool closedOnTheRight = HasLine(cell->LastSibling(), kRightBorderFlag);
  if (!cell->SplitRow(mode)) return false;
  if (left && !left->NextPar() && closedOnTheRight) left->ASetAdd(attr::BorderFlags, kRightBorderFlag);
  TextCursor()->SetPlace(
      InsideText({following && mode.Has(qxOnlyMoveOneCell) ? following : cell, CPPosInPar()}));
  return change.Done();
}

// ---- Columns and cells

bool EditorTables::InsertColumn(bool before) {
  const TParagraph* cell = TableCell();
  if (!cell || Readonly()) return false;
  TableChange change(*this);
  HideSelection();
  change.Keep(*Table());
  const SpreadColumns spread(*Table());
  for (TParagraph* each : ColumnOf(*cell)) HalveCellOfColumn(*each, before);
  return change.Done();
}

bool EditorTables::DeleteColumn() {
  TParagraph* cell = TableCell();
  if (!cell || Readonly()) return false;
  TParagraph& table = *Table();
  if (table.ColCount() == 1) {
    RemoveTable(table, true);
    return true;
  }
  TableChange change(*this);
  HideSelection();
  change.Keep(table);
  {
    // Ends with this block, so that the table is validated and its merges are marked once the
    // columns are no longer spread.
    const SpreadColumns spread(table);
    if (TParagraph* beside = cell->NextPar() ? cell->NextPar() : cell->PrevPar())
      TextCursor()->SetPlace({beside, 0});
    for (TParagraph* each : ColumnOf(*cell)) {
      // With an heir the contents live on in the next cell, so their pairs can stay.
      if (!HeirOnTheRight(*each)) change.RemovePairsOf(*each);
      DeleteCellOfColumn(*each);
    }
  }
  table.ValidateTable();
  MarkMergeStarts(table);
  return change.Done();
}

bool EditorTables::SplitCells(bool before) {
  const bool selected = TextCursor()->IsSelected();
  std::vector<TParagraph*> cells =
      TextCursor()->GetSelectedCells({.noNestedCells = true, .noMergedCols = true});
  if (!selected && TableCell()) cells = {TableCell()};
  // Those below are split by SplitMergedCell together with the cell at the top of their merge.
  std::erase_if(cells, ContinuesDown);
  if (cells.empty() || Readonly()) return false;
  TQXSplitCellMode mode;
  mode.Put(qxOnlySplitMergedCells, selected && Has(qxAllowSplitOfCombinedCellsOnly));
  TableChange change(*this);
  change.Keep(*cells.front()->ParentTable());
  for (TParagraph* cell : cells) SplitMergedCell(*cell, selected && before ? 0 : INT32_MAX, mode);
  return change.Done();
}

// ---- Tables

bool EditorTables::DeleteTable() {
  if (!Table() || Readonly()) return false;
  RemoveTable(*Table(), false);
  return true;
}

bool EditorTables::CombineTables() {
  if (!Table() || !IsTablePar(Table()->NextPar()) || Readonly()) return false;
  TableChange change(*this);
  HideSelection();
  return Memo()->CombineAdjacentTables(nullptr, true) > 0 && change.Done();
}

bool EditorTables::SplitTable(bool pushApart) {
  TParagraph* row = TableRow();
  if (!row || !row->NextPar() || Readonly()) return false;
  TParagraph& table = *Table();
  if (FitsItsText(table)) UpdateLayout();
  TableChange change(*this);
  HideSelection();
  change.Save(nullptr, qxuStoreCursorPos, qxutChangeTable);
  // Measured before the split and put on after it, once the tables are recorded, so that undo
  // brings back the old widths.
  const auto widths = WidthsToKeep(table);
  TParagraph& second = *row->SplitTable(false);  // it records both tables
  for (const auto& [cell, width] : widths) AskedWidth{.twips = width}.PutOn(*cell);
  TParagraph& firstMoved = *second.ChildPar();
  for (TParagraph* cell = firstMoved.ChildPar(); cell; cell = cell->NextPar()) {
    TParagraph* above = CellInLineWith(*cell, row);
    // Touching rows can share a line that only the lower cell holds; pushed apart, the upper cell
    // needs one of its own.
    if (pushApart && above && HasLine(cell, kTopBorderFlag))
      above->ASetAdd(attr::BorderFlags, kBottomBorderFlag);
    // Nothing stands above this row any more that it could continue.
    cell->Exclude(paprRowMerge);
  }
  for (TParagraph* each : {&table, &second}) {
    MarkMergeStarts(*each);
    // Without Keep, Done knows no table to lay out, so both are marked here.
    each->IncludeProps({paprMustInit, paprMustReformat});
  }
  if (pushApart) change.Save(table.AppendParagraphAsNext(true), qxuDeletePar);
  TextCursor()->MoveTo(PlaceInText({&firstMoved, 0}));
  return change.Done();
}

}  // namespace vexa
