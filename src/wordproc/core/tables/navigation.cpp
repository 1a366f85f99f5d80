// Finding one's way in a table: rows, columns, merged groups and neighbours.
#include <algorithm>

#include "platform/text/unicode.h"
#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

using Step = TParagraph* (TParagraph::*)() const;

bool IsStandardCell(const TParagraph& par) {
  return par.ParagraphType() == qxIsSTDPar && par.Has(paprIsTable);
}

bool StartsGroup(const TParagraph& par) {
  return par.Has(paprIsTable) && !par.Prop().HasAny({paprColMerge, paprRowMerge});
}

TParagraph* NearestAncestor(const TParagraph& par, TQXParagraphType type) {
  for (TParagraph* above = par.ParentPar(); above; above = above->ParentPar()) {
    if (above->ParagraphType() == type) return above;
    if (above->ParagraphType() == qxIsTextBoxPar) break;
  }
  return nullptr;
}

TParagraph* OutermostAncestor(const TParagraph& par, TQXParagraphType type) {
  TParagraph* found = nullptr;
  for (TParagraph* above = par.ParentPar(); above; above = above->ParentPar())
    if (above->ParagraphType() == type) found = above;
  return found;
}

const TParagraph* TableOf(const TParagraph& par) {
  return par.ParagraphType() == qxIsTable ? &par : par.ParentTable();
}

TParagraph* FirstRowFrom(TParagraph* par, Step step) {
  while (par && !IsRow(par)) par = (par->*step)();
  return par;
}

// The paragraph itself when it is a row, the row of a cell or of a paragraph directly in one.
const TParagraph* RowOf(const TParagraph& par) {
  return IsRow(&par) ? &par : par.IsCell() ? par.ParentRow() : nullptr;
}

// Without a column, the cell's own; the last cells of two rows belong together.
TParagraph* CellInNeighbourRow(const TParagraph& par, Step step, std::optional<int> column) {
  const TParagraph* cell = IsRow(&par) ? nullptr : par.Cell();
  const TParagraph* row = IsRow(&par) ? &par : cell ? cell->ParentPar() : nullptr;
  const TParagraph* other = row ? (row->*step)() : nullptr;
  if (!IsRow(other)) return nullptr;
  if (!cell) return other->ChildPar();
  if (column) return other->Children(std::min(*column, other->ChildrenCount() - 1));
  return cell->NextPar() ? other->Children(cell->SiblingNr()) : other->LastChild();
}

TParagraph* NextNotMerged(const TParagraph& par, Step step) {
  const TParagraph* start = par.StartSpan();
  TParagraph* cell = start ? (start->*step)() : nullptr;
  while (cell && cell->Has(paprColMerge)) cell = (cell->*step)();
  return cell;
}

// In whole points, so that edges which differ by rounding count as one.
int WidthInPoints(const TParagraph& cell) {
  return cell.IsWidthTw() / 20;
}

TParagraph* CellCovering(const TParagraph& row, int x) {
  TParagraph* cell = row.ChildPar();
  for (; cell && cell->NextPar(); cell = cell->NextPar())
    if ((x -= WidthInPoints(*cell)) < 0) break;
  return cell;
}

TParagraph* CellStartingFrom(const TParagraph& row, int x) {
  int start = 0;
  for (TParagraph* cell = row.ChildPar(); cell; start += WidthInPoints(*cell), cell = cell->NextPar())
    if (start >= x) return cell;
  return CellCovering(row, x);
}

TParagraph* CellByPosition(const TParagraph& par, Step step, TParagraph* (*find)(const TParagraph&, int)) {
  const TParagraph* own = par.Cell();
  if (!own) return nullptr;
  int x = 0;
  for (const TParagraph* left = own->PrevPar(); left; left = left->PrevPar()) x += WidthInPoints(*left);
  const TParagraph* row = own->ParentPar();
  while ((row = FirstRowFrom((row->*step)(), step))) {
    TParagraph* cell = find(*row, x);
    if (cell && !cell->Has(paprRowMerge)) return cell;
  }
  return nullptr;
}

}  // namespace

// ---- What a paragraph is, and what it lies in

bool TParagraph::IsCell() const {
  return Has(paprIsTable) || (type_ == qxIsSTDPar && parent_ && parent_->Has(paprIsTable));
}

bool TParagraph::IsHeaderRow() const {
  return Has(paprIsHeader) || (HasSourceTemplate() && SourceTemplate()->Has(paprIsHeader));
}

bool TParagraph::IsHeaderCell() const {
  return Has(paprIsTable) && (Has(paprIsHeader) || (parent_ && parent_->IsHeaderRow()));
}

bool TParagraph::HeadsRow() const {
  const TParagraph* cell = FirstSibling();
  while (cell && cell->IsHeaderCell()) cell = cell->NextPar();
  return IsHeaderCell() && cell;
}

bool TParagraph::IsFooterRow() const {
  return Has(paprIsFooter) || (HasSourceTemplate() && SourceTemplate()->Has(paprIsFooter));
}

