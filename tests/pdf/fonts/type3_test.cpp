#include "pdf/fonts/type3.h"

#include <gtest/gtest.h>

#include "shown_text.h"

namespace vexa::test {
namespace {

class Type3Fonts : public testing::Test {
 protected:
  void SetUp() override { pdf.FFontMode = qxEmbedType3; }
  // Element and code of each character, as "0:21".
  std::string Prepare(TVEXA_Type3& font, std::u16string_view text, uint8_t charset = 0) {
    LogFont request;
    request.SetFaceName(u"DejaVu Sans");
    request.lfCharSet = charset;
    std::vector<int32_t> elements(text.size(), -1);
    std::vector<uint8_t> codes(text.size());
    font.Prepare(request, text, elements, codes);
    std::string result;
    for (size_t i = 0; i < text.size(); ++i)
      result += elements[i] < 0 ? "- "
                                : std::to_string(elements[i]).append(":").append(IntToHex(codes[i], 2)) + " ";
    return result;
  }
  TQXPDFDevice pdf;
};

TEST_F(Type3Fonts, GlyphsAreCapturedOnce) {
  WriteDocument(pdf, 1, [&] {
    TVEXA_Type3& font = *ChooseFont(pdf, {u"DejaVu Sans"}).FType3Font;
    EXPECT_EQ(Prepare(font, u"ABA"), "0:21 0:22 0:21 ");
    EXPECT_EQ(Prepare(font, u"A", 2), "0:23 ");
    // A Thai letter with two marks, and the letter alone.
    EXPECT_EQ(Prepare(font, u"\u0E17\u0E35\u0E48\u0E17x", 222), "0:24 - - 0:25 0:26 ");
    EXPECT_EQ(Prepare(font, u"\u0E17\u0E35\u0E48", 222), "0:24 - - ");
    std::u16string others;
    for (char16_t c = 0x400; c < 0x400 + 61; ++c) others += c;
    EXPECT_TRUE(Prepare(font, others).ends_with("0:62 1:21 "));
    EXPECT_EQ(font.FElements.size(), 2u);
    EXPECT_EQ(font.FElements[0]->CharsProcs.size(), TVEXA_Type3Element::kMostGlyphs);
    // A mark that is never seen, and a pair.
    EXPECT_EQ(Prepare(font, u"A\u200E\U0001F600"), "0:21 - 1:22 - ");
  });
}

TEST_F(Type3Fonts, TextIsReadAndSeen) {
  constexpr std::u16string_view kThai = u"\u0E17\u0E35\u0E48";
  std::u16string letters;
  for (char16_t c = 0x410; c < 0x450; ++c) letters += c;
  const std::string file = WriteDocument(pdf, 1, [&] {
    ShowText(pdf, {u"DejaVu Sans"}, u"Type 3 O", 100, 500, 100);
    ShowText(pdf, {u"DejaVu Sans"}, letters, 20, 400, 10);
    ShowText(pdf, {u"DejaVu Sans"}, kThai, 20, 300);
  });
  EXPECT_EQ(CheckPdf(file), "");
  const std::string text = PdfText(file);
  for (std::u16string_view part : {std::u16string_view(u"Type 3 O"), std::u16string_view(letters), kThai})
    EXPECT_NE(text.find(ToUtf8(part)), std::string::npos) << text;
  EXPECT_NE(file.find(" /1_1 "), std::string::npos);
  // The stem of the first letter stands on the line, its bar is on top.
  const RenderedPage page = RenderPdf(file);
  EXPECT_GT(page.Ink(102, 842 - 572, 158, 842 - 566), 0.9);
  EXPECT_LT(page.Ink(102, 842 - 550, 158, 842 - 502), 0.3);
}

}  // namespace
}  // namespace vexa::test
