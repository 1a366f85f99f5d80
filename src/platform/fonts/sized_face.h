// A face at a size: its units become device units, rounded once.
#pragma once

#include <compare>

#include "platform/fonts/face.h"
#include "platform/fonts/font_match.h"

namespace vexa {

struct SizedFace {
  const Face* face;
  int32_t averageWidth;  // in font units, as the request counts it
  // A length in font units times the first, divided by the second.
  int64_t across = 1, acrossOf = 1;
  int64_t up = 1, upOf = 1;
  bool simulatedBold, simulatedItalic;

  SizedFace(const FontMatch& match, const LogFont& request);
  auto operator<=>(const SizedFace&) const = default;

  int32_t X(int64_t units) const { return Scaled(units, across, acrossOf); }
  int32_t Y(int64_t units) const { return Scaled(units, up, upOf); }
  // Of a character that the face lacks, too.
  int32_t Advance(char32_t character) const;

 private:
  static int32_t Scaled(int64_t units, int64_t by, int64_t of);
};

TextMetrics MeasureText(const SizedFace& sized, const LogFont& request);
OutlineMetrics MeasureOutline(const SizedFace& sized);
GlyphPath ReadOutline(const SizedFace& sized, uint16_t glyph);

}  // namespace vexa
