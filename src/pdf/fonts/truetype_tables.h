// The tables of a TrueType font that the engine reads: which glyph a character has, and how wide glyphs are.
// Damaged data set a flag; nothing is read outside the font.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace vexa {

class TQX_TTF_CMAP {
 public:
  explicit TQX_TTF_CMAP(std::span<const uint8_t> font);

  int32_t CharToIndex(int32_t code) const;  // 0 when there is none

  bool HasCharMap = false;
  int32_t ttf_unitsPerEm = 2048;
  int32_t ttf_xMin = 0, ttf_yMin = 0, ttf_xMax = 0, ttf_yMax = 0;
  bool FErrorInTTF = false;    // cannot be parsed
  bool FCannotSubset = false;  // a character table lies outside the data
  int32_t FNumOfTables = 0;
  int32_t NumGlyphs = 0;
  std::array<uint8_t, 256> CharMap{};
  std::vector<int32_t> GlyphWidth;  // font units

  // What the document used; marked while it is drawn.
  int32_t UsedCount = 0;
  bool used_at_least_one = false;  // blanks do not count
  std::vector<bool> GlyphUsed;
  std::vector<uint16_t> GlyphIndex;  // the code a glyph got in compressed numbering

 private:
  struct Segment {
    uint16_t start, end;
    int32_t delta;
    uint16_t rangeOffset;
  };
  std::vector<Segment> segments;
  std::vector<uint16_t> glyphIds;
};

}  // namespace vexa
