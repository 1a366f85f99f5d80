// Options of a text that is drawn; the numbers are those of metafile records.
#pragma once

#include <cstdint>

namespace vexa {

enum TextOption : uint32_t {
  kTextOpaque = 2,   // the rectangle is filled with the background colour first
  kTextClipped = 4,  // nothing is drawn outside the rectangle
  kTextGlyphs = 16,  // the text holds glyph indexes
  kTextRightToLeft = 128,
  kTextKerned = 1 << 20  // the advances have the font's kerning; known to the PDF engine alone
};

}  // namespace vexa
