// The tables of a TrueType font that the engine reads: which glyph a character has, and how wide glyphs are.
// Damaged data set a flag; nothing is read outside the font.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "platform/fonts/sfnt.h"

namespace vexa {

class TQX_TTF_CMAP {
 public:
  explicit TQX_TTF_CMAP(FontBytes font);

  int32_t CharToIndex(int32_t code) const;  // 0 when there is none
  bool HasCharacter(char16_t character) const { return GlyphInSegments(character) != 0; }

  bool HasCharMap = false;
  int32_t ttf_unitsPerEm = 2048;
  bool FErrorInTTF = false;    // cannot be parsed
  bool FCannotSubset = false;  // a character table lies outside the data
  int32_t FNumOfTables = 0;
  int32_t NumGlyphs = 0;
  std::array<uint8_t, 256> CharMap{};
  std::vector<int32_t> GlyphWidth;  // font units

  // What the document used; marked while it is drawn.
  int32_t UsedCount = 0;           // codes given out in compressed numbering
  bool used_at_least_one = false;  // blanks do not count
  std::vector<bool> GlyphUsed;
  std::vector<uint16_t> GlyphIndex;  // the code a glyph got in compressed numbering

 private:
  struct Segment {
    uint16_t start, end;
    int16_t delta;
    uint16_t rangeOffset;
  };
  bool ReadTable(uint32_t tag, FontBytes table, FontBytes& hmtx);
  bool ReadCharacters(FontBytes table);
  bool ReadByteMap(FontBytes subtable);
  bool ReadSegments(FontBytes subtable);
  bool ReadMetrics(FontBytes hmtx);
  const Segment* FindSegment(uint16_t code) const;
  uint16_t GlyphInSegments(uint16_t code) const;

  int32_t metricCount = 0;
  std::vector<Segment> segments;
  std::vector<uint16_t> glyphIds;
  bool inOrder = true;  // the segments, as they should be
};

}  // namespace vexa
