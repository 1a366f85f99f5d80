// The columns of a table from a web page. What its author leaves open is decided by the text, as in browsers:
// a column is as wide as its longest line where there is room for that, and never narrower than a word.
#pragma once

#include <vector>

#include "wordproc/engine/layout/format_run.h"

namespace vexa::layout {

// Their widths, which add up to that of the table: the one asked for, or with 0 what the text needs, up to
// all the room. Empty where the rows have no columns in common.
std::vector<int> ColumnsOfWebTable(FormatRun& run, TParagraph& table, int asked, int room);

}  // namespace vexa::layout
