// The edge that makes letters bold where their face has no such style.
#pragma once

namespace vexa {

// Its width is this part of the font size. Ideographs have so many strokes that the edge of Latin letters
// would make black blocks of them.
constexpr int BoldPart(bool hasIdeographs) {
  return hasIdeographs ? 30 : 20;
}
constexpr char32_t kAnyIdeograph = 0x4E00;

}  // namespace vexa
