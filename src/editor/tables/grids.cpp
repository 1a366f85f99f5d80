// The template rows of data-bound tables.
#include "editor/editor.h"
#include "editor/tables/table_change.h"
#include "wordproc/core/io/abstract_interfaces.h"

namespace vexa {

namespace {

// One walk through an adapter, inside the groups that the new grid depends on. Without an adapter the cells
// only get their names.
class TCurrAddDynamicGridProcess {
 public:
  explicit TCurrAddDynamicGridProcess(TQXDataSetAbstractAdapter* adapter)
      : adapter_(adapter), data_(adapter ? adapter->BeginGroupAPI() : nullptr) {}

  // Groups are left innermost first, and before the API is closed. As a destructor it also runs
  // when AddDynamicGrid throws. Without an adapter, groups_ is empty.
  ~TCurrAddDynamicGridProcess() {
    for (; !groups_.empty(); groups_.pop_back()) adapter_->ExitGroup(data_, groups_.back());
    if (adapter_) adapter_->EndGroupAPI(data_);
  }

  // The groups of the parent grid are entered from the outside in, then possibly the grid's own,
  // because the columns are asked for inside them. Without an adapter there has to be a fieldList,
  // which AddDynamicGrid checks beforehand.
  void Open(const GridRequest& request) {
    const TParagraph* master = request.parentGrid ? request.parentGrid->TemplatePar() : nullptr;
    for (; adapter_ && master; master = master->NextPar())
      if (master->ParagraphType() == qxIsTableRowGroup) Enter(master->Name());
    if (adapter_ && adapter_->Options().Has(qxadRequireMasterGroup)) Enter(request.tableName);
    const int count = request.fieldList ? request.fieldList->Count() : adapter_->GetColumnCount(data_);
    for (int i = 0; i < count; ++i)
      fields_.push_back(request.fieldList ? request.fieldList->Line(i) : adapter_->GetColFieldname(data_, i));
  }

  int FieldCount() const { return static_cast<int>(fields_.size()); }

  // colNr counts from 1, while fields_ and the adapter count from 0. Negative row numbers stand
  // for header and footer and reach the adapter as 0 with a flag in state.
  void TableAddCellEvent(int rowNr, int colNr, TParagraph& cell) {
    const std::u16string& field = fields_[colNr - 1];
    cell.SetName(field);
    if (!adapter_) return;
    TQXAdapterCellStates state{qxstIsTemplate};
    state.Put(qxstIsHeader, rowNr == kHeaderRowNr);
    state.Put(qxstIsFooter, rowNr == kFooterRowNr);
    // The adapter can change state, so the branches below go by its answer and not by the flags
    // put in above.
    adapter_->TemplateUpdateCell(data_, colNr - 1, &cell, std::max(rowNr, 0), state);
    // The cell is only marked here, not deleted.
    if (state.Has(qxstRemoveThisCell)) {
      cell.Include(qxstParError);
    } else if (rowNr < 0 && state.Has(qxstIsHeader)) {
      TQXAdapterCellStates kind{qxstIsHeader};
      kind.Put(qxstIsLabel, cell.Has(paprIsCellLabel));
      Entitle(cell, field, kind);
    } else if (rowNr < 0 && state.Has(qxstIsFooter)) {
      cell.SetSourceTemplateIndex(adapter_->GetColFieldindex(data_, field));
    }
    // A label takes its title from the field of this cell but is written into the cell before it;
    // a first cell has none.
    if (state.Has(qxstIsLabel) && cell.PrevPar()) Entitle(*cell.PrevPar(), field, {qxstIsLabel});
  }

  void AfterCreation(std::u16string_view tableName, TParagraph*& grid) {
    if (adapter_) adapter_->AfterTemplateGridCreation(data_, tableName, grid);
  }

 private:
  void Enter(std::u16string_view group) { groups_.push_back(adapter_->EnterGroup(data_, group, {})); }

