// 'maxp'  u32 version, u16 glyphs
// 'hhea'  34 bytes, u16 metrics m
// 'hmtx'  m x { u16 advance, i16 left side }, then the left sides of the other glyphs, as wide as the last
// 'head'  18 bytes, u16 units per em, 16 bytes, i16 left, bottom, right, top
// 'cmap'  u16 version, u16 n, n x { u16 platform, u16 encoding, u32 offset of a subtable }
//   format 0  u16 format, u16 length, u16 language, 256 glyphs of a byte each
//   format 4  u16 format, u16 length, u16 language, u16 segments s x 2, u16 x 3 for searches,
//             s x u16 last code, u16 0, s x u16 first code, s x i16 delta, s x u16 offset, glyphs
//
// A segment's offset leads from its own place to the glyph of its first code; 0 means that code + delta is
// the glyph.
#include "pdf/fonts/truetype_tables.h"

#include <algorithm>

namespace vexa {
namespace {

constexpr size_t kDirectory = 12, kEntrySize = 16;
constexpr size_t kSmallestTable = 8;

}  // namespace

TQX_TTF_CMAP::TQX_TTF_CMAP(FontBytes font) {
  if (font.empty()) return;
  FNumOfTables = ReadBig16(font, 4);
  FontBytes hmtx;
  for (size_t i = 0; i < static_cast<size_t>(FNumOfTables) && !FErrorInTTF; ++i) {
    const size_t entry = kDirectory + i * kEntrySize;
    if (entry + kEntrySize > font.size()) {
      FErrorInTTF = true;
      break;
    }
    const uint32_t tag = ReadBig32(font, entry);
    const uint64_t offset = ReadBig32(font, entry + 8), length = ReadBig32(font, entry + 12);
    const bool inside = offset + kSmallestTable <= font.size();
    const FontBytes table =
        inside ? font.subspan(offset, std::min<uint64_t>(length, font.size() - offset)) : FontBytes();
    FErrorInTTF = !ReadTable(tag, table, hmtx);
  }
  if (!FErrorInTTF) FErrorInTTF = !ReadMetrics(hmtx) || (segments.empty() && !HasCharMap);
}

// False when it is needed and cannot be read.
bool TQX_TTF_CMAP::ReadTable(uint32_t tag, FontBytes table, FontBytes& hmtx) {
  switch (tag) {
    case FontTag("cmap"): return ReadCharacters(table);
    case FontTag("maxp"):
      NumGlyphs = ReadBig16(table, 4);
      GlyphUsed.assign(static_cast<size_t>(NumGlyphs), false);
      GlyphIndex.assign(static_cast<size_t>(NumGlyphs), 0);
      GlyphWidth.assign(static_cast<size_t>(NumGlyphs), 0);
      return table.size() >= 6;
    case FontTag("hhea"): metricCount = ReadBig16(table, 34); return table.size() >= 36;
    case FontTag("hmtx"): hmtx = table; return !table.empty();
    case FontTag("head"):
      ttf_unitsPerEm = ReadBig16(table, 18);
      return table.size() >= 44 && ttf_unitsPerEm > 0;
    default: return true;
  }
}

bool TQX_TTF_CMAP::ReadCharacters(FontBytes table) {
  HasCharMap = true;
  const size_t count = ReadBig16(table, 2);
  if (table.size() < 4 + count * 8) return false;
  for (size_t i = 0; i < count; ++i) {
    const uint32_t offset = ReadBig32(table, 4 + i * 8 + 4);
    if (offset == 0 || offset + 2 > table.size()) {
      FCannotSubset = true;
      continue;
    }
    const FontBytes subtable = table.subspan(offset);
    const uint16_t format = ReadBig16(subtable, 0);
    if (format == 0 && !ReadByteMap(subtable)) return false;
    if (format == 4 && !ReadSegments(subtable)) return false;
  }
  return true;
}

bool TQX_TTF_CMAP::ReadByteMap(FontBytes subtable) {
  constexpr size_t kHeader = 6;
  if (subtable.size() < kHeader + CharMap.size()) return false;
  std::copy_n(subtable.begin() + kHeader, CharMap.size(), CharMap.begin());
  return true;
}

// Of several such subtables the last one counts.
bool TQX_TTF_CMAP::ReadSegments(FontBytes subtable) {
  const size_t count = ReadBig16(subtable, 6) / 2;
  const size_t ends = 14, starts = ends + count * 2 + 2, deltas = starts + count * 2;
  const size_t offsets = deltas + count * 2, glyphs = offsets + count * 2;
  if (subtable.size() < glyphs) return false;
  segments.clear();
  segments.reserve(count);
  inOrder = true;
  for (size_t i = 0; i < count; ++i) {
    const Segment segment{ReadBig16(subtable, starts + i * 2), ReadBig16(subtable, ends + i * 2),
                          static_cast<int16_t>(ReadBig16(subtable, deltas + i * 2)),
                          ReadBig16(subtable, offsets + i * 2)};
    if (!segments.empty() && segment.start <= segments.back().end) inOrder = false;
    segments.push_back(segment);
  }
  glyphIds.clear();
  const size_t end = std::min<size_t>(ReadBig16(subtable, 2), subtable.size());
  for (size_t i = glyphs; i + 2 <= end; i += 2) glyphIds.push_back(ReadBig16(subtable, i));
  return true;
}

bool TQX_TTF_CMAP::ReadMetrics(FontBytes hmtx) {
  if (hmtx.empty() || metricCount < 1 || NumGlyphs == 0) return true;
  const size_t last = static_cast<size_t>(std::min(metricCount, NumGlyphs)) - 1;
  if (hmtx.size() < (last + 1) * 4) return false;
  for (size_t i = 0; i < GlyphWidth.size(); ++i) GlyphWidth[i] = ReadBig16(hmtx, std::min(i, last) * 4);
  return true;
}

// The first one that holds the code.
const TQX_TTF_CMAP::Segment* TQX_TTF_CMAP::FindSegment(uint16_t code) const {
  const auto holds = [code](const Segment& segment) { return segment.start <= code && code <= segment.end; };
  const auto endsBefore = [code](const Segment& segment) { return segment.end < code; };
  const auto found = inOrder ? std::partition_point(segments.begin(), segments.end(), endsBefore)
                             : std::find_if(segments.begin(), segments.end(), holds);
  return found != segments.end() && holds(*found) ? &*found : nullptr;
}

uint16_t TQX_TTF_CMAP::GlyphInSegments(uint16_t code) const {
  const Segment* segment = FindSegment(code);
  if (!segment) return 0;
  if (segment->rangeOffset == 0) return static_cast<uint16_t>(code + segment->delta);
  const auto number = segment - segments.data();
  const auto index = code - segment->start + segment->rangeOffset / 2 + number -
                     static_cast<std::ptrdiff_t>(segments.size());
  if (index < 0 || index >= static_cast<std::ptrdiff_t>(glyphIds.size())) return 0;
  const uint16_t glyph = glyphIds[static_cast<size_t>(index)];
  return glyph == 0 ? glyph : static_cast<uint16_t>(glyph + segment->delta);
}

int32_t TQX_TTF_CMAP::CharToIndex(int32_t code) const {
  if (code < 1 || code > 0xFFFF) return 0;
  uint16_t glyph = GlyphInSegments(static_cast<uint16_t>(code));
  if (glyph == 0 && HasCharMap && code < 256) glyph = CharMap[static_cast<size_t>(code)];
  return glyph < NumGlyphs ? glyph : 0;
}

}  // namespace vexa
