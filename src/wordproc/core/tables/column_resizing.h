// How wide a table is, and changing one of its columns.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

// Twips. Before the first layout it is worked out from the page or the cell around it.
int WidthOfTable(const TParagraph& table);

// Gives the column of a cell that width. The others share the rest: those that have no width of their own, or
// else all of them in their old proportions. Cells that span several columns grow or shrink with them.
void SetWidthOfColumn(TParagraph& cell, int twips);

}  // namespace vexa
