// Making tables, rows and cells.
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/tables/row_builder.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

ParagraphPtr NewTablePart(const TParagraph& model, TQXParagraphType type, bool dontCopyStyle) {
  ParagraphPtr par = NewParagraphFor(model, type);
  // A row takes the attributes of a table, but is none of its style.
  if (!dontCopyStyle) model.ParagraphType() == type ? par->TakeLook(model) : par->Assign(&model);
  // The flag is what makes a standard paragraph a cell. AppendNewCell climbs the parents until it
  // meets it.
  if (type == qxIsSTDPar) par->Include(paprIsTable);
  return par;
}

// Makes the continuation of a vertical merge: it looks like the cell above, but always carries
// paprRowMerge and never paprRowMergeFirst, even if the merge starts in the cell above.
ParagraphPtr NewCellBelow(const TParagraph& above) {
  ParagraphPtr cell = NewParagraphFor(above);
  cell->TakeLook(above);
  cell->SetProp((above.Prop() | TParProp{paprRowMerge, paprIsTable}) - TParProp{paprRowMergeFirst});
  cell->MarkStale();
  return cell;
}

// True when the row got a cell.
bool ContinueVerticalMerges(const TParagraph& rowAbove, TParagraph& row) {
  const int cellsBefore = row.ChildrenCount();
  TParagraph* cell = row.ChildPar();
  // A merged cell above puts a continuation in front of the current cell, which then waits for the
  // next column; any other uses up one cell. With A, B, C above, B merged, and x, y in the row,
  // the result is x, B's continuation, y. Once the row's cells are used up, the first unmerged
  // cell above ends the walk, so that no gap arises.
  for (const TParagraph* above = rowAbove.ChildPar(); above; above = above->NextPar()) {
    if (above->Prop().HasAny({paprRowMerge, paprRowMergeFirst}))
      cell ? cell->SetPrevPar(NewCellBelow(*above)) : row.AppendChild(NewCellBelow(*above));
    else if (cell)
      cell = cell->NextPar();
    else
      break;
  }
  return row.ChildrenCount() > cellsBefore;
}

// Both rows must have the same number of cells, since the model is not tested for its end. EndRow
// checks that.
void TakeRelativeWidths(const TParagraph& from, TParagraph& row) {
  const TParagraph* model = from.ChildPar();
  for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar(), model = model->NextPar()) {
    cell->ASet(attr::COLWIDTH_PC, model->AGetDef(attr::COLWIDTH_PC, 0));
    cell->ADel(attr::COLWIDTH);
  }
}

}  // namespace

// ---- Row by row, for readers

TQXTableRowStyle::TQXTableRowStyle(TParagraph& table, TParagraph* row)
    : TQXTextStyle(table.RTFProps()), table_(&table), row_(row) {
  table.Exclude(paprDisableAutoFit);
  if (TParagraph* outermost = table.ParentParentTable()) outermost->Exclude(paprDisableAutoFit);
}

// The builder is itself a text style, and the cell takes the attributes that it has at the moment
// of the call. The first cell goes to the front of the row, or of the table if there is no row,
// and later ones behind the last.
TParagraph* TQXTableRowStyle::InputCell() {
  ParagraphPtr cell = NewParagraphFor(*table_);
  cell->Assign(this);
  cell->Include(paprIsTable);
  return lastCell_ = lastCell_ ? lastCell_->SetNextPar(std::move(cell))
                               : (row_ ? row_ : table_)->PrependChildren(std::move(cell));
}

void TQXTableRowStyle::DeleteLastCell() {
  if (!lastCell_) return;
  const UndoPause pause(*lastCell_);
  // The cell before it becomes the last one before the deletion, so InputCell goes on behind that,
  // or at the front again if there is none.
  std::exchange(lastCell_, lastCell_->PrevPar())->DeleteParagraph();
}

