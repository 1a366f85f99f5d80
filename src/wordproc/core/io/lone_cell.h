// Text that is taken out of one cell is written as plain paragraphs, without the cell's borders.
#pragma once

#include "wordproc/core/io/writer.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

// The paragraph is a cell in whose own text the range starts, and which the range does not leave.
inline bool IsLoneCell(const TParagraph& par, const QXWriteRange& range) {
  return &par == range.startPar && par.Has(paprIsTable) && !par.IsTable() && range.endPar &&
         (range.endPar == &par || range.endPar->ParentPar() == &par);
}

inline bool IsWrittenAsCell(const TParagraph& par, const QXWriteRange& range) {
  return par.Has(paprIsTable) && !par.IsTable() && par.ParentPar() &&
         par.ParentPar()->ParagraphType() == qxIsTableRow && !IsLoneCell(par, range);
}

}  // namespace vexa
