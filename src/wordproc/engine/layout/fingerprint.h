// Tells that a body need not be laid out again. Text that has not changed keeps its lines and is placed
// quickly anyway; it is paragraphs with objects and the cells of tables that cost nearly as much each time.
#pragma once

#include "wordproc/engine/layout/settings.h"

namespace vexa::layout {

// Notes, after a whole layout, all that it has read but the size of the pages and the texts of fields.
// Nothing is noted for a body without tables and text objects, and where that cannot be told: with columns,
// labels, boxes within boxes, or handlers that take part in the layout.
void TakeFingerprint(const Settings& settings);

// Whether the fingerprint is the block's, each page would get the size, header and footer that it has, and
// each field its width. Footnotes and text boxes then count as laid out too.
bool PagesStillHold(const Settings& settings);

}  // namespace vexa::layout
