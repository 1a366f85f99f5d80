// Sorting and filtering the rows of a table.

#include <algorithm>

#include "editor/editor.h"
#include "editor/tables/table_change.h"
#include "platform/runtime/scope_exit.h"
#include "wordproc/core/tables/cell_places.h"

namespace vexa {

namespace {

// Takes them out of the list, from its start or its end.
TQXParagraphList TakeRows(TQXParagraphList& rows, int count, bool fromEnd) {
  TQXParagraphList taken;
  // From the end, the index stays put while the list shrinks: of 5 rows with a count of 2, index 3
  // gives the fourth row and then the fifth, so their order is kept. A count beyond the list takes
  // all of it.
  const int from = fromEnd ? std::max(rows.Count() - count, 0) : 0;
  for (; count > 0 && from < rows.Count(); --count) {
    taken.Add(rows.Release(from));
    rows.Delete(from);
  }
  return taken;
}

void SortAndFilterRows(TParagraph* table, const SortRequest& request, const TableChange& change) {
  // Rows that share a cell stay together.
  TQXListLoadItemsMode mode = request.mode;
  for (TParagraph* row = table->ChildPar(); row; row = row->NextPar()) {
    // Only sorting moves rows, so a mere filter leaves pairs between them alone.
    if (request.rowCompare) change.Isolate(*row);
    if (!row->HasProp(paprRowMerge)) continue;
    mode.Add(qxListSubListOnRowMerge);
    mode.Remove(qxListSimpleDataRows);
  }

  const bool closedBelow = HasLineBelow(*table->LastChild());
  // A filter may take them away.
  TParagraph* const first = request.rowFilter ? nullptr : table->ChildPar();
  TParagraph* const last = request.rowFilter ? nullptr : table->LastChild();
  const ParagraphPtr breaks = TParagraph::Create(table->RTFData());
  // The breaks stay at the start of the table: they wait in a paragraph of their own and go to
  // whichever row is first afterwards.
  MoveBreaks(*table->ChildPar(), *breaks);
  TQXParagraphList rows = table->GetChildrenAsList();
  TQXParagraphList top = TakeRows(rows, request.skipFirst, false);
  TQXParagraphList bottom = TakeRows(rows, request.skipLast, true);
  TQXListOfParagraphList groups;
  groups.LoadItems(rows, mode, request.column);
  // Runs also when a comparison or filter throws, so that the table gets its rows back. It is
  // declared behind the lists it uses, which therefore still exist when it runs.
  const ScopeExit putBack([&] {
    groups.WriteItems(rows);
    for (TQXParagraphList* each : {&top, &rows, &bottom}) table->SetChildrenFromList(*each);
    MoveBreaks(*breaks, *table->ChildPar());
    KeepFrame(first, last);
    if (closedBelow) DrawLineBelow(*table->LastChild());
  });
  if (request.rowCompare) {
    groups.Sort([&](TParagraph& a,
                    TParagraph& b) { return request.rowCompare(a, b, request.column, request.compareMode); },
                request.column, request.compareMode, request.templatePar);
  }
  if (request.rowFilter)
    groups.Filter([&](TParagraph& row) { return request.rowFilter(row, request.column); }, false,
                  request.templatePar);
}

}  // namespace

void EditorTables::TableFilterSort(TParagraph* table, const SortRequest& request) {
  if (!IsTablePar(table) || !table->HasChildren() || Readonly()) return;
  TableChange change(*this);
  HideSelection();
  change.Keep(*table);
  // Declared behind the change, so Done runs before that ends, also when a callback throws, and
  // after the rows are back.
  const ScopeExit done([&] { change.Done(); });
  SortAndFilterRows(table, request, change);
}

void EditorTables::TableFilterSort(SortRequest request, const TParagraph* cell) {
  if (!cell) cell = ActiveParagraph();
  // Any paragraph inside a cell will do, as Cell() finds the one round it.
  if (!cell || !(cell = cell->Cell()) || !cell->ParentTable() || Readonly()) return;
  TParagraph& table = *cell->ParentTable();
  TableChange change(*this);
  HideSelection();
  change.Keep(table);
  const ScopeExit done([&] { change.Done(); });
  request.templatePar = cell->ParentPar()->SourceTemplate();
  const auto sort = [&] {
    // Read at the moment of sorting, because spreading the columns may have given the cell another
    // number.
    request.column = cell->SiblingNr();
    SortAndFilterRows(&table, request, change);
  };
  if (request.templatePar) return sort();  // such rows are alike
  // Behind a wide cell the column has another number.
  const SpreadColumns spread(table, cell);
  sort();
}

int EditorTables::BasisRowCompare(const TParagraph& first, const TParagraph& second, int column,
                                  TQXParagraphCompareModes mode) const {
  // Where either side is no row or has no such cell, the two count as equal.
  if (first.ParagraphType() != qxIsTableRow || second.ParagraphType() != qxIsTableRow) return 0;
  const TParagraph *a = first.Children(column), *b = second.Children(column);
  if (!a || !b) return 0;
  const int order = a->ComparePar(*b, CompareParOptions{.asNumber = mode.Has(qxCompareNumbers),
                                                        .ignoreCase = !mode.Has(qxCompareCasesensitive)});
  return mode.Has(qxCompareSortReverse) ? -order : order;
}

TQXParagraphListCompareObj EditorTables::BasisRowComparison() const {
  // Holds a bare pointer to this object, which has to outlive the comparison.
  return std::bind_front(&EditorTables::BasisRowCompare, this);
}

}  // namespace vexa