  void Entitle(TParagraph& cell, std::u16string_view field, TQXAdapterCellStates kind) {
    const int index = adapter_->GetColFieldindex(data_, field);
    // For an unknown field the index is negative: the text stays as it is, and the negative index
    // is still stored.
    if (index >= 0) cell.SetText(adapter_->GetColFieldTitle(data_, index, kind));
    cell.SetSourceTemplateIndex(index);
  }

  TQXDataSetAbstractAdapter* adapter_;
  TObject* data_;
  std::vector<TObject*> groups_;
  std::vector<std::u16string> fields_;
};

}  // namespace

// TableAdd builds the template rows with a column per field, and process fills each cell. The rows
// then either move into the template of the parent grid or make the new table a grid of its own.
TParagraph* EditorTables::AddDynamicGrid(const GridRequest& request) {
  TQXDataSetAbstractAdapter* adapter = request.adapter ? request.adapter : QXDataSetAdapter();
  TParagraph* parent = request.parentGrid;
  if (!adapter && !request.fieldList) throw Error("TQXDataSetAdapter is required");
  if (parent && !IsTablePar(parent)) throw Error("Subgrid can only be appended to a table");
  if (Readonly() || !CheckHasBody()) return nullptr;
  TQXTableAddOptions options = request.options | TQXTableAddOptions{qxtblCreateDynamicGrid};
  options.Remove(qxtblAllowNestedTables);
  // A subgrid is built outside the text, since only its rows are wanted.
  if (parent) options.Add(qxtblCreateTableAsFreeParagraph);

  TCurrAddDynamicGridProcess process(adapter);
  process.Open(request);
  TableChange change(*this);
  const auto onCell = [&](int rowNr, int colNr, TParagraph& cell) {
    process.TableAddCellEvent(rowNr, colNr, cell);
    // The caller's callback comes after the adapter and so has the last word on a cell.
    if (request.tableAddCellCallBack) request.tableAddCellCallBack(rowNr, colNr, cell);
  };
  ParagraphPtr free;
  TParagraph* grid = nullptr;
  // Without fields the adapter gets a bare table and can still add rows in AfterCreation; if there
  // are none after that, the error below is thrown.
  if (process.FieldCount() == 0) {
    free = TParagraph::Create(ActiveText());
    free->SetParagraphType(qxIsTable);
    grid = free.get();
  } else {
    const bool sameWidths = parent && options.Has(qxtblRowsUseSameWidthPC);
    grid = TableAdd({.colCount = process.FieldCount(),
                     .options = options,
                     .callBackForText = onCell,
                     .styles = request.styles,
                     .widthSourceRow = sameWidths ? parent->LastChild() : nullptr,
                     .rowGroupLevel = request.rowGroupLevel});
    // From here free owns the table, so an exception deletes it.
    if (options.Has(qxtblCreateTableAsFreeParagraph)) free.reset(grid);
  }
  process.AfterCreation(request.tableName, grid);
  if (!grid || !grid->HasChildren()) throw Error("No columns defined in dataset.");

  int index = 0;
  for (TParagraph* row = grid->ChildPar(); row; row = row->NextPar()) {
    // The name is set first, so the callback sees it and may change it. Its index counts the rows
    // from 0, header and footer included.
    row->SetName(request.tableName);
    if (request.doPrepareTemplateRow) request.doPrepareTemplateRow(Self(), *grid, index++, *row);
  }
  const UndoOff unrecorded(*RTFData());
  // Only the children move to the parent; the emptied table is deleted with free on return.
  if (parent) {
    if (TParagraph* group = parent->MoveChildrenToTemplate(*grid, true, request.rowGroupLevel))
      group->SetName(request.tableName);
  } else {
    grid->GridActivate(request.tableName, request.rowHeight, INT32_MAX);
    // A grid still held by free is handed over to the caller, who then owns it.
    if (grid == free.get()) grid = free.release();
  }
  change.Done();
  return parent ? parent : grid;
}

}  // namespace vexa
