// The first paragraph of a cell is the cell, so its own ground or frame would be the whole cell's.
#pragma once

namespace vexa {

class TParagraph;

// The text goes into the cell as a paragraph of its own, and takes its look along.
void SetTextApart(TParagraph& cell);
// Whether a table stands in the cell.
bool HoldsTable(const TParagraph& cell);

}  // namespace vexa
