// A TrueType font program taken apart into its glyphs, and a new one put together.
//
// Readers of a PDF need a few tables of a font only; what steers kerning, ligatures or names stays behind.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/fonts/sfnt.h"

namespace vexa {

class GlyphTables {
 public:
  explicit GlyphTables(FontBytes file);
  bool Usable() const { return count > 0; }
  uint32_t Count() const { return count; }
  // Empty for blanks and for what lies outside the table.
  FontBytes Glyph(uint32_t glyph) const;
  uint16_t Advance(uint32_t glyph) const { return ReadBig16(hmtx, MetricOf(glyph)); }
  int16_t LeftSide(uint32_t glyph) const;
  const std::vector<FontTable>& Tables() const { return tables; }

 private:
  FontBytes Table(uint32_t tag) const;
  size_t MetricOf(uint32_t glyph) const;
  uint64_t Offset(uint32_t glyph) const;

  std::vector<FontTable> tables;
  FontBytes glyf, loca, hmtx;
  bool longOffsets = false;
  uint32_t count = 0, metricCount = 0;
};

// Letters with accents are often made of other glyphs. Calls use(place, glyph) for each part, with the place
// of its number in the record.
template <class Use>
void ForEachPart(FontBytes record, Use use) {
  enum : uint16_t { Words = 1, Scale = 8, More = 32, TwoScales = 64, Matrix = 128 };
  if (!(ReadBig16(record, 0) & 0x8000)) return;
  size_t place = 10;
  uint16_t flags = More;
  while (flags & More && place + 4 <= record.size()) {
    flags = ReadBig16(record, place);
    use(place + 2, ReadBig16(record, place + 2));
    place += flags & Words ? 8 : 6;
    place += flags & Scale ? 2 : flags & TwoScales ? 4 : flags & Matrix ? 8 : 0;
  }
}

class FontProgramWriter {
 public:
  void Add(FontBytes record, uint16_t advance, int16_t leftSide);
  uint32_t Count() const { return static_cast<uint32_t>(offsets.size()); }
  // The file, with the other tables that it needs from the font that the glyphs came from. Empty when that
  // font lacks a header.
  std::vector<uint8_t> Finish(const std::vector<FontTable>& source, bool withCharacters);

 private:
  std::vector<uint8_t> glyf, hmtx;
  std::vector<uint32_t> offsets;
  uint32_t mostPoints = 0, mostContours = 0;
};

}  // namespace vexa
