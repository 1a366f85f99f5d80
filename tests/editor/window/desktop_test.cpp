#include "editor/window/preview.h"
#include "platform/graphics/raster_context.h"
#include "support/shown_editor.h"

namespace vexa {
namespace {

std::string ThreePages() {
  return R"({\header\qr\fs18 Header}{\footer\qc\fs18 Page \chpgn}{\b\fs36 A title\par}Some words to select, )" +
         RtfPicture() + R"( and more.\par )" + std::string(kTwoByTwo) + R"(\page Second page\par )" +
         Repeated(R"(A line of the second page and the third.\par )", 20);
}

TEST(WindowDesktop, EveryLayoutShowsTextSelectionAndCaretWhereTheMouseWas) {
  for (int mode = qxlayNormal; mode <= qxThumbNailView; ++mode) {
    SCOPED_TRACE(mode);
    ShownEditor s(ThreePages(), {520, 460});
    s.editor.clipboardOptions.Add(qxDontHideCaret);
    s.editor.SetShowPagenumber(true);
    s.editor.SetLayoutMode(static_cast<TQXLayoutMode>(mode));
    if (mode == qxWordWrapView) s.editor.SetWordWrap(true);
    const bool thumbnails = mode == qxThumbNailView;
    if (!thumbnails) s.window.Drag(s.At(u"words"), s.At(u"select", 4));
    const TBitmap picture = Shown(s.window, "layout" + std::to_string(mode));
    EXPECT_GT(PixelsOf(picture, Rgb(200, 0, 0)), 10);
    if (thumbnails) continue;
    EXPECT_EQ(s.Selected(), "words to select");
    const TQXPoint gap = s.At(u" to", 0);
    EXPECT_EQ(picture.Pixel(gap.x, gap.y), s.editor.Memo()->colors.highLightColor);
    EXPECT_NEAR(s.window.Caret().rect.left, s.At(u"select", 4).x, 2);
  }
}

TEST(WindowDesktop, TheCaretBlinksAndHides) {
  ShownEditor s("text");
  const auto caretIsSeen = [&] {
    const TQXPoint at = s.At(u"text", 4);
    return s.window.Picture().Pixel(at.x + 1, at.y) == 0;
  };
  s.window.Press(kKeyEnd);
  EXPECT_TRUE(caretIsSeen());
  s.window.Wait(600);
  EXPECT_FALSE(caretIsSeen());
  s.window.Press(kKeyHome, {ssShift});
  EXPECT_EQ(s.window.Caret().rect, TQXRect{});
  s.window.Press(kKeyEnd);
  EXPECT_EQ(s.window.Caret().rect.Width(), 3);
  s.window.LoseFocus();
  EXPECT_FALSE(caretIsSeen());
}

TEST(WindowDesktop, BarsWheelAndZoom) {
  ShownEditor s(Repeated(R"(page\page )", 99) + "last", {300, 200});
  const auto scroll = [&](ScrollCode code, int position = 0) {
    s.window.Send([&](WindowInput& input) { input.Scroll(false, code, position); });
    return s.editor.TopOffset();
  };
  EXPECT_EQ(s.window.ScrollBar(false).range, 20000);
  EXPECT_EQ(scroll(ScrollCode::LineForward), 18);
  EXPECT_EQ(scroll(ScrollCode::PageForward), 218);
  EXPECT_NEAR(scroll(ScrollCode::ThumbTrack, 10000), s.editor.Memo()->DeskHeight() / 2, 1);
  EXPECT_GT(PixelsOf(Shown(s.window, "hint"), s.editor.input.pageHintColor), 500);
  scroll(ScrollCode::EndScroll);
  EXPECT_EQ(PixelsOf(s.window.Picture(), s.editor.input.pageHintColor), 0);
  EXPECT_EQ(scroll(ScrollCode::Start), 0);
  s.window.TurnWheel(2);
  EXPECT_EQ(s.editor.TopOffset(), 144);
  s.window.Press(kKeyEnd, {ssCtrl});
  EXPECT_TRUE(s.window.Caret().rect.top > 0 && s.window.Caret().rect.bottom < 200);

  s.editor.SetEditOptionsEx({qxZoomWithMouseWheel});
  s.window.Hold({ssCtrl});
  s.window.TurnWheel(1);
  s.window.Hold({});
  EXPECT_EQ(s.editor.CurrentZooming(), 95);
  s.window.DoubleClick(s.At(u"ast"));
  EXPECT_EQ(s.Selected(), "last");
}

TEST(WindowDesktop, TheCachedPictureIsTheFreshOne) {
  ShownEditor other("other", {300, 200}), s(ThreePages(), {300, 200});
  int pagesPainted = 0;
  s.editor.OnPaintWatermark = [&](const PageSurface&) { ++pagesPainted; };
  s.editor.Repaint();
  s.editor.Memo()->SetLeftOffset(16);
  s.editor.Invalidate();
  s.editor.SetCaretDisabled(true);
  const TBitmap copied = s.window.Picture();
  EXPECT_EQ(pagesPainted, 1);
  other.editor.Repaint();
  s.editor.Invalidate();
  EXPECT_EQ(PixelsThatDiffer(s.window.Picture(), copied), 0);
  EXPECT_EQ(pagesPainted, 2);

  TBitmap direct(300, 200);
  {
    RasterContext context(direct);
    TCanvas canvas(context);
    s.editor.PaintTo(canvas, {});
  }
  EXPECT_EQ(PixelsThatDiffer(direct, copied), 0);
}

TEST(WindowDesktop, AControlAtAParagraphIsPaintedAndTakesItsClicks) {
  struct Button : TCustomParagraphObj {
    Button() : TCustomParagraphObj(0) {}
    bool CheckPopup(TQXRTFEngineBasis* engine, TParagraph& par, TQXVirtPage& page, int line,
                    TQXPopupParagraphObjRect& area, int pos) override {
      TCustomParagraphObj::CheckPopup(engine, par, page, line, area, pos);
      area.width = -40;
      area.height = 10;
      return area.visible = true;
    }
    void Paint(TQXRTFEngineBasis*, TCanvas& canvas, TQXPopupParagraphObjRect& area) override {
      canvas.Context().FillRect(area.scRect, Rgb(0, 0, 250));
    }
    void Perform(TObject*, TQXRTFEngineBasis*, TQXPopupParagraphObjRect&, int message, uintptr_t,
                 intptr_t) override {
      messages.push_back(message);
    }
    std::vector<int> messages;
  };
  ShownEditor s(R"(first\par second)");
  auto& button = Cast<Button>(s.editor.LastPar()->ParagraphObjAdd(std::make_unique<Button>()));
  button.Invalidate();
  EXPECT_EQ(PixelsOf(s.window.Picture(), Rgb(0, 0, 250)), 400);
  s.window.Click({s.At(u"second").x - 20, s.At(u"second").y - 4});
  EXPECT_EQ(button.messages, (std::vector{512, 513, 514}));  // move, press, release
  EXPECT_EQ(s.editor.CPPosition(), 0);
}

TEST(WindowDesktop, AnInfiniteAreaRepeatsThePages) {
  ShownEditor s(RtfPicture(), {200, 460});
  s.editor.SetZooming(30);
  const int once = PixelsOf(s.window.Picture(), Rgb(200, 0, 0));
  s.editor.SetViewOptions({qxInfiniteTextArea});
  s.editor.SetTopOffset(100000);
  EXPECT_GT(PixelsOf(s.window.Picture(), Rgb(200, 0, 0)), 2 * once);
}

TEST(WindowDesktop, APreviewFollowsItsEditorAndOutlivesIt) {
  OffscreenWindow window({360, 140}, {600, 0});
  TQXPreview preview;
  preview.SetConfiguration(qxPreviewThumbnails);
  preview.ShowIn(window);
  {
    ShownEditor s(ThreePages());
    preview.SetQXRichText(&s.editor);
    const TBitmap before = Shown(window, "preview");
    EXPECT_EQ(preview.PageCount(), 3);
    s.window.Press(kKeyReturn, {ssCtrl});
    window.Wait(1000);
    EXPECT_EQ(preview.PageCount(), 4);
    EXPECT_GT(PixelsThatDiffer(window.Picture(), before), 0);

    const TQXRTFEnginePaintPages third = *preview.Memo()->PaintPage(2);
    window.Click({third.left + 20, third.top + 20 - preview.TopOffset()});
    s.window.Settle();
    EXPECT_EQ(s.editor.Pagenumber(), 2);
  }
  EXPECT_EQ(preview.QXRichText(), nullptr);
  EXPECT_EQ(PixelsOf(window.Picture(), Rgb(200, 0, 0)), 0);
}

}  // namespace
}  // namespace vexa
