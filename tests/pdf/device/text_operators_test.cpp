#include "text_page.h"

namespace vexa::test {
namespace {

struct OperatorCase {
  std::string_view name;
  TextPage::Settings settings;
  std::function<void(TextPage&)> draw;
  std::string_view operators;
};

// Widths of Arial: a, b, d 556, c 500, blank 278.
const std::vector<int32_t> kJustified = {56, 48, 56, 48, 50}, kSpaced = {66, 66, 60, 66},
                           kUneven = {56, 90, 50, 56};

const OperatorCase kCases[] = {
    {"a text",
     {},
     [](auto& page) { page.Show(50, 100, u"Hello"); },
     "\nBT /F1 10 Tf 0 g 50 -100 Td(Hello)Tj\n"},
    {"the next ones move on from there",
     {},
     [](auto& page) {
       page.Show(50, 100, u"one");
       page.Show(50, 120, u"two (2) \\");
       page.pdf.SetTextColor(0x0000FF);
       page.Show(40, 140, u"red");
     },
     "\nBT /F1 10 Tf 0 g 50 -100 Td(one)Tj\n0 -20 Td(two \\(2\\) \\\\)Tj\n1 0 0 rg -10 -20 Td(red)Tj\n"},
    {"turned by a quarter, then upright",
     {},
     [](auto& page) {
       page.UseFont(u"Arial", 10, {.lfEscapement = 900});
       page.Show(50, 100, u"up");
       page.UseFont(u"Arial", 10);
       page.Show(50, 100, u"along");
     },
     "\nBT /F1 10 Tf 0 g 0 1 -1 0 50 -100 Tm\n0 0 Td(up)Tj\n1 0 0 1 0 0 Tm\n50 -100 Td(along)Tj\n"},
    {"blanks of a justified line",
     {.resolution = 720},
     [](auto& page) { page.Show(500, 1000, u"a b c", kJustified); },
     "\nBT /F1 100 Tf 0 g 20.6 Tw 500 -1000 Td(a b c)Tj\n"},
    {"spaced letters, then none",
     {.resolution = 720},
     [](auto& page) {
       page.Show(500, 1000, u"abcd", kSpaced);
       page.Show(500, 1200, u"abcd");
     },
     "\nBT /F1 100 Tf 0 g 10.26667 Tc 500 -1000 Td(abcd)Tj\n0 Tc 0 -200 Td(abcd)Tj\n"},
    {"a letter with a place of its own",
     {.resolution = 720},
     [](auto& page) { page.Show(500, 1000, u"abcd", kUneven); },
     "\nBT /F1 100 Tf 0 g 500 -1000 Td[(ab)-348(cd)]TJ \n"},
    {"the same in a font with all characters",
     {.fonts = qxEmbedCIDFonts, .resolution = 720},
     [](auto& page) { page.Show(500, 1000, u"abcd", kUneven); },
     "\nBT /F1 100 Tf 0 g 500 -1000 Td[<00610062>-348<00630064>]TJ "},
    {"kerned letters, by their font and not by their places, which are rounded",
     {.fonts = qxEmbedCIDFonts, .resolution = 720},
     [](auto& page) {
       page.pdf.ExtTextOut(500, 1000, kTextKerned, {}, u"AVAVA", {},
                           std::vector<int32_t>{59, 60, 59, 59, 67});
     },
     "\nBT /F1 100 Tf 0 g 500 -1000 Td[<0041>74<0056>74<0041>74<0056>74<0041>]TJ "},
    {"the same in a simple font",
     {.resolution = 720},
     [](auto& page) {
       page.pdf.ExtTextOut(500, 1000, kTextKerned, {}, u"AVAVA", {},
                           std::vector<int32_t>{59, 60, 59, 59, 67});
     },
     "\nBT /F1 100 Tf 0 g 500 -1000 Td[(A)74(V)74(A)74(V)74(A)]TJ \n"},
    {"codes in the order of their use",
     {.cid = qxCIDCompressed},
     [](auto& page) { page.Show(50, 100, u"abba"); },
     "\nBT /F1 10 Tf 0 g 50 -100 Td[<0001000200020001>]TJ "},
    {"glyphs as drawings",
     {.fonts = qxEmbedType3},
     [](auto& page) { page.Show(50, 100, u"abba"); },
     "\nBT 0 g /1 10 Tf 50 -100 Td(!\"\"!)Tj\n"},
    {"words one by one",
     {},
     [](auto& page) {
       page.pdf.FWordByWord = true;
       page.Show(50, 100, u"a b", std::vector<int32_t>{6, 3, 6});
     },
     "\nBT /F1 10 Tf 0 g 50 -100 Td(a )Tj\n9 0 Td(b)Tj\n"},
    {"pieces in two fonts follow each other as letters of one do",
     {},
     [](auto& page) {
       page.Show(50, 100, u"i\u021Bi", std::vector<int32_t>{2, 3, 2});
     },
     "\nBT /F1 10 Tf 0 g 50 -100 Td(i)Tj\n/F2 10 Tf 2.22 0 Td[<0001>]TJ /F1 10 Tf 2.78 0 Td(i)Tj\n"},
    {"unless they were measured elsewhere",
     {},
     [](auto& page) {
       page.Show(50, 100, u"i\u021Bi", std::vector<int32_t>{6, 7, 6});
     },
     "\nBT /F1 10 Tf 0 g 50 -100 Td(i)Tj\n/F2 10 Tf 6 0 Td[<0001>]TJ /F1 10 Tf 7 0 Td(i)Tj\n"},
    {"one text behind the other",
     {},
     [](auto& page) {
       page.pdf.TextOut(50, 100, "ab");
       page.pdf.TextAppend("c");
     },
     "\nBT /F1 10 Tf 0 g 50 -100 Td(ab)Tj\n11 0 Td(c)Tj\n"},
    {"letters twice as wide",
     {},
     [](auto& page) {
       page.UseFont(u"Arial", 10, {.lfWidth = 9});  // the average of Arial is 4.41
       page.Show(50, 100, u"a");
     },
     "\nBT /F1 10 Tf 0 g 204.0816 Tz 50 -100 Td(a)Tj\n"},
    {"a face without bold letters, then a regular one",
     {},
     [](auto& page) {
       page.UseFont(u"DejaVu Math TeX Gyre", 10, {.lfWeight = 700});
       page.Show(50, 100, u"a");
       page.UseFont(u"Arial", 10);
       page.Show(50, 120, u"b");
     },
     "\nBT /F1 10 Tf 0 g 0 J 0 j 0 G 0.5 w [] 0 d 2 Tr 50 -100 Td(a)Tj\n/F2 10 Tf 0 Tr 0 -20 Td(b)Tj\n"},
    {"outlined and raised",
     {},
     [](auto& page) {
       page.pdf.DCData().fTextIsOutline = true;
       page.pdf.DCData().fOutlineColor = 0xFF0000;
       page.pdf.DCData().fFontSuperscript = true;
       page.Show(50, 100, u"a");
     },
     "\nBT /F1 10 Tf 0 g 0 J 0 j 0 0 1 RG 0.25 w [] 0 d 2 Tr 5 Ts 50 -100 Td(a)Tj\n"},
    {"clipped",
     {},
     [](auto& page) {
       page.pdf.ExtTextOut(50, 100, kTextClipped, {40, 90, 140, 110}, u"a", {}, {});
     },
     "q 40 -90 100 -20 re W n \nBT /F1 10 Tf 0 g 50 -100 Td(a)Tj\nET Q "},
    {"at the right, where nothing is clipped",
     {},
     [](auto& page) {
       page.pdf.SetTextAlign(24 | 2);
       page.pdf.ExtTextOut(50, 100, kTextClipped, {40, 90, 140, 110}, u"a", {}, {});
     },
     "\nBT /F1 10 Tf 0 g 44.44 -100 Td(a)Tj\n"},
    {"a box without text",
     {},
     [](auto& page) {
       page.pdf.SetBKColor(0x00FF00);
       page.pdf.ExtTextOut(50, 100, kTextOpaque, {40, 90, 140, 110}, {}, {}, {});
     },
     "q 0 1 0 rg 40 -90 100 -20 re f Q "},
    {"nothing to see", {}, [](auto& page) { page.Show(50, 100, u"\t"); }, ""},
    {"inside a path, which goes on behind it",
     {},
     [](auto& page) {
       page.pdf.BeginPath(qxsStroke);
       page.pdf.MoveToEx(1, 1);
       page.pdf.LineTo(2, 2);
       page.Show(50, 100, u"a");
       page.pdf.LineTo(3, 3);
       page.pdf.EndPath();
       page.pdf.StrokeAndFillPath(true, false);
     },
     "q \nBT /F1 10 Tf 0 g 0 J 0 j 0 G 0 w [] 0 d 1 Tr 50 -100 Td(a)Tj\nET Q "
     "0 g 0 G 0 w 1 J 10 M 1 j 1 -1 m 2 -2 l 3 -3 l S "},
    {"filled with the path that it is in",
     {},
     [](auto& page) {
       page.pdf.SelectObject(page.pdf.CreateBrushIndirect(qxbs_Solid, 0x0000FF, 0));
       page.pdf.BeginPath(qxsFill);
       page.Show(50, 100, u"a");
       page.pdf.EndPath();
       page.pdf.StrokeAndFillPath(false, true);
     },
     "\nBT /F1 10 Tf 0 g 1 0 0 rg 0 Tr 50 -100 Td(a)Tj\nET Q "},
};

TEST(TextOperators, AreAsShortAsThePlacesAllow) {
  for (const OperatorCase& c : kCases) {
    TextPage page(c.settings);
    page.UseFont(u"Arial", 10);
    c.draw(page);
    EXPECT_EQ(page.Operators(), c.operators) << c.name;
  }
}

}  // namespace
}  // namespace vexa::test
