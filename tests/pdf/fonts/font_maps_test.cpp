// The lists beside a font: widths, and the way back from codes to characters.
#include <gtest/gtest.h>

#include "shown_text.h"

namespace vexa::test {
namespace {

struct Used {
  int32_t place, code, width;
};

void Fill(TQXPDFWArray& widths, const std::vector<Used>& characters) {
  for (const Used& c : characters) {
    auto& block = widths.FCharWidthUni[static_cast<size_t>(c.place >> 8)];
    if (!block) block = std::make_unique<TFontWidthsE>();
    const auto low = static_cast<size_t>(c.place & 0xFF);
    block->Used.set(low);
    block->CharId[low] = static_cast<uint16_t>(c.code);
    block->CharWidth[low] = static_cast<uint16_t>(c.width);
  }
}

TEST(FontMaps, WidthsOfCIDFonts) {
  const struct {
    std::vector<Used> used;
    std::string_view compressed, unicode;
  } cases[] = {
      {{}, "[]", "[]"},
      {{{0x41, 7, 500}, {0x42, 8, 500}, {0x43, 9, 500}}, "[7 9 500 ]", "[65 67 500 ]"},
      {{{0x41, 1, 700}, {0x42, 2, 600}, {0x44, 3, 600}, {0x45, 5, 1000}},
       "[1[700 600 600]]",
       "[65[700 600]68[600 1000]]"},
      {{{0x20, 1, 250}, {0xA0, 1, 250}, {0x3000, 2, 1000}}, "[1[250 1000]]", "[32[250]160[250]]"},
      {{{0x301, 4, 0}}, "[4[0]]", "[769[0]]"},
  };
  for (const auto& c : cases) {
    TQXPDFWArray widths(nullptr);
    Fill(widths, c.used);
    EXPECT_EQ(widths.AsString(), c.compressed);
    widths.FCodesArePlaces = true;
    EXPECT_EQ(widths.AsString(), c.unicode);
  }
}

TEST(FontMaps, CodesThatAFontCanShow) {
  TQXPDFDevice pdf;
  TQXPDFFontStream program(&pdf);
  program.FGlyphsInFile = 10;
  TQXPDFWArray widths(&pdf);
  Fill(widths, {{9, 1, 0}, {0x11, 2, 0}});
  EXPECT_EQ(widths.CodeSet(program), "\xFF\xC0");
  widths.FCodesArePlaces = true;
  EXPECT_EQ(widths.CodeSet(program), "\x80\x40\x40");
}

// The entries of a map, as they stand in a file without compression.
std::string MapOf(const std::function<void(TQXPDFDevice&, TQXCMapString&)>& write) {
  TQXPDFDevice pdf;
  pdf.FCompressStreamMethod = qxCompressNone;
  const std::string file = WriteDocument(pdf, 1, [&] {
    TQXCMapString map(&pdf);
    write(pdf, map);
  });
  const size_t start = file.find("endcodespacerange\n") + 18;
  return file.substr(start, file.find("endcmap") - start);
}

TEST(FontMaps, CodesLeadBackToCharacters) {
  const auto ofUsed = [](const std::vector<Used>& used, bool places, std::u16string_view symbolFont = {}) {
    return MapOf([&](TQXPDFDevice& pdf, TQXCMapString& map) {
      TQXPDFWArray widths(&pdf);
      Fill(widths, used);
      widths.FCodesArePlaces = places;
      map.SymbolFont = symbolFont;
      map.WriteMap(widths);
    });
  };
  EXPECT_EQ(ofUsed({{65, 1, 0}, {66, 2, 0}, {67, 3, 0}, {0x20, 4, 0}, {0xA0, 4, 0}}, false),
            "1 beginbfchar\n<0004> <0020>\nendbfchar\n1 beginbfrange\n<0001> <0003> <0041>\nendbfrange\n");
  EXPECT_EQ(ofUsed({{65, 3, 0}}, true), "1 beginbfrange\n<0000> <FFFF> <0000>\nendbfrange\n");
  EXPECT_EQ(ofUsed({{0x61, 3, 0}, {0xF0B7, 4, 0}}, true, u"Symbol"),
            "2 beginbfchar\n<0061> <03B1>\n<F0B7> <2022>\nendbfchar\n");
  // A range ends where more than the last byte would count.
  EXPECT_EQ(ofUsed({{0xFE, 1, 0}, {0xFF, 2, 0}, {0x100, 3, 0}, {0x101, 4, 0}}, false),
            "2 beginbfrange\n<0001> <0002> <00FE>\n<0003> <0004> <0100>\nendbfrange\n");
  std::vector<Used> many;
  for (int32_t i = 0; i < 150; ++i) many.push_back({0x400 + i * 2, i + 1, 0});
  const std::string blocks = ofUsed(many, false);
  EXPECT_TRUE(blocks.starts_with("99 beginbfchar\n"));
  EXPECT_NE(blocks.find("endbfchar\n51 beginbfchar\n<0064>"), std::string::npos);

  const auto simple = [](std::u16string_view text, int32_t first) {
    return MapOf([&](TQXPDFDevice&, TQXCMapString& map) {
      map.MapString = text;
      map.FirstChar = first;
      map.WriteSimpleMap();
    });
  };
  EXPECT_EQ(simple(u"AB", 65), "1 beginbfrange\n<00> <FF> <0000>\nendbfrange\n");
  EXPECT_EQ(simple(u"Ж\uFFFDab", 0xC0),
            "1 beginbfchar\n<C0> <0416>\nendbfchar\n1 beginbfrange\n<C2> <C3> <0061>\nendbfrange\n");
}

TEST(FontMaps, CharactersGetCodes) {
  TQXPDFDevice pdf;
  pdf.FFontMode = qxEmbedTrueTypeFonts;
  pdf.SetCidFontMode(qxCIDCompressed);
  pdf.BeginDoc(595, 842, 72);
  EXPECT_EQ(CodesOf(pdf, ChooseFont(pdf, {u"DejaVu Sans"}), u"AB A😀😁😀\U0001F9FF"),
            "000100020003000100040005"
            "00040000");
  pdf.SetCidFontMode(qxCIDUnicode);
  TQXPDFFont& font = ChooseFont(pdf, {u"DejaVu Sans Mono"});
  EXPECT_EQ(CodesOf(pdf, font, u"AЖ"), "00410416");
  int32_t width = 0;
  uint16_t glyph = 0;
  font.FPlatformFont->GlyphIndexes(u"A", &glyph);
  pdf.Fonts->UsedCharGID(font, 'A', glyph, width);
  EXPECT_EQ(width, 602);
  EXPECT_EQ(pdf.Fonts->UsedCharGID(ChooseFont(pdf, {u"Arial", 128}), 'A', 3, width), 0);
  pdf.EndDoc();
}

TEST(FontMaps, GlyphNamesOfCodePages) {
  TQXPDFDevice pdf;
  pdf.BeginDoc(595, 842, 72);
  const struct {
    int32_t charset;
    std::string_view start, part;
  } cases[] = {
      {204, "[128 /afii10051/afii10052/quotesinglbase/afii10100/quotedblbase/ellipsis/dagger", "/null"},
      {186, "/Type/Encoding/BaseEncoding/WinAnsiEncoding/Differences\n[128 ", "/space"},
      {161, "[160 /space/dieresistonos/Alphatonos", "/ordfeminine"},
      {222, "[160 /space/kokaithai", "/null"},
      {162, "[160 /space/exclamdown", "/dotlessi"},
      {238, "[128 /Euro/space/quotesinglbase", "/ohungarumlaut"},
      {177, "[160 /space/exclamdown", "/afii57664"},
      {178, "[128 /Euro/afii57506", "/afii57415"},
      {0, "/Type/Encoding/Differences\n[128 /Euro]/BaseEncoding/WinAnsiEncoding", ""},
  };
  for (const auto& c : cases) {
    const TQXPDFFont& font = ChooseFont(pdf, {u"DejaVu Sans", c.charset});
    pdf.Fonts->EncodingString(font, c.charset);
    const auto& vectors = pdf.Fonts->FEncodingVectors;
    EXPECT_EQ(vectors.back()->CharSet, c.charset);
    EXPECT_NE(vectors.back()->Value.find(c.start), std::string::npos) << vectors.back()->Value;
    EXPECT_NE(vectors.back()->Value.find(c.part), std::string::npos) << vectors.back()->Value;
  }
  EXPECT_EQ(pdf.Fonts->FEncodingVectors.size(), std::size(cases));
  EXPECT_EQ(pdf.Fonts->EncodingString(ChooseFont(pdf, {u"Symbol"}), 2), "/WinAnsiEncoding");
  pdf.FPDFAMode = vexaaLevelB;
  EXPECT_EQ(pdf.Fonts->EncodingString(ChooseFont(pdf, {u"Arial"}), 1), "/WinAnsiEncoding");
  pdf.FPDFAMode = vexaaOff;
  pdf.EndDoc();
}

}  // namespace
}  // namespace vexa::test
