// Moves level and upright edges onto whole pixels, so that rules and boxes come out sharp.
#pragma once

#include "platform/graphics/path.h"

namespace vexa {

// Lines of an even width go onto the borders between pixels (offset 0), those of an odd width through their
// middle (0.5). Slanted lines and curves stay smooth where they are.
Path SnapLines(const Path& path, double offset);
// Edges of areas go onto the borders between pixels. Where that would swallow or fatten something narrow,
// such as the bars of letters, they stay smooth as well.
Path SnapArea(const Path& path);

// Open lines end before the pixel of their last point, as lines of one pixel do that are drawn piece by
// piece.
Path WithoutLastPixels(const Path& path);

}  // namespace vexa
