// The glyphs of clusters. They are made of others, each at its place:
//   i16 -1, i16 left, bottom, right, top, then for each part u16 flags, u16 glyph, i16 x, y
#include <algorithm>
#include <cmath>

#include "pdf/fonts/font_program.h"
#include "pdf/fonts/subset.h"

namespace vexa {
namespace {

constexpr size_t kHeader = 10;

// A cluster in the units of the font, with the glyphs that have ink.
std::vector<uint8_t> RecordOf(const std::vector<LetterCluster::Part>& parts, const GlyphTables& font,
                              double unitsPerThousandth) {
  constexpr uint32_t kWords = 1, kPlaces = 2, kMore = 32, kOverlap = 0x400;
  std::vector<uint8_t> record;
  int32_t left = INT16_MAX, bottom = INT16_MAX, right = INT16_MIN, top = INT16_MIN;
  size_t last = 0;
  for (const LetterCluster::Part& part : parts) {
    const FontBytes outline = font.Glyph(part.glyph);
    if (outline.size() < kHeader) continue;
    const auto x = static_cast<int32_t>(std::lround(part.x * unitsPerThousandth)),
               y = static_cast<int32_t>(std::lround(part.y * unitsPerThousandth));
    const auto edge = [&](size_t place) { return static_cast<int16_t>(ReadBig16(outline, place)); };
    left = std::min(left, edge(2) + x);
    bottom = std::min(bottom, edge(4) + y);
    right = std::max(right, edge(6) + x);
    top = std::max(top, edge(8) + y);
    if (record.empty()) record.resize(kHeader);
    last = record.size();
    AppendBig16(record, kWords | kPlaces | kMore | (last == kHeader ? kOverlap : 0));
    for (int32_t value : {int32_t{part.glyph}, x, y}) AppendBig16(record, static_cast<uint32_t>(value));
  }
  if (record.empty()) return record;
  record[last + 1] &= static_cast<uint8_t>(~kMore);
  std::vector<uint8_t> header;
  for (int32_t value : {-1, left, bottom, right, top}) AppendBig16(header, static_cast<uint32_t>(value));
  std::ranges::copy(header, record.begin());
  return record;
}

// The table that says how many points, contours, parts and levels a glyph may have.
std::vector<uint8_t> WithRoomFor(size_t parts, FontBytes maxp) {
  constexpr size_t kPoints = 6, kContours = 8, kPointsOfParts = 10, kContoursOfParts = 12, kParts = 28,
                   kDepth = 30;
  std::vector<uint8_t> raised(maxp.begin(), maxp.end());
  const auto raise = [&](size_t place, size_t least) {
    const size_t value = std::clamp<size_t>(least, ReadBig16(maxp, place), 0xFFFF);
    raised[place] = static_cast<uint8_t>(value >> 8);
    raised[place + 1] = static_cast<uint8_t>(value);
  };
  const auto most = [&](size_t ofGlyph, size_t ofParts) {
    return parts * std::max(ReadBig16(maxp, ofGlyph), ReadBig16(maxp, ofParts));
  };
  raise(kPointsOfParts, most(kPoints, kPointsOfParts));
  raise(kContoursOfParts, most(kContours, kContoursOfParts));
  raise(kParts, parts);
  raise(kDepth, ReadBig16(maxp, kDepth) + 1u);
  return raised;
}

}  // namespace

std::vector<uint8_t> WithClusters(FontBytes file, const std::vector<LetterCluster>& clusters,
                                  int32_t unitsPerEm) {
  const GlyphTables font(file);
  if (!font.Usable()) return {};
  const double unitsPerThousandth = unitsPerEm / 1000.0;
  FontProgramWriter writer;
  for (uint32_t glyph = 0; glyph < font.Count(); ++glyph)
    writer.Add(font.Glyph(glyph), font.Advance(glyph), font.LeftSide(glyph));
  size_t mostParts = 1;
  for (const LetterCluster& cluster : clusters) {
    const std::vector<uint8_t> record = RecordOf(cluster.parts, font, unitsPerThousandth);
    writer.Add(record, static_cast<uint16_t>(std::lround(std::max(cluster.width, 0) * unitsPerThousandth)),
               static_cast<int16_t>(ReadBig16(record, 2)));
    mostParts = std::max(mostParts, cluster.parts.size());
  }
  std::vector<FontTable> tables = font.Tables();
  const auto maxp = std::ranges::find(tables, FontTag("maxp"), &FontTable::tag);
  const std::vector<uint8_t> limits = WithRoomFor(mostParts, maxp->bytes);
  maxp->bytes = limits;
  return writer.Finish(tables, true);
}

}  // namespace vexa
