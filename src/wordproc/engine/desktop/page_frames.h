// What the desktop draws round a page. Rectangles are pixels of the window.
#pragma once

#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {

// Its edge, its shadow, the marks of a selected or hovered page, and its number.
void PaintPageFrame(TQXRTFEnginePaint& engine, TCanvas& canvas, int index, TQXRect page);
// A text that holds the word for it makes the last page tell the library's version.
void PaintVersionBanner(TQXRTFEnginePaint& engine, TCanvas& canvas, const TQXRect& lastPage);
void PaintMissingFormatterWarning(TCanvas& canvas);

}  // namespace vexa
