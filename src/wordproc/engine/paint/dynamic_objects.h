// Small markers that the mouse or a finger can take: handles at the caret and the ends of the selection, and
// the buttons in the header cells of data tables. They live in the page's list from one painting to the next.
#pragma once

#include "wordproc/engine/paint/page_paint_state.h"

namespace vexa {

// Places the engine's markers for all lines of the page and drops those that are not needed any more.
void PrepareDynamicObjects(TQXRTFEnginePaint& engine, TQXVirtPage& page);
void PrintDynamicObjects(TQXPagePaintState& state);
TQXDynamicObject* FindDynamicObject(const TQXRTFEnginePaint& engine, const TQXVirtPage& page, TQXPoint point);

}  // namespace vexa
