// The built-in pictures of a page's shadow, for who draws pages on a desk.
#pragma once

#include "platform/images/bitmap.h"

namespace vexa {

constexpr int32_t kPageShadeTile = 14;

// Three by three tiles: corners, edges and the page itself. The page's edge runs through the middle of the
// outer tiles, and the first pixel has the colour of the desk. A selected page is framed. Each is made once.
const TBitmap& PageShade(bool selected);

}  // namespace vexa
