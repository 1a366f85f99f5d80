// How wide texts are, against the advance widths that the font files themselves hold.
#include <gtest/gtest.h>

#include <numeric>

#include "platform/graphics/measuring_context.h"
#include "platform/metafile/records.h"

namespace vexa {
namespace {

// The tables of a font file have their highest byte first.
uint16_t Big16(std::span<const uint8_t> table, size_t at) {
  return static_cast<uint16_t>(table[at] << 8 | table[at + 1]);
}
constexpr uint32_t Tag(const char (&name)[5]) {
  return uint32_t(name[0]) << 24 | uint32_t(name[1]) << 16 | uint32_t(name[2]) << 8 | uint32_t(name[3]);
}

double FileWidth(const Font& font, std::u16string_view text) {
  auto widths = font.Table(Tag("hmtx"));
  size_t count = Big16(font.Table(Tag("hhea")), 34);
  double sum = 0;
  std::vector<uint16_t> glyphs(text.size());
  font.GlyphIndexes(text, glyphs.data());
  for (uint16_t glyph : glyphs) sum += Big16(widths, std::min<size_t>(glyph, count - 1) * 4);
  return sum / Big16(font.Table(Tag("head")), 18);
}

TEST(TextMeasure, IsTheSumOfTheFontsAdvances) {
  std::u16string text = u"The quick brown fox jumps over the lazy dog, 0123456789 times: Äpfel & Öl.";
  for (int32_t dots : {72, 96, 600}) {
    MeasuringContext dc(dots);
    for (const char16_t* name : {u"Arial", u"Times New Roman", u"Courier New"}) {
      LogFont request;
      request.lfHeight = -10 * dots / 72;
      request.SetFaceName(name);
      dc.SelectFont(request);
      double exact = FileWidth(dc.SelectedFont(), text) * -request.lfHeight;
      EXPECT_NEAR(exact, dc.TextExtent(text).cx, 0.51) << dots;

      // The advances add up to the same width, each of them to a unit.
      std::vector<int32_t> advances(text.size());
      int32_t sum = dc.TextAdvances(text, advances.data());
      EXPECT_EQ(dc.TextExtent(text).cx, sum);
      EXPECT_EQ(sum, std::accumulate(advances.begin(), advances.end(), 0));
    }
  }
}

TEST(TextMeasure, JustificationGoesToTheBlanks) {
  MeasuringContext dc;
  LogFont request;
  request.lfHeight = -83;
  dc.SelectFont(request);
  std::u16string text = u"a b c d";
  std::vector<int32_t> plain(text.size()), spread(text.size());
  int32_t width = dc.TextAdvances(text, plain.data());
  dc.SetTextJustification(10, 3);
  EXPECT_EQ(width + 10, dc.TextAdvances(text, spread.data()));
  for (size_t i = 0; i < text.size(); ++i) {
    // Each place is rounded by itself.
    EXPECT_NEAR(spread[i] - plain[i], text[i] == u' ' ? 10.0 / 3 : 0, 1) << i;
  }
}

}  // namespace
}  // namespace vexa
