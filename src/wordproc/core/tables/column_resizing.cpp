/*
 * Works out how wide a table is and gives one of its columns a new width. SetWidthOfColumn reads
 * the edges of all rows, changes the widths in the cell's own row, and reads that row's edges
 * again. The other rows follow from these two sets of edges: those with the same columns copy the
 * widths, and those with other columns have their edges moved in proportion. A cell's width is
 * either twips or a share, and setting one removes the other.
 */
#include "wordproc/core/tables/column_resizing.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "platform/runtime/numbers.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/tables/cell_places.h"

namespace vexa {
namespace {

constexpr int kWidthWithoutPage = 9000;

bool IsFixed(const TParagraph& cell) {
  return cell.AGetDef(attr::COLWIDTH, 0) > 0;
}

void FixWidth(TParagraph& cell, int twips) {
  cell.ASet(attr::COLWIDTH, twips);
  cell.ADel(attr::COLWIDTH_PC);
}

// Widths of 1000 and 3000 become a quarter and three quarters of kWholeWidthPC. A width counts as
// 1 at least, so a column of no width still gets a share and the sum is not zero.
void ShareRest(const std::vector<TParagraph*>& cells, const std::vector<int>& widths) {
  int64_t sum = 0;
  for (const int width : widths) sum += std::max(width, 1);
  for (size_t i = 0; i < cells.size(); ++i) {
    cells[i]->ADel(attr::COLWIDTH);
    cells[i]->ASet(attr::COLWIDTH_PC,
                   std::max(MulDiv(std::max(widths[i], 1), kWholeWidthPC, static_cast<int>(sum)), 1));
  }
}

bool SameEdges(const std::vector<int>& a, const std::vector<int>& b) {
  return std::ranges::equal(a, b, [](int x, int y) { return std::abs(x - y) <= kEdgeTolerance; });
}

// Steps through both rows together, so the model needs as many cells as the other row. SameEdges
// has compared the number of edges before this is called.
void TakeWidths(const TParagraph& from, const TParagraph& to) {
  const TParagraph* model = from.ChildPar();
  for (TParagraph* cell = to.ChildPar(); cell; cell = cell->NextPar(), model = model->NextPar())
    for (const uint8_t code : {attr::COLWIDTH, attr::COLWIDTH_PC})
      if (const std::optional<int> width = model->AGet(code))
        cell->ASet(code, *width);
      else
        cell->ADel(code);
}

// Where an edge comes to stand when the columns change from one row of edges to the other.
int MovedEdge(int edge, const std::vector<int>& before, const std::vector<int>& after) {
  // With edges 0, 1000, 3000 before and 0, 1500, 3000 after, 2000 lies halfway in the second
  // column and moves to 2250. An edge beyond the last one keeps its distance from it. Both rows
  // need two edges or more.
  size_t right = 1;
  while (right + 1 < before.size() && before[right] < edge) ++right;
  const int width = before[right] - before[right - 1];
  if (width <= 0 || edge >= before[right]) return after[right] + std::max(edge - before[right], 0);
  return after[right - 1] + MulDiv(edge - before[right - 1], after[right] - after[right - 1], width);
}

}  // namespace

int WidthOfTable(const TParagraph& table) {
  if (const int width = table.IsWidthTw(); width > 0) return width;
  int room = 0;
  if (const TParagraph* outer = table.ParentPar() ? table.ParentPar()->Cell() : nullptr)
    room = outer->IsWidthTw();
  else if (table.Document())
    room = table.CurrentSection()->TextAreaWidth();
  if (room <= 0) return kWidthWithoutPage;
  room -= table.AGetDef(attr::BoxMarginLeft, 0) + table.AGetDef(attr::BoxMarginRight, 0);
  return std::max(MulDiv(room, table.AGetDef(attr::BoxWidth_PC, kWholeWidthPC), kWholeWidthPC), 1);
}

void SetWidthOfColumn(TParagraph& cell, int twips) {
  const TParagraph& own = *cell.ParentPar();
  const int room = WidthOfTable(*own.ParentPar());
  const std::vector<int> before = EdgesOfCells(own);
  // Read before any width changes, as the old edges are what MovedEdge starts from.
  std::vector<std::pair<TParagraph*, std::vector<int>>> rows;
  for (TParagraph* row = own.FirstSibling(); row; row = row->NextPar())
    if (row != &own) rows.emplace_back(row, EdgesOfCells(*row));

  std::vector<TParagraph*> others, sharing;
  std::vector<int> widths, sharedWidths;
  int64_t sum = twips;
  size_t column = 0;
  for (TParagraph* each = own.ChildPar(); each; each = each->NextPar(), ++column) {
    if (each == &cell) continue;
    const int width = before[column + 1] - before[column];
    others.push_back(each);
    widths.push_back(width);
    sum += width;
    if (IsFixed(*each)) continue;
    sharing.push_back(each);
    sharedWidths.push_back(width);
  }
  // A host that names a width for every column in turn may ask for more than there is. Then all are as wide,
  // in proportion.
  const bool inBalance = IsFixed(cell) && std::abs(before.back() - room) <= kEdgeTolerance;
  // This makes the cell a fixed one, so inBalance had to be worked out before.
  FixWidth(cell, twips);
  // In a table of 9000 with three fixed columns of 3000, setting one to 4000 turns the other two
  // into equal shares of the rest. If the fixed widths ask for too much and the row was not in
  // balance, they stay.
  if (!sharing.empty())
    ShareRest(sharing, sharedWidths);
  else if (inBalance || sum < room)
    ShareRest(others, widths);

  const std::vector<int> after = EdgesOfCells(own);
  for (const auto& [row, edges] : rows) {
    if (SameEdges(edges, before)) {
      TakeWidths(own, *row);
      continue;
    }
    // With edges 0, 3000, 6000, 9000 before and 0, 4000, 6500, 9000 after, a cell over the first
    // two columns gets 6500. These cells end up with twips, even where they had shares.
    size_t index = 0;
    for (TParagraph* each = row->ChildPar(); each; each = each->NextPar(), ++index)
      FixWidth(
          *each,
          std::max(MovedEdge(edges[index + 1], before, after) - MovedEdge(edges[index], before, after), 0));
  }
}

}  // namespace vexa