TParagraph* TParagraph::CreateTable(TParagraph* afterPar) {
  if (!afterPar) throw Error("CreateTable - AfterPar may not be nil");
  if (IsRow(afterPar)) return nullptr;
  constexpr TQXParagraphTypes kHolders{qxIsXMLTopLevel, qxIsXMLSubLevel, qxIsReportGroup};
  ParagraphPtr table = NewParagraphFor(*afterPar, qxIsTable);
  // Inside a cell or one of the holders the table becomes the first child, anywhere else the next
  // sibling.
  return afterPar->Has(paprIsTable) || kHolders.Has(afterPar->type_)
             ? afterPar->PrependChildren(std::move(table))
             : afterPar->LinkBehind(std::move(table));
}

std::unique_ptr<TQXTableRowStyle> TParagraph::CreateRow(TParagraph* afterRow, bool appendAtEnd) {
  if (type_ != qxIsTable) throw Error("Execute BeginRow only for paragraphs created by CreateTable");
  // appendAtEnd wins over afterRow. If neither gives a row to follow, the new one becomes the
  // first of the table.
  TParagraph* after = appendAtEnd ? LastChild() : IsRow(afterRow) ? afterRow : nullptr;
  ParagraphPtr row = NewParagraphFor(*this, qxIsTableRow);
  return std::make_unique<TQXTableRowStyle>(
      *this, after ? after->LinkBehind(std::move(row)) : PrependChildren(std::move(row)));
}

// Takes over the builder, which is gone after the call. A row that got no cells is deleted, and
// the row above is returned in its place, which may be null.
TParagraph* TParagraph::EndRow(std::unique_ptr<TQXTableRowStyle> builder) {
  if (!builder) return nullptr;
  TParagraph* row = builder->FirstRow();
  TParagraph* rowAbove = builder->LastRow();
  const UndoPause pause(*this);
  if (!row || !row->HasChildren()) {
    if (row) row->DeleteParagraph();
    return rowAbove;
  }
  const bool continued = rowAbove && builder->ContinueRowSpan() && ContinueVerticalMerges(*rowAbove, *row);
  if (continued) rowAbove->ASet(attr::ParKeepN, 1);
  // The counts are compared after ContinueVerticalMerges, which may have added the cells that were
  // lacking. Only rows of equal length can share widths.
  if (rowAbove && (continued || builder->RowsUseSameWidthPC()) &&
      row->ChildrenCount() == rowAbove->ChildrenCount())
    TakeRelativeWidths(*rowAbove, *row);
  else
    row->CorrectColWidthPC();
  return row;
}

// ---- One at a time, for editors

TParagraph* TParagraph::AppendNewTable(bool dontCopyStyle) {
  ParagraphPtr table = NewTablePart(*this, qxIsTable, dontCopyStyle);
  if (Has(paprIsTable)) return AppendChild(std::move(table));
  // For a row the table goes behind the whole table that holds the row, since it cannot stand
  // between rows.
  return (IsRow(this) && parent_ ? parent_ : this)->LinkBehind(std::move(table));
}

TParagraph* TParagraph::AppendNewRow(bool dontCopyStyle, TParagraph* lastRow) {
  if (!IsTable()) throw Error("AppendNewRow requires a table or row paragraph!");
  // A row is followed directly and lastRow is then ignored. The row that is followed is also the
  // model; an empty table is its own model.
  TParagraph* after = IsRow(this) ? this : lastRow ? lastRow : LastChild();
  ParagraphPtr row = NewTablePart(after ? *after : *this, qxIsTableRow, dontCopyStyle);
  // Its columns stand as those of the row before it.
  row->Put(paprRightToLeft, after && after->Has(paprRightToLeft));
  return after ? after->LinkBehind(std::move(row)) : AppendChild(std::move(row));
}

