// Tells that a body need not be laid out again. Text that has not changed keeps its lines, but
// placing them again, and above all objects and the cells of tables, costs far more than looking at it.
#pragma once

#include "wordproc/engine/layout/settings.h"

namespace vexa::layout {

// Notes, after a whole layout, all that it has read but the size of the pages and the texts of fields.
// Nothing is noted where that cannot be told: with labels, boxes within boxes, or handlers for tables,
// hyphens or the sizes of objects.
void TakeFingerprint(const Settings& settings);

// Whether the fingerprint is the block's, each page would get the size, columns, header and footer that it
// has, and each field its width; their handlers are asked again for that. Footnotes and text boxes then count
// as laid out too.
bool PagesStillHold(const Settings& settings);

}  // namespace vexa::layout
