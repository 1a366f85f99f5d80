// Tells that a body need not be laid out again. Text that has not changed keeps its lines and is placed
// quickly anyway; it is the cells of tables that cost nearly as much each time.
#pragma once

#include <cstdint>

#include "wordproc/engine/layout/settings.h"

namespace vexa::layout {

// Of all that the layout of the body reads, but the size of its pages. It is 0 for a body without tables, and
// where that cannot be told: with text objects, columns, labels, or handlers that take part in the layout.
uint64_t FingerprintOfBody(const Settings& settings);

// Whether the fingerprint is the block's, and each page would get the size, header and footer that it has.
bool PagesStillHold(const Settings& settings);

}  // namespace vexa::layout
