// The widths that cells and tables ask for: absolute ones in twips, relative ones in 1/100 percent.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

constexpr int kSameEdge = 72;   // borders this close are moved together
constexpr int kSameWidth = 15;  // what rounding to device units may have changed

void SetAbsoluteWidth(TParagraph& cell, int twips) {
  cell.ASet(attr::COLWIDTH, twips);
  cell.ADel(attr::COLWIDTH_PC);
}

void Resize(TParagraph& cell, int twips) {
  SetAbsoluteWidth(cell, twips);
  cell.SetCellWidthTwips(twips);
}

int LeftEdgeOf(const TParagraph& cell) {
  int edge = 0;
  for (const TParagraph* left = cell.PrevPar(); left; left = left->PrevPar()) edge += WantedWidth(*left);
  return edge;
}

// A generated cell stands for its template, whose table is the list of template rows.
TParagraph* CellOrTemplate(const TParagraph& par) {
  TParagraph* cell = par.Cell();
  while (cell && cell->HasSourceTemplate() && cell->SourceTemplate()->ParentPar())
    cell = cell->SourceTemplate();
  return cell;
}

// Rows with another number of cells have no such column.
template <class Visit>
void ForColumnOf(const TParagraph& cell, Visit visit) {
  const int column = cell.SiblingNr();
  const int count = cell.SiblingCount();
  for (TParagraph* row = cell.ParentPar()->FirstSibling(); row; row = row->NextPar())
    if (row->ChildrenCount() == count) visit(*row->Children(column));
}

void SetRelativeWidth(TParagraph& cell, int widthPC, int freed, bool distributeToAll) {
  cell.ASet(attr::COLWIDTH_PC, widthPC);
  cell.ADel(attr::COLWIDTH);
  std::vector<TParagraph*> takers;
  for (TParagraph* other = cell.NextPar(); other; other = distributeToAll ? other->NextPar() : nullptr)
    if (!distributeToAll || other->AHasAttrib(attr::COLWIDTH_PC)) takers.push_back(other);
  const int count = static_cast<int>(takers.size());
  for (TParagraph* taker : takers)
    taker->AInc(attr::COLWIDTH_PC, freed / count + (taker == takers.back() ? freed % count : 0), 0);
}

TParagraph* CellEndingNear(const TParagraph& row, int edge, int newEdge) {
  int left = 0;
  for (TParagraph* cell = row.ChildPar(); cell && left < newEdge; cell = cell->NextPar()) {
    left += WantedWidth(*cell);
    if (std::abs(left - edge) <= kSameEdge) return cell;
  }
  return nullptr;
}

// The cells on the right make up for the change.
void MoveRightBorder(TParagraph& cell, int newEdge) {
  if (cell.NextPar() && cell.NextPar()->Has(paprColMerge)) return;
  TParagraph* start = &cell;
  int oldWidth = WantedWidth(cell);
  while (start->Has(paprColMerge) && start->PrevPar()) {
    start->ADel(attr::COLWIDTH);
    start->ASet(attr::COLWIDTH_PC, 0);
    start->layout.isWidth = 0;
    start = start->PrevPar();
    oldWidth += WantedWidth(*start);
  }
  const int width = std::max(newEdge - LeftEdgeOf(*start), 0);
  Resize(*start, width);
  int freed = oldWidth - width;
  for (TParagraph* right = cell.NextPar(); right && freed != 0; right = right->NextPar()) {
    const int wanted = WantedWidth(*right) + freed;
    Resize(*right, std::max(wanted, 0));
    freed = std::min(wanted, 0);
  }
}

// Returns by how much the row is too wide.
int FitRow(TParagraph& row, int tableWidth, const FixRightCellOptions& options) {
  std::vector<int> widths;
  int sum = 0;
  bool absolute = false;
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) {
    sum += widths.emplace_back(WantedWidth(*cell));
    absolute |= cell->AHasAttrib(attr::COLWIDTH);
  }
  TParagraph* last = row.LastChild();
  auto width = widths.begin();
  if (options.convertToPercent) {
    for (TParagraph* cell = sum > 0 ? row.ChildPar() : nullptr; cell; cell = cell->NextPar()) {
      cell->ADel(attr::COLWIDTH);
      cell->ASet(attr::COLWIDTH_PC, Round(double(*width++) / sum * kWholeWidthPC));
    }
    return 0;
  }
  if (!absolute && sum > 0) return 0;  // its shares fit into any table
  int rest = tableWidth - (sum - widths.back());
  if (sum < tableWidth) Resize(*last, rest);
  if (sum <= tableWidth) {
    if (sum == tableWidth) SetAbsoluteWidth(*last, rest);
    return 0;
  }
  if (options.adjustByPercent) {
    rest = tableWidth;
    for (TParagraph* cell = row.ChildPar(); cell != last; cell = cell->NextPar()) {
      const int scaled = Round(double(tableWidth) * *width++ / sum);
      SetAbsoluteWidth(*cell, scaled);
      rest -= scaled;
    }
  } else if (rest <= 0) {
    return sum - tableWidth;
  }
  SetAbsoluteWidth(*last, rest);
  return 0;
}

