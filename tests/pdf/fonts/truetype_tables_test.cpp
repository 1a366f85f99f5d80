#include "pdf/fonts/truetype_tables.h"

#include <gtest/gtest.h>

#include "platform/fonts/font.h"

namespace vexa {
namespace {

struct Segment {
  uint16_t end, start, delta, offset;
};

std::vector<uint8_t> Format4(const std::vector<Segment>& segments, const std::vector<uint16_t>& glyphs = {}) {
  std::vector<uint8_t> out;
  const auto count = static_cast<uint32_t>(segments.size());
  for (uint32_t value : {4u, 16 + count * 8 + uint32_t(glyphs.size()) * 2, 0u, count * 2, 0u, 0u, 0u})
    AppendBig16(out, value);
  for (const Segment& s : segments) AppendBig16(out, s.end);
  AppendBig16(out, 0);
  for (uint16_t Segment::*field : {&Segment::start, &Segment::delta, &Segment::offset})
    for (const Segment& s : segments) AppendBig16(out, s.*field);
  for (uint16_t glyph : glyphs) AppendBig16(out, glyph);
  return out;
}

std::vector<uint8_t> Format0(uint8_t code, uint8_t glyph) {
  std::vector<uint8_t> out = {0, 0, 1, 6, 0, 0};
  out.resize(6 + 256);
  out[6 + size_t(code)] = glyph;
  return out;
}

std::vector<uint8_t> CharacterMap(const std::vector<std::vector<uint8_t>>& subtables) {
  std::vector<uint8_t> out;
  AppendBig32(out, static_cast<uint32_t>(subtables.size()));
  size_t offset = 4 + subtables.size() * 8;
  for (const auto& subtable : subtables) {
    AppendBig32(out, 3 << 16 | 1);
    AppendBig32(out, static_cast<uint32_t>(offset));
    offset += subtable.size();
  }
  for (const auto& subtable : subtables) out.insert(out.end(), subtable.begin(), subtable.end());
  return out;
}

// A font of 100 glyphs: two metrics, the rest as wide as the last.
std::vector<uint8_t> MakeFont(const std::vector<uint8_t>& cmap, bool withHead = true) {
  std::vector<uint8_t> maxp = {0, 1, 0, 0, 0, 100, 0, 0}, hhea(36), hmtx = {2, 0, 0, 0, 4, 0, 0, 0}, head(54);
  hhea[35] = 2;
  head[18] = 4;  // 1024 units
  head[36] = 0xFF;
  head[37] = 0x9C;  // -100
  std::vector<FontTable> tables = {
      {FontTag("cmap"), cmap}, {FontTag("hhea"), hhea}, {FontTag("hmtx"), hmtx}, {FontTag("maxp"), maxp}};
  if (withHead) tables.push_back({FontTag("head"), head});
  return WriteFontFile(tables);
}

TEST(TrueTypeTables, CodesLeadToGlyphs) {
  const std::vector<Segment> segments = {{0x22, 0x20, 0xFFE3, 0},  // 0x20 is glyph 3
                                         {0x43, 0x40, 2, 4},       // a list: its glyphs + 2
                                         {0xFFFF, 0xFFFF, 1, 0}};
  const auto map = Format4(segments, {7, 0, 9, 98});
  struct {
    const char* name;
    std::vector<uint8_t> cmap;
    std::vector<std::pair<int32_t, int32_t>> glyphs;
  } cases[] = {
      {"segments",
       CharacterMap({map}),
       {{0x20, 3},
        {0x22, 5},
        {0x23, 0},
        {0x40, 9},
        {0x41, 0},
        {0x42, 11},
        {0x43, 0 /* 100 */},
        {0, 0},
        {-5, 0}}},
      {"the last of two", CharacterMap({map, Format4({{0x30, 0x20, 0, 0}})}), {{0x20, 0x20}, {0x40, 0}}},
      {"bytes alone", CharacterMap({Format0(0x41, 5)}), {{0x41, 5}, {0x42, 0}, {0x141, 0}}},
      {"bytes fill gaps", CharacterMap({map, Format0(0x23, 5)}), {{0x20, 3}, {0x23, 5}}},
      {"out of order",
       CharacterMap({Format4({{0x50, 0x48, 0, 0}, {0x30, 0x20, 0, 0}})}),
       {{0x28, 0x28}, {0x48, 0x48}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TQX_TTF_CMAP font(MakeFont(c.cmap));
    EXPECT_FALSE(font.FErrorInTTF || font.FCannotSubset);
    for (const auto& [code, glyph] : c.glyphs) EXPECT_EQ(font.CharToIndex(code), glyph) << code;
  }
}

TEST(TrueTypeTables, MeasuresAndTheirDefaults) {
  const auto cmap = CharacterMap({Format0(0x41, 1)});
  const TQX_TTF_CMAP font(MakeFont(cmap));
  EXPECT_EQ(font.ttf_unitsPerEm, 1024);
  EXPECT_EQ(font.NumGlyphs, 100);
  EXPECT_EQ(font.GlyphWidth[0], 0x200);
  EXPECT_EQ(font.GlyphWidth[1], 0x400);
  EXPECT_EQ(font.GlyphWidth[99], 0x400);
  EXPECT_EQ(TQX_TTF_CMAP(MakeFont(cmap, false)).ttf_unitsPerEm, 2048);
}

TEST(TrueTypeTables, DamageIsAFlag) {
  auto outside = CharacterMap({Format0(0x41, 1)});
  outside[8] = 0x7F;  // the offset of the subtable
  EXPECT_TRUE(TQX_TTF_CMAP(MakeFont(outside)).FCannotSubset);
  EXPECT_TRUE(TQX_TTF_CMAP(MakeFont({0, 0, 0, 0, 0, 0, 0, 0})).HasCharMap);
  EXPECT_TRUE(TQX_TTF_CMAP(WriteFontFile({})).FErrorInTTF);
  EXPECT_EQ(TQX_TTF_CMAP(std::vector<uint8_t>(100)).FNumOfTables, 0);

  // Cut off anywhere, and with every byte of the directory changed: nothing is read outside.
  constexpr size_t kDirectory = 300;
  LogFont request;
  request.SetFaceName(u"Arial");
  const FontBytes whole = Font::Create(request)->FontFile();
  EXPECT_FALSE(TQX_TTF_CMAP(whole).FErrorInTTF);
  for (size_t size = 0; size < whole.size(); size += size < kDirectory ? 1 : whole.size() / 50) {
    const std::vector<uint8_t> part(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(size));
    const TQX_TTF_CMAP font(part);
    EXPECT_TRUE(font.FErrorInTTF || size == 0 || size >= kDirectory) << size;
    EXPECT_GE(font.CharToIndex('A'), 0);
  }
  std::vector<uint8_t> changed(whole.begin(), whole.end());
  for (size_t i = 0; i < kDirectory; ++i) {
    const uint8_t before = std::exchange(changed[i], 0xFF);
    EXPECT_GE(TQX_TTF_CMAP(changed).CharToIndex('A'), 0);
    changed[i] = before;
  }
}

}  // namespace
}  // namespace vexa
