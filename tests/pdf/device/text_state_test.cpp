#include "platform/runtime/error.h"
#include "text_page.h"

namespace vexa::test {
namespace {

TEST(TextState, MovesTheCurrentPositionAlongTheText) {
  struct Case {
    int32_t align, escapement;
    TQXPoint position;
  };
  const int32_t advances[] = {10, 20};
  for (const Case& c : {Case{25, 0, {130, 100}}, Case{1, 0, {130, 100}}, Case{1 | 2, 0, {70, 100}},
                        Case{1 | 6, 0, {100, 100}}, Case{1, 900, {100, 70}}, Case{24, 0, {100, 100}}}) {
    TextPage page({});
    page.UseFont(u"Arial", 10, {.lfEscapement = c.escapement});
    page.pdf.SetTextAlign(c.align);
    page.pdf.MoveToEx(100, 100);
    page.Show(0, 0, u"ab", advances);
    TQXPoint position;
    page.pdf.MoveToEx(0, 0, &position);
    EXPECT_EQ(position, c.position) << c.align << ", " << c.escapement;
  }
}

// A text may need another face, character set and kind of font than the context has.
TEST(TextState, ComesBackAlsoAfterAFailure) {
  for (bool fails : {false, true}) {
    TextPage page({.fonts = qxUseTrueTypeFonts});
    TQXPDFDevice& pdf = page.pdf;
    page.UseFont(u"Symbol", 10, {.lfItalic = 1, .lfCharSet = 161});
    const LogFont before = pdf.DCData().fFontData;
    if (fails) pdf.FOnCheckFontMessage = [](auto&, auto, auto&, auto) { throw Error("No fonts today"); };
    pdf.PSStartGraphic(false);
    const int32_t levels = pdf.WrittenDepth();
    const auto show = [&] { pdf.ExtTextOut(50, 100, kTextClipped, {0, 0, 99, 99}, u"a\u0416", {}, {}); };
    if (fails)
      EXPECT_THROW(show(), Error);
    else
      show();
    EXPECT_EQ(std::memcmp(&pdf.DCData().fFontData, &before, sizeof before), 0);
    EXPECT_EQ(pdf.DCData().faFontName, u"Symbol");
    EXPECT_EQ(pdf.FUseType3Fonts, 0);
    EXPECT_EQ(pdf.WrittenDepth(), levels) << "the clip ends with the text";
  }
}

// Form fields show the text through a stream of their own.
TEST(TextState, KeepsTheCodesOfTheLastText) {
  TextPage page({.fonts = qxEmbedCIDFonts});
  page.UseFont(u"Arial", 10);
  page.Show(50, 100, u"Hi");
  EXPECT_EQ(page.pdf.FBuffer->_LastTJ, std::string("\0H\0i", 4));
  EXPECT_EQ(page.pdf.FBuffer->_LastPSFontName, "F1");
}

TEST(TextState, AnOutlineNumberStandsApartFromItsText) {
  TextPage page({.modes = {qxOutlineNumberDetection}});
  page.UseFont(u"Courier New", 10);
  const int32_t advances[] = {6, 30, 6, 6};
  page.Show(50, 100, u"1\tab", advances);
  EXPECT_EQ(page.Operators(), "\nBT /F1 10 Tf 0 g 50 -100 Td(1)Tj\n6 0 Td( )Tj\n30 0 Td(ab)Tj\n");
}

TEST(TextState, TextsOfOtherCodePagesAreRead) {
  TextPage page({});
  page.UseFont(u"Times New Roman", 10, {.lfCharSet = 204});
  const int32_t advances[] = {9, 4};
  page.pdf.ExtTextOut(50, 100, 0, {}, {}, "\xC6\xE5", advances);
  EXPECT_EQ(page.Operators(), "\nBT /F1 10 Tf 0 g 50 -100 Td(\xC6\xE5)Tj\n");
}

}  // namespace
}  // namespace vexa::test