bool TParagraph::IsNewPage() const {
  const TParagraph* row = ParentRow();
  return (row ? row : this)->Has(paprNewPage) && !DocumentHas(*this, qxfIgnoreHardPagebreaks);
}

void TParagraph::SetIsNewPage(bool on) {
  TParagraph* row = ParentRow();
  (row ? row : this)->Put(paprNewPage, on);
}

TParagraph* TParagraph::Cell() const {
  const TParagraph* par = this;
  while (par && !par->Has(paprIsTable)) par = par->parent_;
  return par && par->ParentTable() ? Self(par) : nullptr;
}

TParagraph* TParagraph::ParentTable() const {
  return NearestAncestor(*this, qxIsTable);
}

TParagraph* TParagraph::ParentRow() const {
  return NearestAncestor(*this, qxIsTableRow);
}

TParagraph* TParagraph::ParentCell() const {
  const TParagraph* par = this;
  while (par && par->type_ != qxIsTable) par = par->parent_;
  while (par && !par->Has(paprIsTable)) par = par->parent_;
  return Self(par);
}

TParagraph* TParagraph::ParentCellFromTable(const TParagraph* table) const {
  TParagraph* cell = Cell();
  while (cell && cell->ParentTable() != table) cell = cell->ParentCell();
  return cell;
}

TParagraph* TParagraph::ParentParentTable() const {
  return OutermostAncestor(*this, qxIsTable);
}

TParagraph* TParagraph::ParentParentRow() const {
  return OutermostAncestor(*this, qxIsTableRow);
}

// ---- Rows

TParagraph* TParagraph::Rows(int index) const {
  const TParagraph* table = TableOf(*this);
  return table ? table->Children(index) : nullptr;
}

TParagraph* TParagraph::TemplateRows(int index) const {
  if (type_ != qxIsTable) return nullptr;
  int nr = 0;
  for (TParagraph* row = TemplatePar(); row; row = row->next_) {
    if (!IsRow(row)) continue;
    if (index == nr++ || (index == -1 && row->Has(paprIsHeader)) || (index == -2 && row->Has(paprIsFooter)))
      return row;
  }
  return nullptr;
}

TParagraph* TParagraph::RowFirst() const {
  return type_ == qxIsTable ? FirstRowFrom(ChildPar(), &TParagraph::NextPar) : nullptr;
}

TParagraph* TParagraph::RowLast() const {
  return type_ == qxIsTable ? FirstRowFrom(LastChild(), &TParagraph::PrevPar) : nullptr;
}

int TParagraph::RowCount() const {
  const TParagraph* table = IsRow(this) ? parent_ : TableOf(*this);
  return table && table->children_ ? table->children_->RowCount() : 0;
}

int TParagraph::RowNr() const {
  const TParagraph* row = RowOf(*this);
  return row ? row->SiblingNr() : -1;
}

int TParagraph::RowLogNr() const {
  constexpr int kNoRow = -1000;
  const TParagraph* row = RowOf(*this);
  if (!row) return kNoRow;
  const auto kindOf = [](const TParagraph& par) {
    return par.Has(paprIsHeader) ? 1 : par.Has(paprIsFooter) ? 2 : 0;
  };
  const int kind = kindOf(*row);
  int before = 0;
  for (row = row->prev_; row; row = row->prev_) before += IsRow(row) && kindOf(*row) == kind;
  return kind == 0 ? before : -kind - 2 * before;
}

// ---- Columns

TParagraph* TParagraph::ColFirst() const {
  if (type_ == qxIsTable) return IsRow(ChildPar()) ? ChildPar()->ChildPar() : nullptr;
  return IsRow(this) ? ChildPar() : Has(paprIsTable) ? FirstSibling() : nullptr;
}

TParagraph* TParagraph::ColLast() const {
  const TParagraph* first = ColFirst();
  return first ? first->LastSibling() : nullptr;
}

TParagraph* TParagraph::Cols(int index) const {
  const TParagraph* first = ColFirst();
  return first ? first->Sibling(index) : nullptr;
}

TParagraph* TParagraph::GetCell(int row, int col) const {
  const TParagraph* found = Rows(row);
  return found ? found->Cols(col) : nullptr;
}

TParagraph* TParagraph::ColsByXOff(int twips) const {
  TParagraph* cell = ColFirst();
  for (; cell && cell->next_; cell = cell->next_)
    if ((twips -= cell->IsWidthTw()) < 0) break;
  return cell;
}

TParagraph* TParagraph::ColsByName(std::u16string_view name) const {
  TParagraph* cell = ColFirst();
  while (cell && !SameText(cell->Name(), name)) cell = cell->next_;
  return cell;
}

int TParagraph::ColCount() const {
  if (IsRow(this)) return Has(paprGridDataRowNeedData) ? 0 : ChildrenCount();
  if (type_ != qxIsTable) return Has(paprIsTable) ? SiblingCount() : 0;
  int count = 0;
  for (const TParagraph* row = ChildPar(); row; row = row->next_)
    if (IsRow(row)) count = std::max(count, row->ColCount());
  return count;
}