int FixCellWidth(TParagraph& cell, int snap) {
  const std::optional<int> stored = cell.AGet(attr::COLWIDTH);
  if (!stored && cell.Has(paprColMerge)) {  // the cell that it continues has got its width too
    cell.ASet(attr::COLWIDTH_PC, 0);
    return 0;
  }
  int width = stored ? *stored : cell.CellWidthTwips();
  if (snap > 0) width = Round((width + 1.0) / snap) * snap;
  if (width <= 0 || (stored && snap < 1 && std::abs(*stored - width) <= kSameWidth))
    return std::max(stored.value_or(0), 0);
  SetAbsoluteWidth(cell, width);
  return width;
}

int FixRowWidths(TParagraph& row, int snap) {
  bool settled = snap < 1;
  for (const TParagraph* cell = row.ChildPar(); cell && settled; cell = cell->NextPar())
    settled = cell->AHasAttrib(attr::COLWIDTH) || cell->AGet(attr::COLWIDTH_PC) == 0;
  if (settled) return row.AGetAllColWidth();
  int sum = 0;
  for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) sum += FixCellWidth(*cell, snap);
  return sum;
}

// A row that is marked as having merged cells takes the widths of a plain one.
int CopyPatternWidths(TParagraph& row) {
  const TParagraph* pattern = row.FirstSibling();
  while (pattern && (!IsRow(pattern) || pattern->Has(paprColMergeFirst) ||
                     pattern->ChildrenCount() != row.ChildrenCount()))
    pattern = pattern->NextPar();
  if (!pattern) return 0;
  TParagraph* cell = row.ChildPar();
  for (const TParagraph* model = pattern->ChildPar(); model; model = model->NextPar(), cell = cell->NextPar())
    if (const auto width = model->AGet(attr::COLWIDTH)) SetAbsoluteWidth(*cell, *width);
  return pattern->AGetAllColWidth();
}

int FixTableWidths(TParagraph& table, int snap) {
  int widest = 0;
  for (TParagraph* first : {table.ChildPar(), table.TemplatePar()}) {
    for (const bool merged : {false, true}) {
      for (TParagraph* row = first; row; row = row->NextPar())
        if (IsRow(row) && row->Has(paprColMergeFirst) == merged)
          widest = std::max(widest, row->FixAllCellWidths(snap));
    }
  }
  if (widest <= 0) return 0;
  if (const auto width = table.AGet(attr::BoxWidth)) return *width;
  table.ADel(attr::BoxWidth_PC);
  table.ASet(attr::BoxWidth, widest);
  return widest;
}

}  // namespace

int TParagraph::IsWidthTw() const {
  if (const auto width = type_ == qxIsTable ? AGet(attr::BoxWidth) : std::nullopt) return *width;
  if (layout.isWidth != 0 || Has(paprColMerge)) return CellWidthTwips();
  const TParagraph* row = ParentRow();
  if (!row) return 0;
  if (const int width = AGetDef(attr::COLWIDTH, 0)) return width;
  const TParagraph* table = row->ParentTable();
  if (!table) return 0;
  if (const auto share = AGet(attr::COLWIDTH_PC))
    return QXMulDiv(table->IsWidthTw() - row->AGetAllColWidth(), *share, kWholeWidthPC);
  return row->ColCount() > 0 ? table->IsWidthTw() / row->ColCount() : 0;
}

int TParagraph::CellWidthTwips() const {
  return XToTwips(*this, layout.isWidth);
}

void TParagraph::SetCellWidthTwips(int twips) {
  layout.isWidth = TwipsToX(*this, twips);
}

void TParagraph::SetMinMaxWidth(int minWidth, int maxWidth) {
  layout.minWidth = minWidth;
  layout.maxWidth = maxWidth;
}

int TParagraph::AGetAllColWidth() const {
  int64_t sum = 0;
  for (const TParagraph* cell = IsRow(this) ? ChildPar() : nullptr; cell; cell = cell->next_)
    sum += cell->AGetDef(attr::COLWIDTH, 0);
  return static_cast<int>(std::clamp<int64_t>(sum, INT32_MIN / 2, INT32_MAX / 2));
}

void TParagraph::CorrectColWidthPC() {
  if (!IsRow(this)) return;
  int64_t sum = 0;
  for (TParagraph* cell = ChildPar(); cell; cell = cell->next_) {
    if (cell->AHasAttrib(attr::COLWIDTH)) cell->ADel(attr::COLWIDTH_PC);
    sum += cell->AGetDef(attr::COLWIDTH_PC, 0);
  }
  if (sum <= 0) return;
  int64_t waiting = sum;
  int rest = kWholeWidthPC;
  for (TParagraph* cell = ChildPar(); cell; cell = cell->next_) {
    const auto share = cell->AGet(attr::COLWIDTH_PC);
    if (!share) continue;
    const int scaled =
        *share == waiting ? rest : std::clamp(Round(double(kWholeWidthPC) / sum * *share), 0, rest);
    cell->ASet(attr::COLWIDTH_PC, scaled);
    rest -= scaled;
    waiting -= *share;
  }
}

