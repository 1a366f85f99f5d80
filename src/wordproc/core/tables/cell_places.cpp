/*
 * Finds which cells of different rows stand above one another, even where the rows have different
 * numbers of cells. EdgesOfCells adds up the widths of a row to a list of edges, and
 * CellInLineWith compares two such lists; the searches above and below and the marking of vertical
 * merges rest on it. CellsOfColumn takes its edges from SavedWidths instead. SpreadColumns cuts
 * the cells of shorter rows along the grid of the fullest row while it lives, and its destructor
 * joins the pieces again.
 */
#include "wordproc/core/tables/cell_places.h"

#include <algorithm>
#include <cstdlib>

#include "platform/runtime/numbers.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/paragraph/place_edits.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/tables/asked_width.h"
#include "wordproc/core/tables/saved_widths.h"

namespace vexa {
namespace {

bool NamesAllWidths(const TParagraph& row) {
  const TParagraph* cell = row.ChildPar();
  while (cell && AskedWidth::Of(*cell).IsAny()) cell = cell->NextPar();
  return !cell;
}

// The part of the cell's width that lies behind the cut goes to a new cell, which is merged into it.
TParagraph* CutCell(TParagraph& cell, int left, int cut, int right) {
  TParagraph& piece = *cell.AppendNewCell();
  piece.SetProp(piece.Prop() | (cell.Prop() & kVerticalMerge) | TParProp{paprColMerge});
  // A cell that is itself a merged piece must not become the start of a second group.
  cell.Put(paprColMergeFirst, !cell.Has(paprColMerge));
  if (const AskedWidth asked = AskedWidth::Of(cell); asked.IsAny()) {
    // A cell from 0 to 3000 that asks for 3000 twips and is cut at 1000 keeps 1000 and gives 2000
    // away. The piece gets the difference, so rounding loses nothing.
    const AskedWidth kept{MulDiv(asked.twips, cut - left, right - left),
                          MulDiv(asked.share, cut - left, right - left)};
    kept.PutOn(cell);
    (asked - kept).PutOn(piece);
  }
  return &piece;
}

// A cell covers the columns whose middle lies in it.
void SpreadRow(const TParagraph& row, const std::vector<int>& grid) {
  const std::vector<int> edges = EdgesOfCells(row);
  auto right = edges.begin();
  size_t column = 0;
  for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) {
    int left = *right++;
    // With a grid of 0, 1000, 2000, 3000 and a cell from 0 to 2000, the middle 1500 lies inside
    // and the cell is cut at 1000, while 2500 does not. The test that fails has already counted
    // its column, which is thus the first of the next cell.
    while (++column + 1 < grid.size() && (grid[column] + grid[column + 1]) / 2 < *right && left < *right) {
      const int cut = std::clamp(grid[column], left, *right);
      cell = CutCell(*cell, left, cut, *right);
      left = cut;
    }
  }
}

// Undoes CutCell: widths are added up again, and the right border comes from the piece, which
// stood at the outer edge. It joins all merged columns of the row, so it must not run on a row
// that had some before.
void FoldRow(const TParagraph& row) {
  for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) {
    while (ContinuesRight(cell->NextPar())) {
      const AskedWidth added = AskedWidth::Of(*cell->NextPar());
      if (added.IsAny()) (AskedWidth::Of(*cell) + added).PutOn(*cell);
      if (HasLine(cell->NextPar(), kRightBorderFlag)) cell->ASetAdd(attr::BorderFlags, kRightBorderFlag);
      cell->NextPar()->DeleteParagraph();
    }
    cell->Exclude(paprColMergeFirst);
  }
}

// Also of one that was not laid out yet.
int WidthOfAnyTable(const TParagraph& table) {
  constexpr int kWidthWithoutPage = 9000;
  if (const int width = table.IsWidthTw(); width > 0) return width;
  int room = 0;
  if (const TParagraph* outer = table.ParentPar() ? table.ParentPar()->Cell() : nullptr)
    room = outer->IsWidthTw();
  else if (table.Document())
    room = table.CurrentSection()->TextAreaWidth();
  // Without a layout the width comes from the room in the outer cell or on the page, less the
  // margins. A room of 9000 with margins of 500 on each side and half the whole width gives 4000.
  if (room <= 0) return kWidthWithoutPage;
  room -= table.AGetDef(attr::BoxMarginLeft, 0) + table.AGetDef(attr::BoxMarginRight, 0);
  return std::max(MulDiv(room, table.AGetDef(attr::BoxWidth_PC, kWholeWidthPC), kWholeWidthPC), 1);
}

}  // namespace

std::vector<int> EdgesOfCells(const TParagraph& row) {
  constexpr int kFarthestEdge = 1 << 28;
  // The shares divide what the fixed widths leave. In a table of 9000, a cell of 3000 twips and
  // two with half a share each give the edges 0, 3000, 6000 and 9000.
  const int shared = std::max(WidthOfAnyTable(*row.ParentPar()) - row.AGetAllColWidth(), 0);
  std::vector<int> edges{0};
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) {
    const AskedWidth asked = AskedWidth::Of(*cell);
    const int width =
        asked.IsAny() ? asked.twips + MulDiv(shared, asked.share, kWholeWidthPC) : cell->IsWidthTw();
    // Edges never go back and never pass the farthest one, so the sum cannot overflow. There is
    // one more edge than there are cells.
    edges.push_back(edges.back() + std::clamp(width, 0, kFarthestEdge - edges.back()));
  }
  return edges;
}

