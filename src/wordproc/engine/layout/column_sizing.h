// Sizing the columns of a table by what its cells hold. Lengths are device units.
#pragma once

#include "wordproc/core/paragraph/lines.h"
#include "wordproc/engine/layout/settings.h"

namespace vexa::layout {

// Leaves the widths of the table and its cells in layout.isWidth. Returns that of the table, and raises the
// range to what its content needs and could use.
int UpdateMinMaxWidth(const Settings& settings, TParagraph& table, int pageWidth, bool alignToWidth,
                      WidthRange& range);
// The simple way, by the widths of the cells alone.
void UpdateTableMinMaxWidth(const Settings& settings, TParagraph& table, int pageWidth);

}  // namespace vexa::layout
