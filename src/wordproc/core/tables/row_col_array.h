// A table seen as a rectangle of rows and columns, with horizontal merges marked and room for the caller's
// notes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "platform/runtime/types.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// The first three are set by the grid, the others by its users.
enum TQXRowColArrayFlag : uint8_t {
  qxflIsColSpanFirst,
  qxflIsColSpan,  // a continuation cell
  qxflIsColSpanLast,
  qxflHasName,
  qxflHasFormula,
  qxflIsProtected,
  qxflIsUpdated,
  qxflNeedUpdate,
  qxflFixed,
};
using TQXRowColArrayFlags = Set<TQXRowColArrayFlag, uint16_t>;

struct TQXRowColArrayRec {
  TParagraph* par = nullptr;  // none where a row is short
  int a = 0;
  int b = 0;
  TQXRowColArrayFlags flags;
};

class TQXRowColArray {
 public:
  explicit TQXRowColArray(TParagraph* table);  // throws for anything else
  void Refresh();  // a continuation cell at the start of a row becomes an ordinary one

  TParagraph* Table() const { return table_; }
  int RowCount() const { return rowCount_; }
  int ColCount() const { return colCount_; }
  bool EqualColCount() const { return equalColCount_; }

  // Outside the grid reading gives nothing and writing does nothing.
  TParagraph* GetCells(int row, int col) const { return Read(row, col).par; }
  TQXRowColArrayFlags GetFlags(int row, int col) const { return Read(row, col).flags; }
  int GetA(int row, int col) const { return Read(row, col).a; }
  int GetB(int row, int col) const { return Read(row, col).b; }
  void SetFlags(int row, int col, TQXRowColArrayFlags flags);
  void SetA(int row, int col, int value);
  void SetB(int row, int col, int value);

 private:
  bool Inside(int row, int col) const { return row >= 0 && row < rowCount_ && col >= 0 && col < colCount_; }
  size_t Index(int row, int col) const { return static_cast<size_t>(row) * colCount_ + col; }
  TQXRowColArrayRec Read(int row, int col) const {
    return Inside(row, col) ? cells_[Index(row, col)] : TQXRowColArrayRec{};
  }
  void FillRow(int line, const TParagraph& row);

  TParagraph* table_;
  std::vector<TQXRowColArrayRec> cells_;
  int rowCount_ = 0;
  int colCount_ = 0;
  bool equalColCount_ = true;
};

}  // namespace vexa
