// Which cells without text have a line nevertheless.
#pragma once

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

// One that begins with a table, or goes on from the row above, is measured as 0 high.
inline bool IsCellWithoutLine(const TParagraph& par) {
  if (par.CharCount() > 0 || !par.Has(paprIsTable)) return false;
  const TParagraph* child = par.ChildPar();
  return par.Has(paprRowMerge) || (child && child->ParagraphType() == qxIsTable);
}

}  // namespace vexa
