#include "pdf/objects/outline.h"

#include <gtest/gtest.h>

#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"
#include "written_document.h"

namespace vexa {
namespace {

std::unique_ptr<TQXPDFOutlineNode> Entry(TQXPDFDevice& pdf, std::u16string_view title) {
  return TQXPDFOutlineNode::CreateStd(&pdf, title, {}, 0, 0, 0, 0, 0, 0);
}

std::string Shape(const TQXPDFOutlineNode* node) {
  std::string text;
  for (; node; node = node->FNext) {
    text += ToUtf8(node->FTitle.empty() ? u"-" : node->FTitle);
    if (node->FFirst) text.append("(").append(Shape(node->FFirst)).append(")");
  }
  return text;
}

TEST(Outline, LevelsPlaceTheEntries) {
  struct Step {
    int32_t mode, level;
  };
  struct {
    std::vector<Step> steps;
    std::string shape;
  } cases[] = {
      {{{1, 0}, {4, 0}, {4, 0}, {2, 0}, {1, 0}}, "A(B(C)DE)"},
      {{{1, 0}, {3, 3}, {3, 0}, {3, -2}, {3, -9}}, "A(-(-(BC))D)E"},
      {{{1, 0}, {4, 0}, {2, 1}, {1, 0}}, "A(B)D"},  // C only moved up
      {{{1, 0}, {4, 0}, {5, 1}, {5, 0}, {5, 2}, {5, 99}}, "A(BEF)CD"},
      {{{1, 0}, {1, 0}, {6, 1}, {6, 0}, {6, 99}, {6, -1}}, "A(C)BD(E(F))"},
      {{{1, 0}, {4, 0}, {2, 1}, {5, 3}}, "A(B)D"},  // C has no place of its own
      {{{3, -5}, {77, 0}}, "AB"},
  };
  for (const auto& c : cases) {
    TQXPDFDevice pdf;
    pdf.BeginDoc(595, 842, 72);
    pdf.StartPage(595, 842);
    char16_t title = u'A';
    int32_t last = 0;
    for (const Step& step : c.steps) {
      int32_t id = pdf.AddOutlineNode(Entry(pdf, std::u16string(1, title++)), step.mode, step.level);
      EXPECT_GT(id, last);
      last = id;
    }
    EXPECT_EQ(Shape(pdf.FCatalog->FOutline->FFirst), c.shape);
    pdf.EndDoc();
    EXPECT_EQ(test::CheckPdf(test::FileBytes(pdf)), "");
  }
}

TEST(Outline, IsWritten) {
  TQXPDFDevice pdf;
  auto write = [&] {
    pdf.BeginDoc(595, 842, 72);
    pdf.StartPage(4958, 7017, 600, 600);
    pdf.OutlineCharset = 65001;
    pdf.AddOutlineNode(Entry(pdf, u"\u00C3\u00A9t\u00C3\u00A9\tnow"), 1, 0);
    pdf.AddOutlineNode(std::make_unique<TQXPDFOutlineNode>(&pdf, u"\u76EE\u5F55", u"", 4, 72, 72, 144, 72, 0),
                       4, 0);
    pdf.AddOutlineNode(Entry(pdf, {}), 1, 0);
    pdf.AddOutlineNode(Entry(pdf, u"deep"), 4, 0);
    pdf.AddOutlineNode(std::make_unique<TQXPDFOutlineNode>(&pdf, u"named", u"mark", 1, 0, 0, 0, 0, 5), 5, 0);
    pdf.AddDestName(u"Mark", 72, 144, false);
    pdf.EndPage();
    pdf.EndDoc();
    return test::FileBytes(pdf);
  };
  std::string closed = write();
  EXPECT_EQ(test::CheckPdf(closed), "");
  auto has = [](std::string_view text, std::string_view part) { return text.find(part) != text.npos; };
  EXPECT_TRUE(has(closed, "/FitR 72 698 216 770]")) << "left, bottom, right and top";
  EXPECT_TRUE(has(closed, "/XYZ 72 698 0]"));
  EXPECT_TRUE(has(closed, "/Title(\\376\\377)\r\n"));
  EXPECT_TRUE(has(closed, "<<\r\n/Count 5\n/First "));
  EXPECT_TRUE(has(closed, " /Count -3"));

  test::TestFolder folder;
  test::WriteFile(folder.Path("a.pdf"), closed);
  std::string outline = test::RunCommand("qpdf --json --json-key=outlines " + folder.Path("a.pdf")).output;
  EXPECT_TRUE(has(outline, "\"title\": \"\u00E9t\u00E9 now\"")) << outline;
  EXPECT_TRUE(has(outline, "\"title\": \"\u76EE\u5F55\"")) << outline;

  pdf.FOpenOutlineItems = true;
  EXPECT_TRUE(has(write(), " /Count 3"));
  pdf.FDeviceModesEx.Add(qxDontWriteOutlineCountProperty);
  EXPECT_FALSE(has(write(), " /Count "));
}

}  // namespace
}  // namespace vexa
