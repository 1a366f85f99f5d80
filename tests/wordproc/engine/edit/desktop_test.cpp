#include <gtest/gtest.h>

#include "platform/text/code_pages.h"
#include "support/engines.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/engine/edit/desktop_layout.h"

namespace vexa {
namespace {

// 400 by 600 pixels with margins of 50; the text ends at 250. Borders and gaps are 5 pixels by default.
std::vector<TQXRTFEnginePaintPages> SomePages(int count) {
  std::vector<TQXRTFEnginePaintPages> pages(count);
  for (TQXRTFEnginePaintPages& page : pages) {
    page.width = 400;
    page.height = 600;
    page.marginLeft = page.marginTop = page.marginRight = page.marginBottom = 50;
    page.rtfTextHeight = 250;
  }
  return pages;
}

std::string PrintPlaces(const std::vector<TQXRTFEnginePaintPages>& pages) {
  std::string text;
  for (const TQXRTFEnginePaintPages& page : pages)
    text += std::to_string(page.left) + "," + std::to_string(page.top) + " ";
  return text + std::to_string(pages[0].right - pages[0].left) + "x" +
         std::to_string(pages[0].bottom - pages[0].top);
}

TEST(DesktopLayout, PlacesPages) {
  struct Case {
    TQXLayoutMode mode;
    TQXAutoZoom autoZoom;
    int columns, windowWidth;
    TQXViewOptions options;
    std::string places;  // of three pages, and the size of one
  };
  const Case cases[] = {
      {qxlayFullLayout, qxAutoZoomOff, 1, 1000, {}, "5,5 5,610 5,1215 400x600"},
      {qxlayFullLayout, qxAutoZoomOff, 2, 1000, {}, "5,5 410,5 5,610 400x600"},
      {qxlayFullLayout, qxAutoZoomOff, 1, 1000, {qxCenterPaintPages}, "300,5 300,610 300,1215 400x600"},
      {qxlayFullLayout, qxAutoZoomOff, 1, 1000, {qxShowPageNRinGap}, "5,5 5,627 5,1249 400x600"},
      {qxlayFullLayout, qxAutoZoomWidth, 1, 825, {}, "5,5 5,1210 5,2415 800x1200"},
      {qxlayFullLayout, qxAutoZoomFullPage, 1, 1000, {}, "5,5 5,310 5,615 200x300"},
      {qxlayFullLayout, qxAutoZoomAdjustColumnCount, 1, 1220, {}, "5,5 410,5 815,5 400x600"},
      {qxlayFullLayout, qxAutoZoomHorizontalTiles, 1, 100, {}, "5,5 410,5 815,5 400x600"},
      {qxlayFullLayout,
       qxAutoZoomAsManyAsPossibleInRow,
       1,
       1000,
       {qxCenterPaintPages},
       "95,5 500,5 297,610 400x600"},
      {qxlayNormal, qxAutoZoomOff, 1, 1000, {}, "5,0 5,200 5,400 350x200"},
      {qxlayShowManualPageBreaks, qxAutoZoomOff, 1, 1000, {}, "5,5 5,206 5,407 350x200"},
      {qxlayPageGap, qxAutoZoomOff, 1, 1000, {}, "5,5 5,218 5,431 350x200"},
      {qxlayExtendedPageGap, qxAutoZoomOff, 1, 1000, {qxShowPageNRinGap}, "5,5 5,224 5,443 400x200"},
      {qxlayShrunkenLayout, qxAutoZoomOff, 1, 1000, {}, "5,5 5,510 5,1015 400x500"},
      {qxDualPageView, qxAutoZoomOff, 1, 415, {}, "210,5 5,310 210,310 200x300"},
      {qxThumbNailView, qxAutoZoomOff, 1, 220, {}, "5,5 106,5 5,143 96x133"},
  };
  for (const Case& c : cases) {
    std::vector<TQXRTFEnginePaintPages> pages = SomePages(3);
    DesktopSettings settings{.layoutMode = c.mode,
                             .autoZoom = c.autoZoom,
                             .pageColumns = c.columns,
                             .windowWidth = c.windowWidth,
                             .windowHeight = 310};
    DesktopView view;
    view.options = c.options;
    DesktopLayout(pages, settings, view).Place();
    EXPECT_EQ(PrintPlaces(pages), c.places);
  }
}

TEST(DesktopLayout, ZoomHasBounds) {
  for (const TQXLayoutMode mode : {qxlayNormal, qxlayFullLayout, qxDualPageView, qxThumbNailView}) {
    DesktopSettings settings{.layoutMode = mode, .autoZoom = qxAutoZoomFullPage};
    DesktopLayout empty({}, settings, {});
    EXPECT_EQ(empty.Zoom(), 1);
    EXPECT_EQ(empty.Place(), (TQXSize{0, 5}));
  }
  std::vector<TQXRTFEnginePaintPages> pages = SomePages(1);
  DesktopSettings narrow{.autoZoom = qxAutoZoomWidth, .autoZoomMin = 40, .windowWidth = 50};
  EXPECT_DOUBLE_EQ(DesktopLayout(pages, narrow, {}).Zoom(), 0.4);
  EXPECT_EQ(narrow.windowHeight, 600);
}

struct DesktopTest : testing::Test {
  DesktopTest() {
    engine.SetRTFDataOrProps(document.get(), nullptr);
    engine.SetDisplayedText(document->Body());
    engine.PaintPages() = SomePages(3);
    engine.desktop.windowWidth = engine.desktop.windowHeight = 300;
    engine.ReorderPaintPages();
  }
  std::unique_ptr<TQXRTFDataCollectionBase> document = EmptyDocument();
  TQXRTFEngineEdit engine;
};

TEST_F(DesktopTest, ScrollsWithinTheDesk) {
  ASSERT_EQ(engine.DeskHeight(), 1825);
  engine.SetTopOffset(5000);
  EXPECT_EQ(engine.TopOffset(), 1525);
  EXPECT_TRUE(engine.ScrolledOut());
  EXPECT_EQ(engine.PageNumber(), 2);
  engine.SetLeftOffset(5000);
  EXPECT_EQ(engine.LeftOffset(), 110);

  engine.SetPageNumber(1);
  EXPECT_EQ(engine.TopOffset(), 610);
  EXPECT_FALSE(engine.ScrolledOut());

  std::vector<int> messages;
  engine.OnBroadcastMsg = [&](EngineMessage& message, EngineParam) {
    messages.push_back(static_cast<int>(message));
  };
  engine.OnChangeScrollPosition = [](bool, bool& ignore) { ignore = true; };
  engine.SetTopOffset(0);
  EXPECT_EQ(engine.TopOffset(), 610);
  EXPECT_EQ(messages, (std::vector{1026, 1027}));
  EXPECT_EQ(engine.GetPaintPageWidth(3), 0);
  EXPECT_EQ(engine.GetPaintPageTop(9), 1215);
}

TEST_F(DesktopTest, TellsOfANewZoomOnce) {
  std::vector<double> seen;
  engine.OnChangeZooming = [&] {
    seen.push_back(engine.CurrentZooming());
    engine.ReorderPaintPages();
  };
  engine.SetZooming(50);
  engine.ReorderPaintPages();
  engine.ReorderPaintPages();
  EXPECT_EQ(seen, std::vector{0.5});
  EXPECT_EQ(engine.TwipToScreen(1440), 48);
  EXPECT_EQ(engine.ScreenToTwip(48), 1440);
}

TEST_F(DesktopTest, FreesOnlyWhatThePagesOwn) {
  struct Counted : TObject {
    explicit Counted(int& count) : deaths(count) {}
    ~Counted() override { ++deaths; }
    int& deaths;
  };
  int deaths = 0;
  Counted lent(deaths);
  std::unique_ptr<TObject> taken;
  engine.PaintPages()[0].externPageRef = new Counted(deaths);
  engine.PaintPages()[1].watermarkRef = &lent;
  engine.PaintPages()[1].dontFreeWatermarkRef = true;
  engine.PaintPages()[2].watermarkRef = new Counted(deaths);
  engine.BeforeDestroyPaintPage = [&](TObject*&, TObject*& watermark) {
    if (watermark && watermark != &lent) taken.reset(std::exchange(watermark, nullptr));
  };
  engine.ClearPaintPages();
  EXPECT_EQ(deaths, 1);
  EXPECT_TRUE(taken);
}

TEST_F(DesktopTest, WritesPageNumbersAsAsked) {
  TQXTextObj field(qxobjTextObject);
  const std::pair<std::u16string, std::u16string> cases[] = {{u"", u"4"},
                                                             {u"\\* ROMAN", u"IV"},
                                                             {u"\\* roman", u"iv"},
                                                             {u"\\* ALPHABETIC", u"D"},
                                                             {u"\\* ArabicDash", u"- 4 -"}};
  for (const auto& [instruction, text] : cases) {
    field.SetSource(instruction);
    EXPECT_EQ(engine.GetPageNumberText(4, field, 0), text);
  }
  document->Header()->SetPageNumberingMode(qxPageNumberRomanLowerCase);
  EXPECT_EQ(engine.GetPageNumberText(4, field, 0), u"iv");
}

TEST_F(DesktopTest, SectionsOfWordProcessorsNumberTheirPagesAndCountThemInFigures) {
  document->state.isOfWordProcessor = true;
  document->Header()->Layout().ownNumbering = qxPageNumberRomanLowerCase;
  TQXTextObj field(qxobjTextObject);
  for (const auto& [name, instruction, text] : {std::tuple{u"PAGE", u"", u"iv"},
                                                {u"PAGE", u"\\* ARABIC", u"4"},
                                                {u"PAGE", u"\\* ROMAN", u"IV"},
                                                {u"PAGE", u"\\* alphabetic", u"d"},
                                                {u"SECTIONPAGES", u"", u"4"},
                                                {u"NUMPAGES", u"", u"4"},
                                                {u"=", u"", u"4"}}) {
    field.SetName(name);
    field.SetSource(instruction);
    EXPECT_EQ(engine.GetPageNumberText(4, field, 0), text) << ToUtf8(name) << ToUtf8(instruction);
  }
  field.SetName(u"PAGE");
  field.SetSource(u"\\* Arabic");
  document->Header()->SetPageNumberingMode(qxPageNumberRomanUpperCase);
  EXPECT_EQ(engine.GetPageNumberText(4, field, 0), u"IV") << "a host wants it for all";
}

TEST_F(DesktopTest, MarksWebAddresses) {
  TParagraph& par = document->Body()->FirstPar()->SetText(u"to www.a.b or /www.c http://d");
  engine.MarkAutoHyperlinks(par);
  std::string marks;
  for (const uint32_t word : par.CharAttr()) marks += word & kCharHot ? '#' : '.';
  EXPECT_EQ(marks, "...#######...........########");
}

}  // namespace
}  // namespace vexa