int TParagraph::ColNr() const {
  return !IsCell() ? -1 : (Has(paprIsTable) ? this : parent_)->SiblingNr();
}

int TParagraph::ColXOffTw() const {
  if (!IsCell()) return -1;
  int offset = 0;
  for (const TParagraph* left = (Has(paprIsTable) ? this : parent_)->prev_; left; left = left->prev_)
    offset += left->IsWidthTw();
  return offset;
}

// ---- Neighbours

TParagraph* TParagraph::ColPrior() const {
  return IsStandardCell(*this) ? prev_ : nullptr;
}

TParagraph* TParagraph::ColNext() const {
  return IsStandardCell(*this) ? next_ : nullptr;
}

TParagraph* TParagraph::NextCell() const {
  if (!Has(paprIsTable)) return nullptr;
  return next_ ? next_ : parent_ && IsRow(parent_->next_) ? parent_->next_->ChildPar() : nullptr;
}

TParagraph* TParagraph::PrevCell() const {
  if (!Has(paprIsTable)) return nullptr;
  return prev_ ? prev_ : parent_ && IsRow(parent_->prev_) ? parent_->prev_->LastChild() : nullptr;
}

TParagraph* TParagraph::RowNext() const {
  return CellInNeighbourRow(*this, &TParagraph::NextPar, std::nullopt);
}

TParagraph* TParagraph::RowPrior() const {
  return CellInNeighbourRow(*this, &TParagraph::PrevPar, std::nullopt);
}

TParagraph* TParagraph::GetRowNext(int bestColNr) const {
  return CellInNeighbourRow(*this, &TParagraph::NextPar, bestColNr);
}

TParagraph* TParagraph::GetRowPrior(int bestColNr) const {
  return CellInNeighbourRow(*this, &TParagraph::PrevPar, bestColNr);
}

TParagraph* TParagraph::ColLeft() const {
  return NextNotMerged(*this, &TParagraph::ColPrior);
}

TParagraph* TParagraph::ColRight() const {
  return NextNotMerged(*this, &TParagraph::ColNext);
}

TParagraph* TParagraph::RowUp() const {
  const TParagraph* start = StartSpan();
  const TParagraph* row = start ? FirstRowFrom(start->parent_->prev_, &TParagraph::PrevPar) : nullptr;
  return row ? row->Children(start->SiblingNr()) : nullptr;
}

TParagraph* TParagraph::RowDown() const {
  TParagraph* cell = Cell();
  const int column = cell ? cell->SiblingNr() : 0;
  while (cell) {
    const TParagraph* row = FirstRowFrom(cell->parent_->next_, &TParagraph::NextPar);
    cell = row ? row->Children(column) : nullptr;
    if (cell && !cell->Has(paprRowMerge)) break;
  }
  return cell;
}

TParagraph* TParagraph::RowUpXLog() const {
  return CellByPosition(*this, &TParagraph::PrevPar, CellStartingFrom);
}

TParagraph* TParagraph::RowDownXLog() const {
  return CellByPosition(*this, &TParagraph::NextPar, CellCovering);
}

// ---- Merged groups

TParagraph* TParagraph::StartSpan() const {
  TParagraph* own = Cell();
  TParagraph* cell = own;
  while (cell && cell->Has(paprColMerge)) cell = cell->ColPrior();
  while (cell && cell->Has(paprRowMerge)) cell = cell->RowPrior();
  return cell ? cell : own;
}

TParagraph* TParagraph::EndSpanV() const {
  TParagraph* last = nullptr;
  for (TParagraph* cell = RowNext(); cell && cell->Has(paprRowMerge); cell = cell->RowNext()) last = cell;
  return last;
}

TParagraph* TParagraph::EndSpanH() const {
  TParagraph* last = nullptr;
  for (TParagraph* cell = ColNext(); cell && cell->Has(paprColMerge); cell = cell->ColNext()) last = cell;
  return last;
}

int TParagraph::ColSpan() const {
  if (!StartsGroup(*this)) return -1;
  int span = 0;
  for (const TParagraph* cell = next_; cell && cell->Has(paprColMerge) && !cell->Has(paprRowMerge);
       cell = cell->next_)
    ++span;
  return span;
}

int TParagraph::RowSpan() const {
  if (!StartsGroup(*this)) return -1;
  int span = 0;
  for (const TParagraph* cell = RowNext(); cell && cell->Has(paprRowMerge); cell = cell->RowNext()) ++span;
  return span;
}

int TParagraph::RowMerge() const {
  if (!Has(paprIsTable) || !Has(paprRowMergeFirst) || !parent_) return 0;
  const int column = SiblingNr();
  int span = 0;
  for (const TParagraph* row = parent_->next_; row; row = row->next_, ++span) {
    const TParagraph* cell = row->Children(column);
    if (!cell || !cell->Has(paprRowMerge)) break;
  }
  return span;
}

}  // namespace vexa
