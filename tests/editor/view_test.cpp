#include <gtest/gtest.h>

#include <thread>

#include "pdf/api/document_calls.h"
#include "pdf/api/environment.h"
#include "platform/graphics/raster_context.h"
#include "platform/text/code_pages.h"
#include "support/editors.h"
#include "support/pdf_readers.h"
#include "vexa/vexa.h"
#include "wordproc/core/textobjects/object_env.h"

namespace vexa {
namespace {

std::string PdfOf(TQXCustomRtfEdit& editor) {
  constexpr int kResolution = 1440;
  TVEXA_InitRecord settings{
      .RecordSize = sizeof settings, .XResolution = kResolution, .YResolution = kResolution};
  const int32_t pdf = VEXA_InitializeEx(&settings);
  VEXA_BeginDoc(pdf, nullptr, VEXA_TO_MEMORY);
  for (int page = 0; page < editor.PageCount(); ++page) {
    const TQXSize twips = editor.Memo()->GetPaintPageWH(page);
    VEXA_StartPageEx(pdf, twips.cx, twips.cy, 0);
    editor.PaintPageOnCanvas(VEXA_GetPageCanvas(*VEXA_FindEnvironment(pdf)),
                             {.paintPageNr = page,
                              .paintMode = {qxpInPaintForVexa},
                              .destXRes = kResolution,
                              .destYRes = kResolution});
    VEXA_EndPage(pdf);
  }
  VEXA_EndDoc(pdf);
  std::string bytes(VEXA_ExecCommand(pdf, VEXA_CMD_RESULT_SIZE, 0, nullptr, 0), '\0');
  VEXA_ExecCommand(pdf, VEXA_CMD_RESULT, std::ssize(bytes), bytes.data(), 0);
  VEXA_Finalize(pdf);
  return bytes;
}

TEST(EditorPages, AFileBecomesAPdf) {
  test::TestFolder folder;
  test::WriteFile(folder.Path("a.rtf"), RtfFile(R"(\paperw7200\paperh7200\margl1440\margt1440)"
                                                R"({\footer Page \chpgn}\fs48 First\par\page Second)"));
  auto editor = TQXCustomRtfEdit::CreateDynamic();
  ASSERT_TRUE(editor->LoadFromFile(FromUtf8(folder.Path("a.rtf"))));
  ASSERT_EQ(editor->PageCount(), 2);
  const std::string pdf = PdfOf(*editor);
  EXPECT_EQ(test::CheckPdf(pdf), "");
  const std::string text = test::PdfText(pdf, 2);
  EXPECT_TRUE(text.starts_with("Second") && text.find("Page 2") != text.npos) << text;
  const test::RenderedPage page = test::RenderPdf(pdf, 1);
  EXPECT_EQ(page.width, 360);
  EXPECT_GT(page.Ink(72, 72, 120, 100), 0.1);
  EXPECT_EQ(page.Ink(0, 0, 71, 360) + page.Ink(0, 0, 360, 72), 0);
}

TEST(EditorPages, OnlyThoseThatExistArePainted) {
  auto editor = EditorWith("text");
  TBitmap bitmap(10, 10);
  RasterContext dc(bitmap);
  TCanvas canvas(dc);
  EXPECT_TRUE(editor->PrintPageOnCanvas(canvas, {0, 0, 10, 10}, 0, {ppmStretchWidth, ppmStretchHeight}));
  EXPECT_FALSE(editor->PaintPageOnCanvas(&canvas, {.paintPageNr = 1}));
  EXPECT_FALSE(editor->PaintPageOnCanvas(&canvas, {.paintPageNr = -1}));
  EXPECT_THROW(editor->PaintPageOnCanvas(nullptr, {}), Error);
}

TEST(EditorPages, ThreadsWorkSideBySide) {
  std::vector<std::jthread> threads;
  for (int pages = 1; pages <= 8; ++pages) {
    threads.emplace_back([pages] {
      std::string text = "first";
      for (int page = 1; page < pages; ++page) text += R"(\par\page next)";
      for (int round = 0; round < 5; ++round) {
        auto editor = EditorWith(text);
        EXPECT_EQ(editor->PageCount(), pages);
        EXPECT_TRUE(PdfOf(*editor).starts_with("%PDF"));
      }
    });
  }
}

TEST(EditorView, ZoomGoesInRoundSteps) {
  const std::tuple<int, int, int> cases[] = {{100, kZoomIn, 120}, {190, kZoomIn, 200},  {200, kZoomIn, 220},
                                             {210, kZoomIn, 250}, {999, kZoomIn, 1000}, {100, kZoomOut, 80},
                                             {105, kZoomOut, 80}, {210, kZoomOut, 150}, {15, kZoomOut, 10},
                                             {5, kZoomOut, 10}};
  auto editor = EditorWith("text");
  for (const auto& [from, command, to] : cases) {
    editor->SetZooming(from);
    editor->SetZoomMode(command);
    EXPECT_EQ(editor->Zooming(), to) << from;
  }
  for (const std::u16string_view text : {u"150%", u"abc", u"0", u"-5"}) editor->SetZoom(text);
  EXPECT_EQ(editor->Zooming(), 150);
}

TEST(EditorView, WordWrapAndPageLayoutsSwitchEachOther) {
  auto editor = EditorWith("text");
  editor->SetWordWrap(true);
  EXPECT_EQ(editor->LayoutMode(), qxlayNormal);
  editor->SetLayoutMode(qxlayPageGap);
  EXPECT_TRUE(editor->WordWrap());
  editor->SetZoomMode(kZoomTwoPages);
  EXPECT_FALSE(editor->WordWrap());
  EXPECT_EQ(editor->LayoutMode(), qxDualPageView);
  editor->SetZoomMode(75);
  EXPECT_EQ(editor->LayoutMode(), qxlayFullLayout);
  EXPECT_EQ(editor->AutoZoom(), qxAutoZoomOff);
}

TEST(EditorView, APictureFloatsUntilUndoAndNeverInAReadOnlyText) {
  auto editor = EditorWith("one");
  TQXTextObj* image = editor->TextObjects()->InsertCopy(TPicture::FromBitmap(TBitmap(8, 8)));
  ASSERT_TRUE(image);
  editor->SetSelectedObject(image);
  editor->SetModified(false);
  editor->SetReadonly(true);
  editor->SetImageMode(qxImgWrapLeft);
  EXPECT_EQ(image->PositionMode(), qxotChar);
  EXPECT_FALSE(editor->Modified());

  editor->SetReadonly(false);
  editor->SetImageMode(qxImgWrapLeft);
  EXPECT_EQ(image->PositionMode(), qxotPar);
  EXPECT_EQ(image->Wrap(), qxwrLeft);
  EXPECT_TRUE(editor->Modified());
  EXPECT_TRUE(editor->Undo());
  EXPECT_EQ(image->PositionMode(), qxotChar);
}

TEST(EditorView, TheLastUnlockBringsTheSelectionBack) {
  auto editor = EditorWith("one two");
  editor->SetSelPosLen(4, 3);
  editor->LockScreen({.keepCursor = true});
  editor->LockScreen();
  ASSERT_EQ(editor->PageCount(), 1);
  editor->SetSelPosLen(7, 0);
  editor->InputString(u"\f");
  editor->UnLockScreen(true);
  EXPECT_TRUE(editor->Memo()->paintState.Has(qxLockPaint));
  editor->UnLockScreen(true);
  EXPECT_FALSE(editor->Memo()->paintState.Has(qxLockPaint));
  EXPECT_EQ(editor->SelText(), u"two");
  EXPECT_EQ(editor->PageCount(), 2);
}

TEST(EditorView, AnEditBoxGrowsWithItsText) {
  TestWindow window;
  TQXCustomRtfEdit editor;
  editor.SetWindow(&window);
  editor.SetWordWrap(true);
  editor.SetEditBoxModes({qxemLimitTextWidth, qxemAutoSizeHeight});
  window.HandleAllPosted();
  const int oneLine = window.size.cy;
  EXPECT_LT(oneLine, 100);
  editor.InputParagraph(10);
  window.HandleAllPosted();
  EXPECT_GT(window.size.cy, oneLine + 100);
}

}  // namespace
}  // namespace vexa
