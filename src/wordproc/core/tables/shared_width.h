// How the cells of a table share its width: on the page, and so in saved files too.
//
// A cell asks for a width in twips, for a share of what those leave, or for nothing. One that spans a column
// of each kind has both, the share as a negative number. No column leaves the table: where the widest row
// asks for more than there is, or all ask for less, all rows are narrowed or widened alike, and stay in line.
// The last cell of a row takes the rest.
#pragma once

#include <vector>

#include "wordproc/core/basics/units.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// Rows without a table share their width with no others.
const TParagraph* NextRowOfTable(const TParagraph& row);

class SharedWidth {
 public:
  struct Options {
    int unitsPerInch = kTwipsPerInch;  // of all widths here
    bool byContent = false;            // the cells have been given widths in layout.isWidth
    std::vector<int> columns = {};     // the widths in rows with that many cells
  };
  SharedWidth() = default;
  SharedWidth(const TParagraph* firstRow, int width, Options options);

  int Width() const { return width_; }
  int Asked() const { return asked_; }  // by the widest row
  void SetWidth(int width) { width_ = width; }

  // The right edges of the cells, from the row's left edge. A merged cell ends where its last part does.
  void GetEdges(const TParagraph& row, std::vector<int>& edges) const;

 private:
  int Units(int twips) const;
  int LeastRest(int cells) const;
  int WholeOf(const TParagraph& row) const;      // in which its shares count
  int BesideFixed(const TParagraph& row) const;  // what the cells with fixed widths leave to the others
  bool IsCrowdedBy(const TParagraph& row) const;
  void GetAskedWidths(const TParagraph& row, std::vector<int>& widths) const;
  int AskedBy(const TParagraph& row, std::vector<int>& widths) const;

  Options options_;
  int width_ = 0;
  int named_ = 0;        // the width that the table names
  int widestFixed_ = 0;  // what rows with fixed widths ask for, or that width. Rows without follow it
  int asked_ = 0;
  // Fixed widths leave no room to the shares beside them, which are of the table then.
  bool isCrowded_ = false;
};

}  // namespace vexa
