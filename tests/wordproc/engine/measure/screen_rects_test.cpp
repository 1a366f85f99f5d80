#include <gtest/gtest.h>

#include "support/engines.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

// Pages of 4 by 4 inches with margins of one, 5 pixels from the edges of the desktop and from each other. A
// character is 24 pixels wide and 45 high on the screen.
struct ScreenRectTest : testing::Test {
  ScreenRectTest() {
    test.document->ANSITextAttr()->SetFontName(u"Courier New");
    test.document->ANSITextAttr()->SetFontSize(30);
    TTextHeader& page = *test.document->Header();
    page.SetPageWidth(5760);
    page.SetPageHeight(5760);
    page.SetLeftMargin(1440);
    page.SetRightMargin(1440);
    test.Par(1).Include(paprNewPage);
  }

  void Show() {
    test.Layout();
    std::vector<TQXRTFEnginePaintPages>& pages = test.engine.PaintPages();
    pages.assign(2, {});
    for (int i = 0; i < 2; ++i) {
      pages[i].rtfPageNr = i + 1;
      pages[i].width = pages[i].height = 384;
    }
    test.engine.desktop.windowHeight = 100;
    test.engine.ReorderPaintPages();
  }

  TestEngine test{u"abc\nde"};
};

TEST_F(ScreenRectTest, OfCharactersLinesAndPages) {
  Show();
  EXPECT_EQ(test.engine.GetTextScreenRect(&test.Par(0), 1), (TQXRect{125, 101, 149, 146}));
  EXPECT_EQ(test.engine.GetTextScreenRect(&test.Par(0), 3)->left, 173);
  EXPECT_EQ(test.engine.GetTextScreenRect(&test.Par(0), 1, {.charOffset = false}),
            (TQXRect{101, 101, 293, 146}));

  test.engine.SetTopOffset(400);
  EXPECT_EQ(test.engine.GetTextScreenRect(&test.Par(1), 0), (TQXRect{101, 90, 125, 135}));
  EXPECT_EQ(test.engine.ThisRTFPage(), 1);
  TQXRect rect;
  EXPECT_EQ(test.engine.GetTextPageScreenRect(&test.Par(1), 0, rect), test.Body().GetAPage(1));
  EXPECT_EQ(rect, (TQXRect{5, -6, 389, 378}));
  EXPECT_FALSE(test.engine.GetTextScreenRect(test.Body().AppendNewPar(), 0));
}

TEST_F(ScreenRectTest, OfTextInAHeader) {
  TParagraph& par = test.document->Get(qxIsHeader, qxraOnAllPages)->FirstPar()->SetText(u"xy");
  Show();
  test.engine.lastBodyPaintPage = 1;
  const std::optional<TQXRect> rect = test.engine.GetTextScreenRect(&par, 1);
  ASSERT_TRUE(rect);
  EXPECT_EQ(rect->left, 125);
  EXPECT_GE(rect->top, 394);
  EXPECT_LT(rect->top, 490);
}

TEST_F(ScreenRectTest, OfImages) {
  TQXTextObj* image = test.Par(1).AppendNewObject(qxobjImage, 0);
  image->SetWidth(720);
  image->SetHeight(360);
  image->SetPositionMode(qxotPage);
  image->SetRelX(1440);
  image->SetRelY(2880);
  Show();
  EXPECT_EQ(test.engine.ObjectWindowRect(*image, 0), (TQXRect{101, 586, 149, 610}));
  EXPECT_FALSE(test.engine.GetImageAtXY(0, 610, 1210));
  const std::optional<FoundImage> found = test.engine.GetImageAtXY(1, 610, 1210);
  ASSERT_TRUE(found);
  EXPECT_EQ(found->textObject, image);
  EXPECT_EQ(found->rect, (TQXRect{600, 1200, 900, 1350}));
}

}  // namespace
}  // namespace vexa
