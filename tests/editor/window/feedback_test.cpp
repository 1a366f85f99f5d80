// What answers to a mouse that only hovers, to its middle button and to a finger, and the look of the window.
#include "editor/window/preview.h"
#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"
#include "support/shown_editor.h"

namespace vexa {
namespace {

constexpr std::string_view kOneLink =
    R"(plain {\field{\*\fldinst HYPERLINK "http://a.org"}{\fldrslt the link}} end)";

TQXPoint Centre(const TQXRect& rect) {
  return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

TEST(WindowFeedback, HotStylesAndHintsFollowTheMouse) {
  constexpr Colour kHot = 0x00C8FA;
  const struct {
    std::string_view rtf;
    TQXSpecialCharacterAttrKind kind;
    int hints;
  } cases[] = {{kOneLink, qxHyperlink, 1},
               {R"(plain {\field{\*\fldinst MERGEFIELD name}{\fldrslt the link}} end)", qxAutomaticText, 1},
               {R"(plain {\*\bkmkstart b}the link{\*\bkmkend b} end)", qxBookmarkedText, 1},
               {R"(plain {\qxprot1 the link} end)", qxProtectedText, 0}};
  for (const auto& [rtf, kind, expectedHints] : cases) {
    SCOPED_TRACE(rtf);
    ShownEditor s(rtf);
    for (TCharacterAttr* look : {s.editor.HyperlinkTextAttr(), s.editor.AutomaticTextAttr(),
                                 s.editor.BookmarkTextAttr(), s.editor.ProtectedTextAttr()}) {
      if (look->CharStyle() != kind) continue;
      look->SetHotBackgroundColor(kHot);
      look->hot.useBackgroundColor = true;
      look->options.onHintEventIsActive = true;
    }
    int hints = 0;
    s.editor.inputEvents.OnActivateHint = [&](TQXTextObj*, TextPlace) { ++hints; };
    s.window.MoveMouse(s.At(u"ink"));
    const TBitmap hot = Shown(s.window, "hot" + std::to_string(kind));
    const auto isHot = [&](TQXPoint at) { return hot.Pixel(at.x, at.y) == kHot; };
    EXPECT_TRUE(isHot(s.At(u" link")));
    EXPECT_FALSE(isHot(s.At(u" end")));
    EXPECT_EQ(hints, expectedHints);
    s.window.MoveMouse(s.At(u"lain"));
    EXPECT_EQ(PixelsOf(s.window.Picture(), kHot), 0);
  }
}

TEST(WindowFeedback, TheMiddleButtonScrollsAndLeavesNoHintBehind) {
  ShownEditor s(Repeated(R"(page\page )", 4) + "last", {300, 200});
  const auto showsHint = [&] { return PixelsOf(s.window.Picture(), s.editor.input.pageHintColor) > 0; };
  s.window.MoveMouse({150, 100});
  s.window.ButtonDown(mbMiddle);
  EXPECT_EQ(s.window.Pointer(), kPointerSizeVertical);
  s.window.MoveMouse({150, 140});
  s.window.Wait(160);
  EXPECT_EQ(s.editor.TopOffset(), 55);  // a step at once and ten more, of 5 pixels each
  Shown(s.window, "middle");
  EXPECT_TRUE(showsHint());
  s.window.MoveMouse({150, 103});
  s.window.Wait(160);
  EXPECT_EQ(s.editor.TopOffset(), 55);
  EXPECT_FALSE(showsHint());
  s.window.MoveMouse({150, 90});
  s.window.ButtonUp(mbMiddle);
  s.window.Wait(160);
  EXPECT_EQ(s.editor.TopOffset(), 53);
  EXPECT_FALSE(showsHint());
  EXPECT_EQ(s.editor.CPPosition(), 0);

  s.window.Drag({150, 100}, {150, 260});
  EXPECT_GT(s.editor.TopOffset(), 53);
  EXPECT_FALSE(showsHint());
}

TEST(WindowFeedback, AFingerDragsTheHandlesOfASelection) {
  for (const int zoom : {100, 150}) {
    SCOPED_TRACE(zoom);
    ShownEditor s("one two three four");
    s.editor.SetZooming(zoom);
    s.window.byTouch = true;
    s.window.DoubleClick(s.At(u"wo"));
    Shown(s.window, "handles" + std::to_string(zoom));
    const auto below = [&](std::u16string_view text) {
      return TQXPoint{s.At(text).x, s.At(text).y + zoom / 7};
    };
    s.window.Drag(below(u" three"), below(u" four"));
    EXPECT_EQ(s.Selected(), "two three");
    s.window.Drag(below(u"two"), below(u"ne"));
    EXPECT_EQ(s.Selected(), "ne two three");
  }
}

TEST(WindowFeedback, TheCursorsHandleMovesItAndFollowsTheKeys) {
  ShownEditor s("one two three four");
  s.editor.SetViewOptionsEx({qxpInteractiveCursor});
  s.window.Click(s.At(u"two"));
  s.window.Press(kKeyRight, {ssCtrl});
  s.window.Drag({s.At(u"three").x, s.At(u"three").y + 14}, {s.At(u"four").x, s.At(u"four").y + 14});
  EXPECT_EQ(s.editor.CPPosition(), 14);
  EXPECT_FALSE(s.editor.IsSelected());
}

TEST(WindowFeedback, TheBrushFormatsWhatIsSweptAlsoInAnotherEditor) {
  ShownEditor target("one two three", {520, 300}, {600, 0}), source(R"({\b bold})");
  source.editor.SetCPPosition(2);
  source.editor.BrushStart({qxBrushCharProp});
  EXPECT_EQ(source.window.Pointer(), kBrushCursorShape);
  target.window.MoveMouse({200, 100});
  EXPECT_GT(PixelsThatDiffer(target.window.PictureOnScreen(), target.window.Picture()), 30);
  target.window.Drag(target.At(u"two"), target.At(u" three"));
  std::string bold;
  for (int pos = 0; pos < 9; ++pos) bold += target.editor.FirstPar()->IsCharStyle(pos, {afsBold}) ? 'b' : '-';
  EXPECT_EQ(bold, "----bbb--");
  EXPECT_FALSE(TQXCustomRtfEdit::BrushActive());
  EXPECT_EQ(target.window.Pointer(), kPointerText);
  source.window.MoveMouse({10, 10});
  EXPECT_NE(source.window.CursorShape(), kBrushCursorShape);
}

TEST(WindowFeedback, APictureThatLiesOnTheDeskIsDraggedBack) {
  for (const int zoom : {100, 60}) {
    SCOPED_TRACE(zoom);
    ShownEditor s(RtfPicture() + Repeated(R"(text\par )", 40), {700, 300});
    s.editor.SetZooming(zoom);
    s.editor.TextObjects()->ChangePositionMode(&s.Image(), qxotPage, qxwrNone);
    s.Image().SetRelX(7400);
    s.Image().SetRelY(1500);
    s.editor.ReformatAll({.initializeAll = true}, true);
    s.editor.SetTopOffset(20);
    const TQXRect outside = s.ImageRect();
    Shown(s.window, "desk" + std::to_string(zoom));
    ASSERT_LT(s.editor.CalcMousePageAtXY(Centre(outside)), 0);
    for (const auto& [x, shape] :
         {std::pair(outside.right + 3, kPointerArrow), {outside.right - 3, kPointerHand}}) {
      s.window.MoveMouse({x, outside.top + 3});
      EXPECT_EQ(s.window.Pointer(), shape);
    }
    s.window.Drag(Centre(outside), {Centre(outside).x - 150, Centre(outside).y});
    EXPECT_NEAR(s.ImageRect().left, outside.left - 150, 1);
    EXPECT_NEAR(s.ImageRect().top, outside.top, 1);
  }
}

TEST(WindowFeedback, MarksUnderTheMouseComeAndGo) {
  for (const bool pageFrame : {false, true}) {
    SCOPED_TRACE(pageFrame);
    ShownEditor s("one two three");
    s.editor.SetCaretDisabled(true);
    pageFrame ? s.editor.SetEditOptionsEx2({qxShowPageHoverframe})
              : s.editor.SetViewOptionsEx({qxCursorPreview});
    const TBitmap plain = s.window.Picture();
    s.window.MoveMouse(s.At(u" three"));
    EXPECT_GT(PixelsThatDiffer(s.window.Picture(), plain), 4);
    pageFrame ? s.window.MoveMouse({-5, -5}) : s.window.Wait(100);
    EXPECT_EQ(PixelsThatDiffer(s.window.Picture(), plain), 0);
  }
}

TEST(WindowFeedback, AClickTicksABox) {
  ShownEditor s(R"(a {\field{\*\fldinst FORMCHECKBOX}{\fldrslt}} b)");
  s.editor.SetViewOptionsEx({qxInteractiveFORMTextObjects});
  const TQXPoint onBox{s.At(u" b").x - 6, s.At(u" b").y};
  s.window.Click(onBox);
  EXPECT_TRUE(QXGetFormCheckboxValue(s.editor.FirstPar()->GetObjectRef(2)));
  s.window.Press('Z', {ssCtrl});
  EXPECT_FALSE(QXGetFormCheckboxValue(s.editor.FirstPar()->GetObjectRef(2)));
}

TEST(WindowFeedback, AFieldThatShowsItsNameIsDraggedWhole) {
  ShownEditor s(R"(a {\field{\*\fldinst MERGEFIELD name}{\fldrslt value}} one two)");
  s.editor.SetShowMergeFieldNames(true);
  s.window.Drag({s.At(u" one").x - 20, s.At(u" one").y}, s.At(u"two"));
  Shown(s.window, "field");
  EXPECT_EQ(s.editor.FirstPar()->Text(), u"a  one valuetwo");
  EXPECT_EQ(CheckDocument(*s.editor.RTFData()), "");
}

TEST(WindowFeedback, ADroppedPictureFloatsWhereItFell) {
  const test::TestFolder folder;
  const std::u16string file = FromUtf8(folder.Path("image.png"));
  const std::vector<uint8_t> png = WritePng(TBitmap(20, 10));
  ReplaceFile(file, std::string(png.begin(), png.end()));
  for (const TQXAcceptFilesOption anchor : {qxDropCreatesMovableParObject, qxDropCreatesMovablePageObject}) {
    ShownEditor s(Repeated(R"(text\par )", 9));
    s.editor.input.acceptFiles = true;
    s.editor.input.acceptFilesOptions = {anchor};
    s.window.Send([&](WindowInput& input) { input.DropFiles({&file, 1}, {200, 120}); });
    EXPECT_EQ(s.Image().PositionMode(), anchor == qxDropCreatesMovableParObject ? qxotPar : qxotPage);
    EXPECT_NEAR(s.ImageRect().left, 200, 1);
    EXPECT_NEAR(s.ImageRect().top, 120, 1);
  }
}

TEST(WindowFeedback, ABackgroundImageAndTheVersionBanner) {
  ShownEditor s("qbxmarkerprobe", {520, 420});
  TBitmap tile(3, 3);
  for (int dot = 0; dot < 9; ++dot) tile.SetPixel(dot % 3, dot / 3, Rgb(0, 90, 0));
  s.editor.input.backgroundImage = TPicture::FromBitmap(tile);
  s.window.Press(kKeyEnd);
  const auto inkInCorner = [&] {
    const TBitmap picture = Shown(s.window, "banner");
    return CountPixels(picture, [&](int x, int y) {
      return x > 300 && x < 485 && y > 370 && y < 390 && picture.Pixel(x, y) != 0xFFFFFF;
    });
  };
  EXPECT_EQ(inkInCorner(), 0);
  s.window.Type(u"?");
  EXPECT_GT(inkInCorner(), 20);
  EXPECT_EQ(s.window.Picture().Pixel(510, 400), Rgb(0, 90, 0));
}

TEST(WindowFeedback, ADescendantReplacesClicksAndScrolling) {
  struct Deaf : TQXCustomRtfEdit {
    ~Deaf() override { BeforeDestruction(); }
    void ProcessClick(PagePoint) override { heard += 'c'; }
    void ProcessDblClick(PagePoint, DoubleClickMode) override { heard += 'd'; }
    void ProcessScrollEvent(bool, ScrollCode, int) override { heard += 's'; }
    std::string heard;
  };
  OffscreenWindow window({300, 200});
  Deaf editor;
  editor.ShowIn(window);
  editor.LoadFromString(RtfFile(Repeated("word ", 200)), u"RTF");
  window.DoubleClick({200, 150});
  window.Press(kKeyPageDown, {ssCtrl});
  EXPECT_EQ(editor.heard, "cds");
  EXPECT_FALSE(editor.IsSelected());
}

TEST(WindowFeedback, AStyleColoursPaperDeskAndBorder) {
  constexpr WindowStyle kDark{.edit = 0x302010, .editText = 0xE0E0C0, .toolBar = 0x605040};
  ShownEditor s("text");
  s.window.style = kDark;
  s.editor.SetBorderStyle(bsSingle);
  s.editor.SetViewOptionsEx({qxPaintThemedBackground});
  s.editor.UpdateThemedColors({qxThSetTextColor, qxThSetPaperColor});
  Shown(s.window, "styled");
  const TBitmap picture = s.window.PictureOnScreen();
  EXPECT_EQ(picture.Pixel(521, 301), kDark.editText);
  EXPECT_EQ(picture.Pixel(2, 2), kDark.toolBar);
  EXPECT_EQ(picture.Pixel(200, 200), kDark.edit);
}

TEST(WindowFeedback, APreviewOfSinglePagesScrollsByPages) {
  ShownEditor s(Repeated(R"(page\page )", 4) + "last");
  OffscreenWindow window({200, 200}, {600, 0});
  TQXPreview preview;
  preview.ShowIn(window);
  preview.SetQXRichText(&s.editor);
  preview.Memo()->SetSinglePageMode(true);
  for (const auto& [code, page] : {std::pair(ScrollCode::LineForward, 1),
                                   {ScrollCode::ThumbPosition, 3},
                                   {ScrollCode::End, 4},
                                   {ScrollCode::PageBack, 3},
                                   {ScrollCode::Start, 0}}) {
    window.Send([code = code](WindowInput& input) { input.Scroll(false, code, 3); });
    EXPECT_EQ(preview.Pagenumber(), page);
    EXPECT_EQ(window.ScrollBar(false), (ScrollBarState{4, 1, page}));
  }
  EXPECT_EQ(window.Ask(QXUPD_LOCATEPOSITION), 65535);
  EXPECT_EQ(s.window.Ask(QXUPD_LOCATEPOSITION), -1);
}

TEST(WindowFeedback, PointsOfTheWindowLeadToPagesAndWords) {
  ShownEditor s(R"(one two\page three)", {520, 600});
  const PageAndParagraph found = s.editor.GetPageXYfromXY(s.At(u"three"));
  EXPECT_EQ(found.twips.paintPage, 1);
  EXPECT_NEAR(found.twips.point.x, 735, 15);
  EXPECT_EQ(found.firstPar, s.editor.LastPar());
  EXPECT_TRUE(s.editor.SelectWordAtXY(s.At(u"wo"), false));
  EXPECT_EQ(s.Selected(), "two");
  EXPECT_FALSE(s.editor.SelectWordAtXY({1, 1}, false));

  const auto other = EditorWith(RtfPicture());
  s.editor.SetViewRTFData(other->RTFData());
  s.editor.ReformatAll({}, true);
  EXPECT_GT(PixelsOf(s.window.Picture(), Rgb(200, 0, 0)), 10);
  s.editor.SetViewRTFData(nullptr);
}

}  // namespace
}  // namespace vexa