TParagraph* CellInLineWith(const TParagraph& cell, const TParagraph* row) {
  if (!row) return nullptr;
  const TParagraph& own = *cell.ParentPar();
  TParagraph* byNumber =
      row->ChildrenCount() == own.ChildrenCount() ? row->Children(cell.SiblingNr()) : nullptr;
  // If a row does not name all its widths, the edges say too little, and with equal counts the
  // cell of the same number is taken.
  if (byNumber && !(NamesAllWidths(own) && NamesAllWidths(*row))) return byNumber;
  const size_t number = cell.SiblingNr();
  const std::vector<int> ownEdges = EdgesOfCells(own), edges = EdgesOfCells(*row);
  if (byNumber && edges == ownEdges) return byNumber;  // also one that has no room left
  const int left = ownEdges[number];
  auto edge = edges.begin();
  for (TParagraph* each = row->ChildPar(); each; each = each->NextPar(), ++edge) {
    // A cell without width shares its left edge with the next one and would be found in its place.
    const bool takesRoom = edge[1] > edge[0];
    if (std::abs(*edge - left) <= kEdgeTolerance && takesRoom) return each;
  }
  // Some files are careless with the widths of their rows.
  const bool isNear =
      byNumber && 2 * std::abs(edges[number] - left) <
                      std::min(edges[number + 1] - edges[number], ownEdges[number + 1] - left);
  // The left edges may differ by less than half the narrower cell. With widths of 1000 and 1200, a
  // distance of 400 passes and 600 does not.
  return isNear ? byNumber : nullptr;
}

std::vector<TParagraph*> CellsOfColumn(const TParagraph& cell) {
  const TParagraph& firstRow = *cell.ParentPar()->FirstSibling();
  const SavedWidths widths(firstRow);
  struct Span {
    TParagraph* cell;
    int left, right;
  };
  // Cells merged in a row count as one span, held by its first cell and reaching to the right edge
  // of its last.
  const auto spansOf = [&](const TParagraph& row) {
    std::vector<Span> spans;
    const std::vector<SavedCell> cells = widths.CellsOf(row);
    auto place = cells.begin();
    for (TParagraph* each = row.ChildPar(); each; each = each->NextPar(), ++place)
      if (each->Has(paprColMerge) && !spans.empty())
        spans.back().right = place->right;
      else
        spans.push_back({each, place->left, place->right});
    return spans;
  };
  const std::vector<Span> own = spansOf(*cell.ParentPar());
  auto column = own.begin();
  while (column + 1 != own.end() && column[1].cell->SiblingNr() <= cell.SiblingNr()) ++column;
  const auto sameEdges = [](const Span& a, const Span& b) { return a.left == b.left && a.right == b.right; };
  std::vector<TParagraph*> cells;
  for (const TParagraph* row = &firstRow; row; row = row->NextPar()) {
    const std::vector<Span> spans = spansOf(*row);
    if (std::ranges::equal(spans, own, sameEdges)) {
      cells.push_back(spans[column - own.begin()].cell);  // and no narrow neighbour
      continue;
    }
    // Other rows give every span that fits between the edges of the column, which may be several
    // or none.
    for (const Span& span : spans)
      if (span.left >= column->left - kEdgeTolerance && span.right <= column->right + kEdgeTolerance)
        cells.push_back(span.cell);
  }
  return cells;
}

TParagraph* CellAbove(const TParagraph& cell) {
  return CellInLineWith(cell, cell.ParentPar()->PrevPar());
}

TParagraph* CellBelow(const TParagraph& cell) {
  return CellInLineWith(cell, cell.ParentPar()->NextPar());
}

TParagraph* CellOneStepDown(const TParagraph& cell) {
  const TParagraph* row = cell.ParentRow();
  const TParagraph* next = row ? row->NextPar() : nullptr;
  return next && next->ChildrenCount() != row->ChildrenCount() ? cell.RowDownXLog() : cell.RowDown();
}

TParagraph* MergedCellBelow(const TParagraph& cell) {
  const TParagraph* row = cell.ParentPar()->NextPar();
  TParagraph* below = row && row->HasProp(paprRowMerge) ? CellBelow(cell) : nullptr;
  return ContinuesDown(below) ? below : nullptr;
}

// Goes by the position of the cells, whereas CheckTable compares them by number.
void MarkMergeStarts(const TParagraph& table) {
  ForEachCell(table, [](TParagraph& cell) {
    cell.Put(paprRowMergeFirst, !cell.Has(paprRowMerge) && MergedCellBelow(cell));
  });
}

SpreadColumns::SpreadColumns(const TParagraph& table, const TParagraph* cell) {
  const TParagraph* fullest = table.ChildPar();
  for (const TParagraph* row = fullest; row; row = row->NextPar())
    if (row->ChildrenCount() > fullest->ChildrenCount()) fullest = row;
  if (!fullest) return;
  const std::vector<int> grid = EdgesOfCells(*fullest);
  for (TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
    if (row->ChildrenCount() == fullest->ChildrenCount()) continue;
    if (cell && !CellInLineWith(*cell, row)) continue;
    // Noted before the cutting, after which the row would have merged columns in any case. A row
    // that had its own is not folded, as FoldRow would join those too.
    if (!row->HasProp(paprColMerge)) rowsToFold_.push_back(row);
    SpreadRow(*row, grid);
  }
}

// The noted rows must still exist here. Folding may throw, and the destructor lets that through.
SpreadColumns::~SpreadColumns() noexcept(false) {
  end_.Do([&] {
    for (const TParagraph* row : rowsToFold_) FoldRow(*row);
  });
}

}  // namespace vexa
