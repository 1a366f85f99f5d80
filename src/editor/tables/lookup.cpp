// The table round the cursor, and tables and paragraphs by name.
#include "editor/editor.h"
#include "editor/tables/table_change.h"
#include "wordproc/core/tables/cell_text.h"

namespace vexa {

namespace {

// Tests the given paragraph itself first, so a caller that wants a later table passes the one
// behind it. It walks siblings only and does not look into cells; null comes back as null.
TParagraph* FirstTableFrom(TParagraph* par) {
  while (par && !IsTablePar(par)) par = par->NextPar();
  return par;
}

}  // namespace

TParagraph* EditorTables::Table() const {
  const TParagraph* par = TextCursor()->ActiveParagraph();
  return par ? par->ParentTable() : nullptr;
}

TParagraph* EditorTables::TableRow() const {
  const TParagraph* par = TextCursor()->ActiveParagraph();
  return par ? par->ParentRow() : nullptr;
}

TParagraph* EditorTables::TableCell() const {
  const TParagraph* par = TextCursor()->ActiveParagraph();
  return par ? par->Cell() : nullptr;
}

void EditorTables::SetTable(TParagraph* table) {
  if (!IsTablePar(table)) throw Error("Table expected in assignment!");
  SetActiveParagraph(PlaceInText({table, 0}).par);
}

void EditorTables::SetTableRow(TParagraph* row) {
  if (!row || row->ParagraphType() != qxIsTableRow) throw Error("Row expected in assignment!");
  SetActiveParagraph(PlaceInText({row, 0}).par);
}

// A cell is known by its paprIsTable flag, whereas a table and a row are known by their paragraph
// type. Unlike those, it is made active directly, without PlaceInText.
void EditorTables::SetTableCell(TParagraph* cell) {
  if (!cell || !cell->Has(paprIsTable)) throw Error("Cell expected in assignment!");
  SetActiveParagraph(cell);
}

// The caret must stand in the innermost last paragraph of the cell, at or behind its last
// character. Outside a table the null cell ends the test before the caret is looked at.
bool EditorTables::TableAtEndOfCell() const {
  const TParagraph* cell = TableCell();
  const TextPlace caret = TextCursor()->Place();
  return cell && caret.par == cell->LastInnerChild() && caret.pos >= caret.par->CharCount();
}

int EditorTables::TableColNumber() const {
  return TableCell() ? TableCell()->SiblingNr() : -1;
}

int EditorTables::TableRowNumber() const {
  return TableRow() ? TableRow()->RowNr() : -1;
}

// A number that has no cell leaves the caret where it is, and so does a cursor outside a table.
void EditorTables::SetTableColNumber(int col) {
  if (TParagraph* cell = CellIn(TableRow(), col)) SetActiveParagraph(cell);
}

void EditorTables::SetTableRowNumber(int row) {
  if (TParagraph* cell = GetCell(row, 0)) SetActiveParagraph(cell);
}

int EditorTables::TableColCount() const {
  return TableRow() ? TableRow()->ColCount() : -1;
}

int EditorTables::TableRowCount() const {
  return Table() ? Table()->RowCount() : -1;
}

TParagraph* EditorTables::GetCell(int row, int col) const {
  return Table() ? CellIn(Table()->Children(row), col) : nullptr;
}

bool EditorTables::IsFirstLine() {
  if (!Memo()->HasData() || !ActiveParagraph()) return true;
  UpdateLayout();
  return !ActiveParagraph()->Prev() && TextCursor()->ActiveLine() == 0;
}

bool EditorTables::IsLastLine() {
  if (!Memo()->HasData() || !ActiveParagraph()) return true;
  UpdateLayout();
  return !ActiveParagraph()->Next() && TextCursor()->ActiveLine() >= ActiveParagraph()->LastLine();
}

// The column comes before the row, the other way round than in GetCell. An empty name means the
// table round the cursor here, but the first table of the displayed text in MoveToTable. A name
// may belong to a paragraph that is no table, and the call then returns false.
bool EditorTables::MoveToCell(int col, int row, std::u16string_view tableName) {
  const TParagraph* table = tableName.empty() ? Table() : FindParagraph(tableName);
  TParagraph* cell = IsTablePar(table) ? CellIn(table->Children(row), col) : nullptr;
  return cell && TextCursor()->MoveTo(&FirstLineOf(*cell), 0);
}

bool EditorTables::MoveToTable(std::u16string_view tableName) {
  TParagraph* table = nullptr;
  if (tableName.empty()) {
    table = FindTable({});
  } else if (tableName == u"{NESTEDTABLE}") {
    table = TableCell() ? FirstTableFrom(TableCell()->ChildPar()) : nullptr;
  } else if (tableName == u"{NEXTTABLE}") {
    const TParagraph* par = ActiveParagraph();
    // From inside a table the search goes on behind that table; a paragraph that is itself a table
    // is passed over in the same way by NextPar.
    if (!IsTablePar(par) && Table()) par = Table();
    table = par ? FirstTableFrom(par->NextPar()) : nullptr;
  } else {
    table = RTFData()->FindTableByName(tableName, ActiveText());
  }
  if (!table) return false;
  TextCursor()->MoveTo(PlaceInText({table, 0}));
  GetCharAttr();
  return true;
}

TParagraph* EditorTables::FindTable(std::u16string_view tableName) const {
  return tableName.empty() ? FirstTableFrom(FirstParOf(DisplayedText())) : FindParagraph(tableName);
}

TParagraph* EditorTables::FindParagraph(std::u16string_view name) const {
  // Sets the bits from 0 up to and including qxIsTextBoxPar: were its number 3, 2 << 3 is 16, and
  // 16 - 1 is 15, which is bits 0 to 3.
  const auto upToTextBoxes = TQXParagraphTypes::FromBits((uint64_t{2} << qxIsTextBoxPar) - 1);
  return RTFData()->FindParByName(name, ActiveText(), {.types = upToTextBoxes});
}

TParagraph* EditorTables::FindCell(std::u16string_view name) const {
  return RTFData()->FindParByName(name, nullptr, {.types = {qxIsSTDPar}, .needProps = {paprIsTable}});
}

TParagraph* EditorTables::FindParWithText(std::u16string_view text) const {
  return RTFData()->FindParWithText(text, ActiveText());
}

TParagraph* EditorTables::FindTextBoxPar(std::u16string_view name, TQXTextBoxAutoCreate autoCreate) {
  TParagraph* box = RTFData()->FindParByName(name, ActiveText(), {.types = {qxIsTextBoxPar}});
  if (box || autoCreate == qxDontCreate || Readonly() || !CheckHasBody()) return box;
  TQXRTFDataBlock& text = *ActiveText();
  // Null stands for no predecessor, which is what qxCreateAtStart wants.
  TParagraph* after = autoCreate == qxCreateAtEnd     ? text.LastPar()
                      : autoCreate == qxAppendAtStart ? text.LastParWithType(qxIsTextBoxPar)
                                                      : nullptr;
  TableChange change(*this);
  box = text.InsertParEx(after, false, qxIsTextBoxPar);
  box->SetName(name);
  // No table is kept here: undo only has to delete the new box, so the record is made once it
  // exists.
  change.Save(box, qxuDeletePar);
  change.Done();
  return box;
}

}  // namespace vexa
