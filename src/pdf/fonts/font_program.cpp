// 'head'  50 bytes, u16 1 when 'loca' has long offsets
// 'maxp'  u32 version, u16 glyphs n; for outlines of this kind 26 bytes more: the most points, contours and
//         so on that a glyph has
// 'loca'  n + 1 offsets into 'glyf', u32 or u16 x 2; a glyph of length 0 is blank
// 'glyf'  records: i16 contours, i16 left, bottom, right, top, u16 last point of each contour, instructions,
//         points; or contours -1 and parts: u16 flags, u16 glyph, place, scale
#include "pdf/fonts/font_program.h"

#include <algorithm>
#include <array>

namespace vexa {
namespace {

constexpr size_t kHeadSize = 54, kOffsetFormatInHead = 50;
constexpr size_t kHheaSize = 36, kMetricCountInHhea = 34;
constexpr size_t kMaxpSize = 32, kGlyphCountInMaxp = 4;
constexpr uint32_t kLongestShortOffset = 0x1FFFE;

constexpr uint32_t kCopied[] = {FontTag("OS/2"), FontTag("cvt "), FontTag("fpgm"), FontTag("prep")};

FontBytes Find(const std::vector<FontTable>& tables, uint32_t tag) {
  const auto found =
      std::find_if(tables.begin(), tables.end(), [tag](const FontTable& table) { return table.tag == tag; });
  return found == tables.end() ? FontBytes() : found->bytes;
}

void Put16(std::vector<uint8_t>& bytes, size_t offset, uint32_t value) {
  bytes[offset] = static_cast<uint8_t>(value >> 8);
  bytes[offset + 1] = static_cast<uint8_t>(value);
}

// A symbol font has its codes at U+F000 and once more for old systems. An archive allows one such table only.
std::vector<uint8_t> WithOneEncoding(FontBytes cmap) {
  constexpr uint32_t kSymbols = 3 << 16, kCharacters = 3 << 16 | 1, kAllCharacters = 3 << 16 | 10;
  std::vector<uint8_t> out(cmap.begin(), cmap.end());
  size_t symbols = 0;
  for (size_t i = 0; i < ReadBig16(cmap, 2); ++i) {
    const uint32_t encoding = ReadBig32(cmap, 4 + i * 8);
    if (encoding == kCharacters || encoding == kAllCharacters) return out;
    if (encoding == kSymbols) symbols = ReadBig32(cmap, 8 + i * 8);
  }
  const size_t length = ReadBig16(cmap, symbols + 2);
  if (symbols == 0 || ReadBig16(cmap, symbols) != 4 || symbols + length > cmap.size()) return out;
  out.clear();
  for (uint32_t value : {1u, kSymbols, 12u}) AppendBig32(out, value);
  out.insert(out.end(), cmap.begin() + symbols, cmap.begin() + symbols + length);
  return out;
}

}  // namespace

GlyphTables::GlyphTables(FontBytes file) : tables(ReadFontTables(file, 0)) {
  glyf = Table(FontTag("glyf"));
  loca = Table(FontTag("loca"));
  hmtx = Table(FontTag("hmtx"));
  const FontBytes head = Table(FontTag("head")), hhea = Table(FontTag("hhea"));
  const FontBytes maxp = Table(FontTag("maxp"));
  if (glyf.empty() || head.size() < kHeadSize || hhea.size() < kHheaSize || maxp.size() < kMaxpSize) return;
  longOffsets = ReadBig16(head, kOffsetFormatInHead) != 0;
  metricCount =
      std::min<uint32_t>(ReadBig16(hhea, kMetricCountInHhea), static_cast<uint32_t>(hmtx.size() / 4));
  const size_t places = loca.size() / (longOffsets ? 4 : 2);
  if (places < 2 || metricCount == 0) return;
  count = std::min<uint32_t>(ReadBig16(maxp, kGlyphCountInMaxp), static_cast<uint32_t>(places - 1));
}

FontBytes GlyphTables::Table(uint32_t tag) const {
  return Find(tables, tag);
}

uint64_t GlyphTables::Offset(uint32_t glyph) const {
  return longOffsets ? ReadBig32(loca, size_t(glyph) * 4) : uint64_t(ReadBig16(loca, size_t(glyph) * 2)) * 2;
}

FontBytes GlyphTables::Glyph(uint32_t glyph) const {
  if (glyph >= count) return {};
  const uint64_t start = Offset(glyph), end = std::min<uint64_t>(Offset(glyph + 1), glyf.size());
  return start < end ? glyf.subspan(start, end - start) : FontBytes();
}

size_t GlyphTables::MetricOf(uint32_t glyph) const {
  return size_t(std::min(glyph, metricCount - 1)) * 4;
}

int16_t GlyphTables::LeftSide(uint32_t glyph) const {
  const size_t place = glyph < metricCount ? size_t(glyph) * 4 + 2 : size_t(metricCount + glyph) * 2;
  return static_cast<int16_t>(ReadBig16(hmtx, place));
}

void FontProgramWriter::Add(FontBytes record, uint16_t advance, int16_t leftSide) {
  offsets.push_back(static_cast<uint32_t>(glyf.size()));
  glyf.insert(glyf.end(), record.begin(), record.end());
  glyf.resize((glyf.size() + 1) / 2 * 2);
  AppendBig16(hmtx, advance);
  AppendBig16(hmtx, static_cast<uint16_t>(leftSide));
  const uint16_t contours = ReadBig16(record, 0);
  if (contours == 0 || contours & 0x8000) return;
  mostContours = std::max<uint32_t>(mostContours, contours);
  mostPoints = std::max(mostPoints, ReadBig16(record, 10 + size_t(contours - 1) * 2) + 1u);
}

std::vector<uint8_t> FontProgramWriter::Finish(const std::vector<FontTable>& source, bool withCharacters) {
  const auto copy = [&source](const char(&tag)[5]) {
    const FontBytes bytes = Find(source, FontTag(tag));
    return std::vector<uint8_t>(bytes.begin(), bytes.end());
  };
  std::vector<uint8_t> head = copy("head"), hhea = copy("hhea"), maxp = copy("maxp"), loca;
  if (head.size() < kHeadSize || hhea.size() < kHheaSize || maxp.size() < 6 || offsets.empty()) return {};

  const bool longOffsets = glyf.size() > kLongestShortOffset;
  offsets.push_back(static_cast<uint32_t>(glyf.size()));
  for (uint32_t offset : offsets) longOffsets ? AppendBig32(loca, offset) : AppendBig16(loca, offset / 2);
  offsets.pop_back();
  Put16(head, kOffsetFormatInHead, longOffsets);
  Put16(hhea, kMetricCountInHhea, Count());
  if (maxp.size() < kMaxpSize) {  // of a font with outlines of another kind
    maxp.assign(kMaxpSize, 0);
    Put16(maxp, 0, 1);
    Put16(maxp, 6, mostPoints);
    Put16(maxp, 8, mostContours);
    Put16(maxp, 14, 2);
  }
  Put16(maxp, kGlyphCountInMaxp, Count());
  if (glyf.empty()) glyf.resize(2);  // a table without bytes counts as missing

  std::vector<FontTable> tables = {{FontTag("head"), head}, {FontTag("hhea"), hhea}, {FontTag("maxp"), maxp},
                                   {FontTag("loca"), loca}, {FontTag("glyf"), glyf}, {FontTag("hmtx"), hmtx}};
  std::vector<uint8_t> characters;
  if (withCharacters) {
    characters = WithOneEncoding(Find(source, FontTag("cmap")));
    tables.push_back({FontTag("cmap"), characters});
  }
  for (const FontTable& table : source)
    if (std::find(std::begin(kCopied), std::end(kCopied), table.tag) != std::end(kCopied))
      tables.push_back(table);
  return WriteFontFile(std::move(tables));
}

}  // namespace vexa
