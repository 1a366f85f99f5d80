#include "wordproc/core/tables/row_col_array.h"

#include <algorithm>

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

TQXRowColArray::TQXRowColArray(TParagraph* table) : table_(table) {
  if (!table || table->ParagraphType() != qxIsTable)
    throw Error("TQXRowColArray can only be used with tables.");
  Refresh();
}

void TQXRowColArray::Refresh() {
  std::vector<const TParagraph*> rows;
  colCount_ = 0;
  equalColCount_ = true;
  for (const TParagraph* row = table_->ChildPar(); row; row = row->NextPar()) {
    if (row->ParagraphType() != qxIsTableRow) continue;
    rows.push_back(row);
    colCount_ = std::max(colCount_, row->ChildrenCount());
    equalColCount_ &= row->ChildrenCount() == rows.front()->ChildrenCount();
  }
  rowCount_ = table_->ChildrenCount();
  cells_.assign(Index(rowCount_, 0), {});
  for (int line = 0; line < std::ssize(rows); ++line) FillRow(line, *rows[line]);
}

void TQXRowColArray::FillRow(int line, const TParagraph& row) {
  if (row.HasChildren()) row.ChildPar()->Exclude(paprColMerge);
  size_t index = Index(line, 0);
  for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar(), ++index) {
    const bool continues = cell->Has(paprColMerge);
    const bool isContinued = cell->NextPar() && cell->NextPar()->Has(paprColMerge);
    TQXRowColArrayRec& entry = cells_[index];
    entry.par = cell;
    entry.flags.Put(qxflIsColSpanFirst, !continues && isContinued);
    entry.flags.Put(qxflIsColSpan, continues);
    entry.flags.Put(qxflIsColSpanLast, continues && !isContinued);
  }
}

void TQXRowColArray::SetFlags(int row, int col, TQXRowColArrayFlags flags) {
  if (Inside(row, col)) cells_[Index(row, col)].flags = flags;
}

void TQXRowColArray::SetA(int row, int col, int value) {
  if (Inside(row, col)) cells_[Index(row, col)].a = value;
}

void TQXRowColArray::SetB(int row, int col, int value) {
  if (Inside(row, col)) cells_[Index(row, col)].b = value;
}

}  // namespace vexa
