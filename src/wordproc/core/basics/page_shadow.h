// The shadow around a page on the desktop of the editor.
#pragma once

#include "platform/canvas/canvas.h"

namespace vexa {

// The frame between a page and its shadow.
constexpr Colour QXPageShadowPen = 0xB8B0A9;

// Paints around the page and never on it. The bitmap is a grid of 3 x 3 tiles (corners, edges, middle), or
// two of them side by side, the second for a selected page; without one the built-in shadow is taken. With a
// pen that is not clear the page gets a thin frame.
//
// Answers the colour of the desktop, the first pixel of the bitmap; with fill it is painted there first.
// Without a canvas this is all that happens.
Colour QXPaintPageShadow(TCanvas* canvas, TQXRect page, bool fill, bool selected,
                         const TBitmap* bitmap = nullptr);

}  // namespace vexa