TParagraph* TParagraph::AppendNewCell(bool dontCopyStyle, int colSpan) {
  TParagraph* first = nullptr;
  if (IsRow(this)) {
    first = AppendChild(NewTablePart(HasChildren() ? *LastChild() : *this, qxIsSTDPar, dontCopyStyle));
  } else {
    TParagraph* cell = this;
    while (cell && !cell->Has(paprIsTable)) cell = cell->parent_;
    if (!cell) throw Error("AppendNewCell requires a cell or row paragraph!");
    // With a colSpan the new cell must not land inside a group of merged columns, so it goes
    // behind the group's end.
    TParagraph* groupEnd = colSpan > 0 && cell->Has(paprColMergeFirst) ? cell->EndSpanH() : nullptr;
    first = (groupEnd ? groupEnd : cell)->LinkBehind(NewTablePart(*cell, qxIsSTDPar, dontCopyStyle));
  }
  first->Put(paprColMergeFirst, colSpan >= 2);
  // The first cell counts as one column, so a colSpan of 3 adds two merged cells behind it, and 0
  // or 1 adds none.
  for (TParagraph* last = first; colSpan-- >= 2;) {
    last = last->LinkBehind(NewTablePart(*last, qxIsSTDPar, dontCopyStyle));
    last->Include(paprColMerge);
  }
  return first;
}

TParagraph* TParagraph::RowAppend() {
  // For a table nested in a row this is the surrounding row, not the last one of the table itself.
  TParagraph* row = IsRow(this) ? this : type_ == qxIsTable && !ParentRow() ? RowLast() : ParentRow();
  return row ? row->Duplicate({.copyChildren = true}) : nullptr;
}

// ---- Putting in order

TableCheck TParagraph::CheckTable(bool addRowSpanProp) {
  // Goes from the last row up, so that the length of a merge is known when its first cell is
  // reached. Two continuations count 1 and 2, and the cell above them gets a span of 3. On the way
  // the topmost header row and the lowest footer row are kept.
  TableCheck check;
  if (type_ != qxIsTable || !IsRow(LastChild())) return check;
  std::vector<int> mergedBelow;  // by column
  TParagraph* row = LastChild();
  for (; IsRow(row); row = row->prev_) {
    if (row->Has(paprIsHeader)) check.headerRow = row;
    if (row->Has(paprIsFooter) && !check.footerRow) check.footerRow = row;
    if (row->ChildrenCount() > std::ssize(mergedBelow)) mergedBelow.resize(row->ChildrenCount());
    auto below = mergedBelow.begin();
    for (TParagraph* cell = row->ChildPar(); cell; cell = cell->next_, ++below) {
      const bool continues = cell->Has(paprRowMerge);
      // Must be read before the counter is set back for the rows above. A cell with no
      // continuation below has span 0, not 1.
      const int span = !continues && *below > 0 ? *below + 1 : 0;
      *below = continues ? *below + 1 : 0;
      cell->Put(paprRowMergeFirst, span > 0);
      if (addRowSpanProp) cell->ASetNeutral(attr::RowSpan, span);
    }
  }
  // The walk stops at the first child that is not a row, and then row is not null.
  check.onlyRows = row == nullptr;
  return check;
}

bool TParagraph::AdjustTableRow() {
  if (!IsRow(this) || !HasChildren()) return false;
  for (TParagraph* cell = ChildPar(); cell; cell = cell->next_) cell->Include(paprIsTable);
  return true;
}

void TParagraph::ValidateTable() {
  if (type_ != qxIsTable) return;
  bool hasCells = false;
  for (const TParagraph* row = ChildPar(); row && !hasCells; row = row->next_) hasCells = row->HasChildren();
  if (!hasCells) {
    // A table without a single cell goes as a whole. The caller must not use it afterwards.
    DeleteParagraph();
    return;
  }
  for (TParagraph* next = LastChild(); next;) {
    // The neighbour is taken before the row may be deleted.
    TParagraph* row = std::exchange(next, next->prev_);
    if (IsRow(row) && !row->HasChildren()) row->DeleteParagraph();
  }
}

}  // namespace vexa
