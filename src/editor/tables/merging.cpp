// Merging the selected cells, and taking vertical merges apart.
#include <algorithm>
#include <unordered_map>

#include "editor/editor.h"
#include "editor/tables/table_change.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/tables/cell_places.h"

namespace vexa {

namespace {

bool IsSelectedCell(const TParagraph* cell) {
  return cell && cell->Has(paprCellIsSelected);
}

bool JoinsRightNeighbour(const TParagraph* cell) {
  return IsSelectedCell(cell->NextPar());
}

// The cells of a column that are merged stand above each other, so a cell can only go when none of those
// behind it takes part in a vertical merge.
bool ShiftsVerticalMerge(const TParagraph& cell) {
  for (const TParagraph* each = cell.NextPar(); each; each = each->NextPar())
    if (each->Has(paprRowMerge) || MergedCellBelow(*each)) return true;
  return false;
}

TParagraph* SelectedCellAbove(const TParagraph& cell) {
  TParagraph* above = CellAbove(cell);
  return IsSelectedCell(above) ? above : nullptr;
}

// Text goes into the top cell itself while that is empty, else into a new paragraph at its end,
// and the child paragraphs follow, so the reading order stays. A new paragraph sheds the borders
// it may have taken over with the layout, as they belonged to a cell.
void MoveContentsUp(TParagraph& cell, TParagraph& top) {
  if (cell.IsEmpty(true, {}, {})) return;
  if (cell.CharCount() > 0) {
    TParagraph& line = top.IsEmpty() ? top : *top.AppendChild();
    line.TakeLook(cell, LookPart::Layout);
    if (&line != &top) LeaveBorders(line);
    cell.MoveChar(0, cell.CharCount(), line, 0);
  }
  if (cell.HasChildren()) top.AppendChildren(cell.UnlinkChildren());
}

// The merged cell ends where this one did. Called for each cell on the way down, it leaves the
// line of the lowest one that has a line.
void TakeBottomLine(TParagraph& top, const TParagraph& bottom) {
  if (!HasLine(&bottom, kBottomBorderFlag)) return;
  top.ASetAdd(attr::BorderFlags, kBottomBorderFlag);
  for (const uint8_t code : {attr::BorderWidthB, attr::BorderColorB, attr::BorderTypeB})
    top.ASetNeutral(code, bottom.AGetDef(code, 0));
}

bool IsMergedDownwards(const TParagraph* cell) {
  return MergedCellBelow(*cell) != nullptr;
}

}  // namespace

bool EditorTables::CombineCells() {
  // The parts of a merged cell belong to it.
  for (const TParagraph* cell : TextCursor()->GetSelectedCells({.noNestedCells = true}))
    for (TParagraph* part = cell->NextPar(); part && part->Has(paprColMerge); part = part->NextPar())
      if (!part->Has(paprCellIsSelected)) TextCursor()->SelectCell(part, {.continueSelection = true});
  // Read again, as the loop above may have widened the selection.
  const std::vector<TParagraph*> cells = TextCursor()->GetSelectedCells({.noNestedCells = true});
  if (Readonly() || std::ranges::none_of(cells, JoinsRightNeighbour)) return false;
  TableChange change(*this);
  if (cells.front()->ParentPar() == cells.back()->ParentPar())
    change.KeepOnly(*cells.front()->ParentPar());
  else
    change.Keep(*cells.front()->ParentTable());
  // One answer for all merges of the call: a single one that would shift a vertical merge makes
  // all of them keep their cells.
  bool keep = Has(qxKeepCellsWhenCombiningCells);
  for (const TParagraph* cell : cells)
    keep = keep || (JoinsRightNeighbour(cell) && ShiftsVerticalMerge(*cell));
  // From right to left, so that a right border travels along: with A, B and C selected, B takes it
  // from C and A then takes it from B. The other way round A would look at B too early.
  for (auto each = cells.rbegin(); each != cells.rend(); ++each) {
    TParagraph& cell = **each;
    if (!JoinsRightNeighbour(&cell)) continue;
    if (HasLine(cell.NextPar(), kRightBorderFlag)) cell.ASetAdd(attr::BorderFlags, kRightBorderFlag);
    TextCursor()->SetPlace({&cell, 0});
    cell.MergeCell(keep);
  }
  return change.Done();
}

bool EditorTables::CombineCellsVertically() {
  const std::vector<TParagraph*> cells = TextCursor()->GetSelectedCells({.noNestedCells = true});
  if (Readonly() || std::ranges::none_of(cells, [](const auto* cell) { return SelectedCellAbove(*cell); }))
    return false;
  TableChange change(*this);
  TParagraph& table = *cells.front()->ParentTable();
  change.Keep(table);
  std::unordered_map<const TParagraph*, TParagraph*> tops;  // at which the merge of a cell starts
  for (TParagraph* cell : cells) {
    TParagraph*& top = tops[cell];
    const TParagraph* above = SelectedCellAbove(*cell);
    if (!above) {
      // The topmost selected cell may itself hang below a merge that starts outside the selection;
      // the contents belong where that starts.
      for (top = cell; top->Has(paprRowMerge) && CellAbove(*top);) top = CellAbove(*top);
      continue;
    }
    // Needs the upper cells earlier in the list, or at() throws. With three cells in a column, the
    // second finds the first as its top, and the third finds it through the entry of the second.
    top = tops.at(above);
    change.Isolate(*cell);
    MoveContentsUp(*cell, *top);
    TakeBottomLine(*top, *cell);
    cell->Include(paprRowMerge);
  }
  MarkMergeStarts(table);
  HideSelection();
  TextCursor()->SetPlace({cells.front(), 0});
  return change.Done();
}

bool EditorTables::CombineCellsVertHorz() {
  if (Readonly() || TextCursor()->ParBlockCount() < 2) return false;
  const EditorChange oneStep(*this);
  const bool across = CombineCells();
  // The vertical merge stands on the left of the ||, so it runs whatever the first step returned.
  return CombineCellsVertically() || across;
}

bool EditorTables::SplitCellsVertically() {
  std::vector<TParagraph*> cells = TextCursor()->GetSelectedCells();
  if (cells.empty() && TableCell()) cells = {TableCell()};
  if (Readonly() || std::ranges::none_of(cells, IsMergedDownwards)) return false;
  TableChange change(*this);
  change.Keep(*cells.front()->ParentTable());
  for (TParagraph* cell : cells) {
    // A cell that spans columns is taken apart in all of them.
    do {
      cell->Exclude(paprRowMergeFirst);
      // Goes down before it clears: the flag removed is that of the cell just reached, and the
      // next lookup starts from there.
      for (TParagraph* part = cell; (part = MergedCellBelow(*part));) part->Exclude(paprRowMerge);
    } while ((cell = cell->NextPar()) && cell->Has(paprColMerge));
  }
  return change.Done();
}

void EditorTables::GetSelectedCells(std::vector<TParagraph*>* all, std::vector<TParagraph*>* outer) const {
  for (const TParagraph* par = FirstParOf(DisplayedText()); par; par = par->NextPar()) {
    if (!IsTablePar(par)) continue;
    ForEachCell(*par, [&](TParagraph& cell) {
      if (!IsSelectedCell(&cell)) return;
      if (all) all->push_back(&cell);
      // Leaves out a cell whose neighbours on both sides are selected: of A, B and C selected in a
      // row, all gets three and outer gets A and C.
      if (outer && !(IsSelectedCell(cell.PrevPar()) && IsSelectedCell(cell.NextPar())))
        outer->push_back(&cell);
    });
  }
}

}  // namespace vexa
