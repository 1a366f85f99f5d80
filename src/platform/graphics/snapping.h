// Moves level and upright edges onto whole pixels, so that rules and boxes come out sharp.
#pragma once

#include "platform/graphics/path.h"

namespace vexa {

// Edges of areas go onto the borders between pixels (offset 0), lines of an odd width through their middle
// (0.5). Slanted lines and curves stay smooth where they are.
Path SnapToPixels(const Path& path, double offset);

// Open lines end before the pixel of their last point, as lines of one pixel do that are drawn piece by
// piece.
Path WithoutLastPixels(const Path& path);

}  // namespace vexa
