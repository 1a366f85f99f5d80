// Word processors begin the text of all cells of a row at one height, and end it at one distance from the
// next row: the largest padding of any cell there counts for the whole row.
#pragma once

namespace vexa {

class TParagraph;

// Gives the cells of a row such paddings. Row and table must have theirs already.
void ShareRowPaddings(TParagraph& row);

}  // namespace vexa
