// Tells that a body need not be laid out again, or only from a later page on. Text that has not changed keeps
// its lines, but placing them again, and above all objects and the cells of tables, costs far more than
// looking at it.
#pragma once

#include "wordproc/engine/layout/settings.h"

namespace vexa::layout {

// Notes, after a whole layout, all that it has read but the size of the pages and the texts of fields.
// Nothing is noted where that cannot be told: with labels, boxes within boxes, or handlers for tables,
// hyphens or the sizes of objects.
void TakeFingerprint(const Settings& settings, bool wentOn);  // from the last mark (checkpoints.h)

struct HeldPages {
  bool all = false;
  TParagraph* before = nullptr;  // has a checkpoint (checkpoints.h)
};

// Those whose text is as it was, if each page would get the size, columns, header and footer that it has, and
// each field its width; their handlers are asked again for that. Where all pages hold, footnotes and text
// boxes count as laid out too.
HeldPages PagesThatStillHold(const Settings& settings);

}  // namespace vexa::layout
