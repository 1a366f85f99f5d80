#include "pdf/fonts/subset.h"

#include <ft2build.h>
#include <gtest/gtest.h>
#include FT_OUTLINE_H

#include "pdf/fonts/font_program.h"
#include "platform/fonts/face.h"

namespace vexa {
namespace {

std::shared_ptr<const Font> Named(std::u16string_view name) {
  LogFont request;
  request.lfHeight = -1000;
  request.SetFaceName(name);
  return Font::Create(request);
}

uint16_t GlyphOf(const Font& font, char16_t character) {
  uint16_t glyph = 0;
  font.GlyphIndexes({&character, 1}, &glyph);
  return glyph;
}

// A glyph's points as another program sees them, parts put together.
std::vector<std::pair<long, long>> Points(const Face& face, uint16_t glyph) {
  std::vector<std::pair<long, long>> points;
  face.WithOutline(glyph, [&](const FT_Outline& outline) {
    for (int i = 0; i < outline.n_points; ++i) points.emplace_back(outline.points[i].x, outline.points[i].y);
  });
  return points;
}

class Subsets : public testing::Test {
 protected:
  void Use(std::u16string_view characters) {
    used.assign(GlyphTables(font->FontFile()).Count(), false);
    codes.assign(used.size(), 0);
    uint16_t next = 0;
    for (char16_t c : characters) {
      const uint16_t glyph = GlyphOf(*font, c);
      used[glyph] = true;
      codes[glyph] = ++next;
    }
  }
  const std::shared_ptr<const Font> font = Named(u"DejaVu Sans");
  const std::unique_ptr<Face> whole = Face::Open(font->FontFile(), 0);
  std::vector<bool> used;
  std::vector<uint16_t> codes;
};

// Letters with accents are made of other glyphs, some of which are made of others themselves.
constexpr std::u16string_view kLetters = u"aÄéǖǆW";

TEST_F(Subsets, KeepGlyphNumbers) {
  Use(kLetters);
  const std::vector<uint8_t> file = SubsetWithGlyphNumbers(font->FontFile(), used, true);
  const auto face = Face::Open(file, 0);
  ASSERT_TRUE(face);
  EXPECT_LT(file.size(), 60000u);
  EXPECT_EQ(face->GlyphCount(), whole->GlyphCount());
  for (char16_t c : kLetters) {
    const uint16_t glyph = face->Characters().Glyph(c);
    EXPECT_EQ(Points(*face, glyph), Points(*whole, whole->Characters().Glyph(c)));
    EXPECT_EQ(face->Advance(glyph), whole->Advance(glyph));
  }
  EXPECT_TRUE(Points(*face, face->Characters().Glyph('B')).empty());
}

TEST_F(Subsets, NumberGlyphsAnew) {
  Use(kLetters);
  const std::vector<uint8_t> file = SubsetWithCodes(font->FontFile(), used, codes);
  const auto face = Face::Open(file, 0);
  ASSERT_TRUE(face);
  EXPECT_LT(file.size(), 8000u);
  for (uint16_t i = 0; i < kLetters.size(); ++i) {
    const uint16_t glyph = whole->Characters().Glyph(kLetters[i]);
    EXPECT_EQ(Points(*face, i + 1), Points(*whole, glyph)) << i;
    EXPECT_EQ(face->Advance(i + 1), whole->Advance(glyph));
  }
  EXPECT_TRUE(Points(*face, 0).empty());

  Use(u"EIM");  // without parts
  const GlyphTables three(SubsetWithCodes(font->FontFile(), used, codes));
  EXPECT_EQ(three.Count(), 4u);
}

TEST_F(Subsets, OfDamagedFontsAreEmptyOrSafe) {
  Use(kLetters);
  const FontBytes whole = font->FontFile();
  EXPECT_TRUE(SubsetWithGlyphNumbers(whole.first(5000), used, true).empty());
  EXPECT_TRUE(SubsetWithCodes({}, used, codes).empty());
  // A glyph that is a part of itself, at places all over the font.
  std::vector<uint8_t> changed(whole.begin(), whole.end());
  for (size_t i = 300; i < changed.size(); i += 97) changed[i] = 0xFF;
  SubsetWithGlyphNumbers(changed, used, true);
  SubsetWithCodes(changed, used, codes);
}

}  // namespace
}  // namespace vexa
