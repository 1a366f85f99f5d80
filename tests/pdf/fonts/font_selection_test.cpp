#include <gtest/gtest.h>

#include "shown_text.h"

namespace vexa::test {
namespace {

class FontSelection : public testing::Test {
 protected:
  void SetUp() override {
    pdf.FONInfo = [this](TQXPDFFile&, int32_t, int32_t, std::string_view text) { messages += text; };
    pdf.BeginDoc(595, 842, 72);
  }
  void TearDown() override { pdf.EndDoc(); }
  int32_t Choose(std::u16string_view face, int32_t charset = 0, TFontStyles style = {}) {
    return ChooseFont(pdf, {face, charset, style}).Nr;
  }
  TQXPDFDevice pdf;
  std::string messages;
};

TEST_F(FontSelection, NamesAndWhatBecomesOfThem) {
  struct {
    std::u16string_view asked, found;
    int32_t charset;
  } cases[] = {
      {u"Arial", u"Arial", 0},
      {u"Arial CE", u"Arial", 0},
      {u"Arial (Western)", u"Arial", 0},
      {u"TimesNewRoman", u"Times New Roman", 0},
      {u"COURIERNEW", u"Courier New", 0},
      {u"System", u"Arial", 0},
      {u"symbol", u"symbol", 2},
      {u"wingdings", u"Wingdings", 2},
      {u"Wingdings 3", u"Wingdings 3", 2},
      {u"Nobody's Face", u"Liberation Sans", 0},
  };
  for (const auto& c : cases) {
    const TQXPDFFont& font = ChooseFont(pdf, {c.asked});
    EXPECT_EQ(font.WindowsFontName, c.found) << ToUtf8(c.asked);
    EXPECT_EQ(font.CharSet, c.charset) << ToUtf8(c.asked);
    const int32_t number = font.Nr;
    EXPECT_EQ(Choose(c.asked), number) << ToUtf8(c.asked);
  }
  // Arial and all that led to it, one font each for the rest.
  EXPECT_EQ(pdf.Fonts->FFont.size(), 7u);
}

TEST_F(FontSelection, WhatAFontIsUsedAgainFor) {
  const int32_t plain = Choose(u"Arial");
  EXPECT_EQ(Choose(u"ARIAL"), plain);
  EXPECT_NE(Choose(u"Arial", 0, {fsBold}), plain);
  EXPECT_NE(Choose(u"Arial", 204), plain);
  EXPECT_EQ(Choose(u"Arial", 0, {TFontStyle::Underline}), plain);

  pdf.SetCidFontMode(qxCIDCompressed);
  const int32_t all = Choose(u"Times New Roman");
  EXPECT_TRUE(pdf.Fonts->FCurrentFont->IsCIDFont());
  EXPECT_EQ(Choose(u"Times New Roman", 204), all);
  EXPECT_NE(Choose(u"Times New Roman", 178), all) << "another face has the Arabic letters";
  Choose(u"Times New Roman", 128);
  EXPECT_FALSE(pdf.Fonts->FCurrentFont->IsCIDFont());
}

TEST_F(FontSelection, OneProgramForEachFace) {
  pdf.FFontMode = qxEmbedSubsetTrueType_UsedChar;
  for (std::u16string_view name : {u"Nobody's Own", u"Nobody's Other", u"Nobody's Third"}) {
    pdf.Fonts->AddFontName(name, 0, {}, 0);
    EXPECT_EQ(pdf.Fonts->FCurrentFont, pdf.Fonts->FFont.front().get());
  }
  EXPECT_EQ(pdf.Fonts->FEmbeddedFontData.size(), 1u);
  // A name that ends in its style leads to the bold face, without asking for bold letters.
  pdf.Fonts->AddFontName(u"Liberation Sans Bold", 0, {}, 0);
  ASSERT_EQ(pdf.Fonts->FEmbeddedFontData.size(), 2u);
  EXPECT_NE(pdf.Fonts->FEmbeddedFontData[0]->FProcessFontData.data(),
            pdf.Fonts->FEmbeddedFontData[1]->FProcessFontData.data());
}

TEST_F(FontSelection, HostsRenameFonts) {
  pdf.FontReplace = {{u"Corporate", u"Courier New"}};
  EXPECT_EQ(ChooseFont(pdf, {u"CORPORATE"}).WindowsFontName, u"Courier New");
  EXPECT_EQ(Choose(u"Courier New"), Choose(u"Corporate"));

  std::vector<TVEXAFontMessageState> states;
  pdf.FOnCheckFontMessage = [&](TQXPDFFile&, TVEXAFontMessageState state, std::u16string& name, TFontStyles) {
    states.push_back(state);
    if (state == qxMapFont && name == u"Mine") name = u"TimesNewRoman";
  };
  std::u16string replaced;
  pdf.FOnEmbedFontError = [&](TQXPDFFile&, std::u16string_view asked, std::u16string_view found,
                              TFontStyles) { replaced.append(asked).append(u">").append(found); };
  EXPECT_EQ(ChooseFont(pdf, {u"Mine"}).WindowsFontName, u"Times New Roman");
  EXPECT_EQ(states, (std::vector{qxMapFont, qxAutoAdjustFontName, qxEmbedFontDataOK}));
  Choose(u"Nobody's Face");
  Choose(u"Nobody's Face");
  EXPECT_EQ(replaced, u"Nobody's Face>Liberation Sans");
}

TEST_F(FontSelection, StandardFonts) {
  pdf.FFontMode = qxUseBase14Type1Fonts;
  struct {
    std::u16string_view face;
    TFontStyles style;
    std::string_view name;
  } cases[] = {{u"Courier New", {fsBold, fsItalic}, "Courier-BoldOblique"},
               {u"Times New Roman", {}, "Times-Roman"},
               {u"Arial", {}, "Helvetica"},
               {u"Verdana", {fsItalic}, "Helvetica-Oblique"},
               {u"Symbol", {}, "Symbol"},
               {u"ZapfDingbats", {}, "ZapfDingbats"}};
  for (const auto& c : cases) {
    const TQXPDFFont& font = ChooseFont(pdf, {c.face, 0, c.style});
    EXPECT_TRUE(font.FIsBase14Font);
    EXPECT_NE(font.Value.find("/BaseFont/" + std::string(c.name)), std::string::npos) << font.Value;
    EXPECT_EQ(pdf.Fonts->TextWidth(font, "abc", 10), 0);
  }
}

TEST_F(FontSelection, ArchivesEmbedAllFonts) {
  pdf.FFontMode = qxUseTrueTypeFonts;
  EXPECT_FALSE(ChooseFont(pdf, {u"Arial"}).FFontDescriptor->FEmbedded);
  pdf.FPDFAMode = vexaaLevelB;
  EXPECT_TRUE(ChooseFont(pdf, {u"Courier New"}).FFontDescriptor->FEmbedded);
  EXPECT_TRUE(ChooseFont(pdf, {u"SimSun"}).FFontDescriptor->FEmbedded);
  EXPECT_EQ(pdf.FFontMode, qxEmbedSubsetTrueType_UsedChar);
  pdf.FPDFAMode = vexaaOff;
}

TEST_F(FontSelection, ListsSayWhatIsEmbedded) {
  pdf.FFontMode = qxEmbedTrueTypeFonts;
  const auto embedded = [&](std::u16string_view face, TFontStyles style = {}) {
    return ChooseFont(pdf, {face, 0, style}).FFontDescriptor->FEmbedded;
  };
  pdf.ExcludedFonts = {u"courier new", u"Arial-Bold"};
  EXPECT_TRUE(embedded(u"Arial"));
  EXPECT_FALSE(embedded(u"Arial", {fsBold}));
  EXPECT_FALSE(embedded(u"Courier New"));
  pdf.IncludedFonts = {u"DejaVu Sans"};
  EXPECT_TRUE(embedded(u"DejaVu Sans"));
  EXPECT_FALSE(embedded(u"Times New Roman"));
}

TEST_F(FontSelection, WidthsAreThoseOfTheFont) {
  for (auto mode : {qxUseTrueTypeFonts, qxEmbedTrueTypeFonts, qxEmbedCIDFonts}) {
    pdf.FFontMode = mode;
    const TQXPDFFont& font =
        ChooseFont(pdf, {u"Courier New", 0, mode == qxEmbedCIDFonts ? TFontStyles{fsBold} : TFontStyles{}});
    EXPECT_DOUBLE_EQ(pdf.Fonts->TextWidth(font, "abcde", 10), 30);
    EXPECT_DOUBLE_EQ(pdf.Fonts->TextWidthW(font, u"ab äЖ", 10), 30);
    std::array<int32_t, 3> widths{};
    EXPECT_TRUE(pdf.Fonts->TextWidthArrayW(font, u"a b", 10, widths, 100));
    EXPECT_EQ(widths, (std::array{600, 600, 600}));
    pdf.SPACE_NO_WIDTH = true;
    EXPECT_DOUBLE_EQ(pdf.Fonts->TextWidthW(font, u"a b", 10), 12);
    pdf.SPACE_NO_WIDTH = false;
  }
}

}  // namespace
}  // namespace vexa::test
