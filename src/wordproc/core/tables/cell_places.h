// Which cells stand above each other. A cell spans columns in one of two ways: it is followed by cells that
// are merged into it, or it is simply wider, and its row has fewer cells than the others.
//
//   | a  <  | c |      | a     | c |
//   | d | e | f |      | d | e | f |
#pragma once

#include <vector>

#include "platform/runtime/scope_exit.h"
#include "wordproc/core/fwd.h"

namespace vexa {

constexpr int kEdgeTolerance = 30;  // twips that rounding may have moved an edge by

// In twips from the row's start: the left edge of each cell, and last the right edge of the row.
std::vector<int> EdgesOfCells(const TParagraph& row);
// The cell of the row that starts where this one does; nothing when there is none, or no row.
TParagraph* CellInLineWith(const TParagraph& cell, const TParagraph* row);
// The cells that stand in this one's column, or in the columns that it spans. One that reaches beyond these
// is left out.
std::vector<TParagraph*> CellsOfColumn(const TParagraph& cell);
TParagraph* CellAbove(const TParagraph& cell);
TParagraph* CellBelow(const TParagraph& cell);

// Where a step down leads: in a row with another number of cells to the one that lies below.
TParagraph* CellOneStepDown(const TParagraph& cell);

// The cell below, when it is merged into this one.
TParagraph* MergedCellBelow(const TParagraph& cell);
// Gives paprRowMergeFirst to the cells at which a vertical merge starts, and to no others.
void MarkMergeStarts(const TParagraph& table);

// For its lifetime the wide cells of a table are cut into merged ones, so that a column is the cells of one
// number. The rows must outlive it.
class SpreadColumns {
 public:
  // With a cell, only in the rows that have one in line with it.
  explicit SpreadColumns(const TParagraph& table, const TParagraph* cell = nullptr);
  ~SpreadColumns() noexcept(false);
  SpreadColumns(const SpreadColumns&) = delete;
  SpreadColumns& operator=(const SpreadColumns&) = delete;

 private:
  std::vector<TParagraph*> rowsToFold_;
  BlockEnd end_;
};

}  // namespace vexa
