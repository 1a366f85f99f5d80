#include "wordproc/core/tables/row_paddings.h"

#include <algorithm>

#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

void ShareRowPaddings(TParagraph& row) {
  for (const uint8_t side : {attr::PaddingTop, attr::PaddingBottom}) {
    int largest = 0;
    for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar())
      if (!cell->Has(paprRowMerge)) largest = std::max(largest, PaddingOfCell(*cell, side).value_or(0));
    for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar())
      if (PaddingOfCell(*cell, side).value_or(0) < largest) cell->ASet(side, largest);
  }
}

}  // namespace vexa
