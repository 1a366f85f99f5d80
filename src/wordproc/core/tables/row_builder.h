// What a reader holds between TParagraph::CreateRow and EndRow. Its own attributes are those of the next
// cells.
#pragma once

#include "wordproc/core/attributes/text_style.h"

namespace vexa {

class TQXTableRowStyle : public TQXTextStyle {
 public:
  // Without a row the cells become children of the table itself.
  explicit TQXTableRowStyle(TParagraph& table, TParagraph* row = nullptr);

  TParagraph* InputCell();  // appends one
  void DeleteLastCell();

  TParagraph* ParentTable() const { return table_; }
  TParagraph* FirstRow() const { return row_; }      // the row under construction
  TParagraph* LastPar() const { return lastCell_; }  // the latest cell
  TParagraph* LastRow() const { return lastRow_; }   // the row before, which the reader names
  void SetLastRow(TParagraph* row) { lastRow_ = row; }
  // EndRow continues the vertical merges of the row before with cells of its own making.
  bool ContinueRowSpan() const { return continueRowSpan_; }
  void SetContinueRowSpan(bool on) { continueRowSpan_ = on; }
  // EndRow takes the relative widths of the row before.
  bool RowsUseSameWidthPC() const { return rowsUseSameWidthPC_; }
  void SetRowsUseSameWidthPC(bool on) { rowsUseSameWidthPC_ = on; }

 private:
  TParagraph* table_;
  TParagraph* row_;
  TParagraph* lastCell_ = nullptr;
  TParagraph* lastRow_ = nullptr;
  bool continueRowSpan_ = false;
  bool rowsUseSameWidthPC_ = false;
};

}  // namespace vexa
