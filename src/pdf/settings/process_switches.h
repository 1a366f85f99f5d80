// Switches of the drawing device that hold for the whole process. Hosts set them through numbered properties.
#pragma once

#include <atomic>
#include <cstdint>

namespace vexa {

struct TQXTextGlobals {
  // Off: a text hangs from the top of its em, without the room for accents.
  std::atomic<bool> GlobalTextToBaseline = true;
  // With that one off, a text that is aligned by its bottom has this room below it.
  std::atomic<bool> GlobalFontHeightFromTM = false;
  std::atomic<bool> GlobalNoItalicSimulation = false;

  // A Type 3 glyph stands on its baseline. With "None" its cell hangs from the top of the em instead, unless
  // "Top" is set too.
  std::atomic<bool> GlobalOutlineOriginTop = false, GlobalOutlineOriginNone = false;

  // A positive font height is that of the cell, and the size follows from the font's metrics. "BySteps"
  // lowers the size to a half unit, unless "ByMetrics" is set too.
  std::atomic<bool> HeightsByMetrics = false, HeightsBySteps = false;

  // Only kept: fonts for formulas are treated the same whatever these say, and the spare ones mean nothing.
  std::atomic<bool> MathFont[2] = {}, Spare[2] = {};

  // What a new device starts with.
  std::atomic<int32_t> CJK_PRESELECT = 134, QuickZoomLevelDefault = 1;
};
inline constinit TQXTextGlobals TextGlobals;

}  // namespace vexa
