// Lines in boxes.
#include "host_fixture.h"

namespace vexa::test {
namespace {

std::string LinesOf(const std::string& file) {
  std::string text = PdfText(file), lines;
  for (size_t at = 0, end; at < text.size(); at = end + 1) {
    end = std::min(text.find('\n', at), text.size());
    std::string line = text.substr(at, end - at);
    line.erase(0, line.find_first_not_of(" \f"));
    if (!line.empty()) lines += line + "\n";
  }
  return lines;
}

TEST_F(DrawingApi, TextBoxesBreakLinesAndSayWhereTheyStopped) {
  Begin();
  VEXA_SetTextDefaultAttr(pdf, u"Courier New", 10);  // 6 points a letter
  int32_t ascent = 0, descent = 0;
  vexa_DcSetFont(VEXA_DC(pdf), u"Courier New", -10, 0);
  vexa_DcFontMetrics(VEXA_DC(pdf), &ascent, &descent, nullptr);
  const int32_t line = ascent + descent;
  struct Case {
    const char16_t* text;
    int32_t width, height;
    const char16_t* rest;
    const char* lines;
  };
  const Case cases[] = {
      {u"one two", 30, 3 * line, u"", "one\ntwo\n"},
      {u"one two three four", 60, 2 * line - 1, u"three four", "one two\n"},
      {u"one two three four", 60, 2 * line, u"four", "one two\nthree\n"},
      {u"fits", 60, line, u"", "fits\n"},
      {u"too high", 100, line - 1, u"too high", ""},
      {u"overlongword", 30, 3 * line, u"", "over\nlong\nword\n"},
      {u"at 契約「甲」", 45, 3 * line, u"", "at 契約\n「甲」\n"},
      {u"narrow", 1, 2 * line, u"rrow", "n\na\n"},
      {u"two words\nhere", 100, 3 * line, u"", "two words\nhere\n"},
      {u"first\fsecond", 100, 3 * line, u"second", "first\n"},
      {u"\u041F\u0440\u0438\u0432\u0435\u0442", 100, line, u"", "\u041F\u0440\u0438\u0432\u0435\u0442\n"},
  };
  std::string expected;
  for (const Case& each : cases) {
    SCOPED_TRACE(testing::PrintToString(std::u16string(each.text)));
    const char16_t* rest = VEXA_TextRect(pdf, 10, 0, each.width, each.height, each.text, 0);
    ASSERT_NE(rest, nullptr);
    EXPECT_EQ(std::u16string(rest), each.rest);
    expected += each.lines;
    VEXA_StartPage(pdf);
    VEXA_SetTextDefaultAttr(pdf, u"Courier New", 10);
  }
  EXPECT_EQ(LinesOf(End()), expected);
}

TEST_F(DrawingApi, LinesStandWhereTheirAlignmentSays) {
  Begin();
  VEXA_SetTextDefaultAttr(pdf, u"Courier New", 10);
  for (int32_t align = 0; align < 4; ++align)
    VEXA_TextRect(pdf, 100, 60 * align, 100, 50, u"HHH HHH HHHHHHHHHHHH",
                  align);  // a line of 42 points, one of 72
  RenderedPage page = RenderPdf(End());
  const char* const inked[] = {"left", "middle", "right", "left right"};
  for (int32_t align = 0; align < 4; ++align) {
    int32_t top = 60 * align, bottom = top + 11;
    std::string where;
    if (page.Ink(100, top, 116, bottom) > 0.1) where += "left ";
    if (page.Ink(146, top, 156, bottom) > 0.1) where += "middle ";
    if (page.Ink(184, top, 200, bottom) > 0.1) where += "right ";
    EXPECT_EQ(where, std::string(inked[align]) + " ");
  }
}

TEST_F(DrawingApi, SignsReachBeyondTheirLine) {
  Begin();
  VEXA_SetTextDefaultAttr(pdf, u"Arial", 40);  // lines of 45 points
  VEXA_TextRect(pdf, 20, 20, 200, 50, u"ஸ்ரீ", 0);
  EXPECT_GT(RenderPdf(End()).Ink(20, 66, 100, 70), 0.1);
}

TEST_F(DrawingApi, BlanksShareTheRoomOfALineEvenly) {
  Begin();
  VEXA_SetTextDefaultAttr(pdf, u"Arial", 11);
  VEXA_TextRect(pdf, 20, 20, 200, 50, u"Second paragraph after a line feed with overlongwordsoverlongwords",
                3);
  const TestFolder folder;
  WriteFile(folder.Path("a.pdf"), End());
  const std::string words = RunCommand("pdftotext -bbox " + folder.Path("a.pdf") + " -").output;
  std::vector<double> gaps;
  double end = 0;
  for (size_t at = 0; gaps.size() < 8 && (at = words.find("<word xMin=\"", at)) != words.npos; ++at) {
    gaps.push_back(std::stod(words.substr(at + 12)) - end);
    end = std::stod(words.substr(words.find("xMax=\"", at) + 6));
  }
  ASSERT_EQ(gaps.size(), 8u) << words;
  for (size_t i = 1; i < 7; ++i) EXPECT_NEAR(gaps[i], gaps[1], 0.01) << i;
}

TEST_F(DrawingApi, SpreadHebrewWordsStandFromTheRight) {
  VEXA_SetIProp(pdf, VEXA_I_CID_FONTS, 1);
  Begin();
  VEXA_SetTextDefaultAttr(pdf, u"DejaVu Sans", 10);
  VEXA_TextRect(pdf, 0, 0, 120, 50,
                u"\u05D0\u05D0 \u05D1\u05D1 \u05D2\u05D2 "
                u"\u05D3\u05D3\u05D3\u05D3\u05D3\u05D3\u05D3\u05D3\u05D3\u05D3\u05D3\u05D3\u05D3\u05D3",
                3);
  const std::string file = End();
  EXPECT_NE(PdfText(file).find("אא בב גג"), std::string::npos) << PdfText(file);
}

}  // namespace
}  // namespace vexa::test
