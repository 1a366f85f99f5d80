// Paths that are to be one clip: whatever lies in any of them is inside.
#pragma once

#include <string>

namespace vexa {

// A path of "m", "l", "c" and "h" whose inside is wound to the left, never to the right. Several of them can
// stand in one path by the nonzero rule: what one has inside, no other can cancel.
std::string WoundToTheLeft(const std::string& path, bool evenOdd);

}  // namespace vexa