// ---- Whole columns and rows

void TParagraph::ASetColumn(uint8_t code, int value) {
  if (const TParagraph* cell = CellOrTemplate(*this))
    ForColumnOf(*cell, [&](TParagraph& each) { each.ASet(code, value); });
  else
    ASet(code, value);
}

void TParagraph::ADelColumn(uint8_t code) {
  if (const TParagraph* cell = CellOrTemplate(*this))
    ForColumnOf(*cell, [&](TParagraph& each) { each.ADel(code); });
  else
    ADel(code);
}

void TParagraph::ASetRow(uint8_t code, int value) {
  const TParagraph* cell = Cell();
  for (TParagraph* par = cell ? cell->FirstSibling() : this; par; par = cell ? par->next_ : nullptr)
    par->ASet(code, value);
}

void TParagraph::ASetColumnWidthPC(int widthPC, bool distributeToAll, bool onlyThisRow) {
  TParagraph* cell = CellOrTemplate(*this);
  if (!cell) return;
  const int tableWidth = ParentTable() ? ParentTable()->IsWidthTw() : 0;
  const int measured = tableWidth != 0 ? Round(double(WantedWidth(*cell)) / tableWidth * kWholeWidthPC) : 0;
  const int freed = cell->AGetDef(attr::COLWIDTH_PC, measured) - widthPC;
  const int level = cell->parent_->AGetDef(attr::GROUPLEVEL, 0);
  ForColumnOf(*cell, [&](TParagraph& each) {
    if (onlyThisRow ? &each == cell : each.parent_->AGetDef(attr::GROUPLEVEL, 0) == level)
      SetRelativeWidth(each, widthPC, freed, distributeToAll);
  });
}

void TParagraph::ASetColumnWidth(int currentEdge, int newEdge, bool onlyThisRow) {
  const TParagraph* own = onlyThisRow ? Cell() : CellOrTemplate(*this);
  if (!own) return;
  const int column = own->SiblingNr();
  const int count = own->SiblingCount();
  for (TParagraph* row = onlyThisRow ? own->parent_ : own->parent_->FirstSibling(); row;
       row = onlyThisRow ? nullptr : row->next_) {
    TParagraph* cell =
        row->ChildrenCount() == count ? row->Children(column) : CellEndingNear(*row, currentEdge, newEdge);
    if (cell && !cell->Has(paprRowMerge)) MoveRightBorder(*cell, newEdge);
  }
}

// ---- Fitting

int TParagraph::FixAllRightCellWidths(const FixRightCellOptions& options) {
  if (type_ != qxIsTable) return 0;
  const int width = AGetDef(attr::BoxWidth, options.tableDefWidth > 0 ? options.tableDefWidth : IsWidthTw());
  if (width <= 0) return 0;
  int overflow = 0;
  for (TParagraph* row : {ChildPar(), TemplatePar()}) {
    for (; row; row = row->next_)
      if (IsRow(row) && row->HasChildren()) overflow = std::max(overflow, FitRow(*row, width, options));
  }
  return overflow;
}

int TParagraph::FixAllCellWidths(int snapValue) {
  if (type_ == qxIsTable) return FixTableWidths(*this, snapValue);
  if (IsRow(this)) return Has(paprColMergeFirst) ? CopyPatternWidths(*this) : FixRowWidths(*this, snapValue);
  return Has(paprIsTable) ? FixCellWidth(*this, snapValue) : CellWidthTwips();
}

int TParagraph::FixAllCellWidthsOfGroup(int snapValue) {
  const TParagraph* group = ParentGroup();
  if (!group) return FixAllCellWidths(snapValue);
  int widest = 0;
  for (TParagraph* par = group->ChildPar(); par;
       par = par->type_ == qxIsReportGroup ? par->NextWithin(group) : par->NextAfter(group)) {
    if (par->type_ == qxIsTable) widest = std::max(widest, par->FixAllCellWidths(snapValue));
  }
  return widest;
}

void TParagraph::FixTableWidth() {
  if (type_ != qxIsTable) return;
  int widest = 0;
  for (const TParagraph* row = ChildPar(); row; row = row->next_) {
    for (const TParagraph* cell = IsRow(row) ? row->ChildPar() : nullptr; cell; cell = cell->next_)
      if (!cell->AHasAttrib(attr::COLWIDTH)) return;
    widest = std::max(widest, row->AGetAllColWidth());
  }
  ADel(attr::BoxWidth_PC);
  ASet(attr::BoxWidth, widest);
}

}  // namespace vexa
