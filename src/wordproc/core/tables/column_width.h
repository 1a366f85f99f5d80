// A column is what stands in line, also where rows have cells that span several columns.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

// Gives the cell's column a width in twips, or in hundredths of a percent of the table. Columns that were
// given one before keep it. The others share the rest in their old proportions, or all others if none is
// left.
void SetColumnWidth(TParagraph& cell, int width, bool isShare);

}  // namespace vexa
