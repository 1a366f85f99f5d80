// What a saved file says of the widths in a table: what its page shows, whatever its cells ask for. Writers
// only spell it.
#pragma once

#include <optional>
#include <vector>

#include "wordproc/core/tables/shared_width.h"

namespace vexa {

struct SavedCell {
  const TParagraph* cell = nullptr;
  int twips = 0;  // with the parts behind it that have no width of their own; these have 0
  int share = 0;  // hundredths of a percent of the table, where all cells of the row name shares; else 0
  // Its place among the columns, in twips from the row's start. Each part has its own.
  int left = 0, right = 0;
  int columns = 1;        // that lie between these
  bool hasWidth = false;  // else it has only what the others leave to it, and may say nothing
};

// Twips. The room is that for the table, where the caller knows it.
int WidthOfTable(const TParagraph& firstRow, std::optional<int> room = {});

class SavedWidths {
 public:
  // For all rows of the table from this one on.
  explicit SavedWidths(const TParagraph& firstRow, std::optional<int> room = {});

  int TableWidth() const { return shared_.Width(); }
  // The width that the file names for the table; 0 if the table names none in twips. Where the page makes it
  // narrower, that is the width on the page, and so it is with a margin at the right, which files cannot
  // name.
  int NamedWidth() const;
  const std::vector<int>& Columns() const { return columns_; }  // their right edges
  std::vector<SavedCell> CellsOf(const TParagraph& row) const;

 private:
  std::vector<SavedCell> PlacedCells(const TParagraph& row, const std::vector<int>& textColumns) const;

  const TParagraph* table_;         // none where the rows have none
  bool isOfWebPage_, fitsItsText_;  // only the layout knows the columns then
  SharedWidth shared_;
  // The columns of a table that fits its text: right edges, 0 where no cell ends.
  std::vector<int> textColumns_;
  std::vector<int> columns_;
};

}  // namespace vexa
