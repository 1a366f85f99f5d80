// Small pictures of the pages.
#include <gtest/gtest.h>

#include "pdf/device/pdf_device.h"
#include "pdf/objects/page.h"
#include "platform/graphics/command_records.h"
#include "platform/graphics/recording_context.h"
#include "platform/images/formats.h"
#include "recorded.h"

namespace vexa {
namespace {

TEST(Thumbnails, ShowWhatIsDrawn) {
  constexpr Colour kGray = 0xC0C0C0, kWhite = 0xFFFFFF;
  TQXPDFDevice pdf;
  pdf.BeginDoc(660, 880, 72);
  pdf.StartPage(660, 880);
  pdf.Rectangle(0, 0, 1, 1);
  EXPECT_EQ(pdf.FThumbNail, nullptr);
  pdf.PSThumbnailFillRect(0, 0, 660, 880, kGray);
  pdf.EndPage();

  pdf.UseThumbNail = true;
  pdf.StartPage(660, 880);
  ASSERT_NE(pdf.FThumbNail, nullptr);
  const TBitmap& thumbnail = *pdf.FThumbNail;
  EXPECT_EQ(thumbnail.Width(), 66);
  EXPECT_EQ(thumbnail.Height(), 88);
  pdf.PSThumbnailFillRect(100, 100, 100, 100, kGray);
  EXPECT_EQ(thumbnail.Pixel(15, 15), kWhite) << "nothing is drawn on the page yet";
  pdf.Rectangle(0, 0, 1, 1);
  pdf.PSThumbnailFillRect(100, 100, 100, 100, kGray);
  pdf.PSThumbnailFillRect(300, 100, 100, 0, kGray);
  EXPECT_EQ(thumbnail.Pixel(15, 15), kGray);
  EXPECT_EQ(thumbnail.Pixel(10, 15), kWhite) << "a pixel stays free around it";
  EXPECT_EQ(thumbnail.Pixel(35, 10), kWhite);

  Metafile metafile(test::Recorded([](MetafileRecorder& out) {
    out.Add(EMR_CREATEBRUSHINDIRECT, {1, 0, 0x0000FF, 0});
    out.Add(EMR_SELECTOBJECT, {1});
    out.Add(EMR_RECTANGLE, {0, 0, 800, 1200});
  }));
  pdf.PlayMetafile(metafile, 330, 440, 330, 440);
  EXPECT_EQ(thumbnail.Pixel(50, 60), 0x0000FFu);
  EXPECT_EQ(thumbnail.Pixel(15, 15), kGray) << "it covers its own place alone";
  pdf.PlayMetafile(metafile, 100, 600, 0, 0);
  EXPECT_EQ(thumbnail.Pixel(12, 62), 0x0000FFu);
  EXPECT_EQ(thumbnail.Pixel(60, 20), kWhite) << "as large as the drawing itself";
  TQXPDFPage* page = pdf.CurrentPage.get();
  pdf.EndPage();
  EXPECT_NE(page->Thumb, nullptr);
  pdf.EndDoc();
}

// Pages show them by their numbers.
TEST(Thumbnails, ShowPicturesAndDrawingsThatPagesHaveInCommon) {
  constexpr Colour kRed = 0x0000FF, kGreen = 0x00FF00;
  TBitmap red(8, 8);
  for (int32_t i = 0; i < 64; ++i) red.SetPixel(i % 8, i / 8, kRed);
  const std::vector<uint8_t> file = WritePng(red);
  TQXPDFDevice pdf;
  pdf.UseThumbNail = true;
  pdf.BeginDoc(660, 880, 72);
  for (const int32_t right : {0, 300}) {
    pdf.StartPage(660, 880);
    RecordingContext page(17463, 23283);  // in pixels of the screen as large as the page in points
    if (right == 0) QXGdiCommentData(page, record::RegisterImage, {1, 11, 1, 1}, file);
    QXGdiCommentText(page, record::PlaceImage, {100, 400, 300, 600}, "QuorileJIF_1");
    QXGdiCommentText(page, record::RepeatedDrawing, {100 + right, 100, 200 + right, 200}, "5");
    if (right == 0) {
      page.SelectBrush({.colour = kGreen});
      page.Rectangle({100, 100, 200, 200});
      QXGdiCommentText(page, record::EndRepeatedDrawing, {}, {});
    }
    pdf.PlayMetafile(page.Finish(), CommandTrust::All, 0, 0, 660, 880);
    EXPECT_EQ(pdf.FThumbNail->Pixel(20, 50), kRed);
    EXPECT_EQ(pdf.FThumbNail->Pixel(15 + right / 10, 15), kGreen);
    EXPECT_EQ(pdf.FThumbNail->Pixel(45 - right / 10, 15), 0xFFFFFFu);
    pdf.EndPage();
  }
  pdf.EndDoc();
}

TEST(Thumbnails, InBlackAndWhiteShowBarsForTexts) {
  TQXPDFDevice pdf;
  pdf.UseThumbNail = pdf.UseMonoThumbNail = true;
  pdf.BeginDoc(660, 880, 72);
  pdf.StartPage(660, 880);
  RecordingContext drawing(21000, 29700);
  LogFont large;
  large.lfHeight = -80;
  drawing.SelectFont(large);
  drawing.TextOut(100, 400, u"MMMM");
  pdf.PlayMetafile(drawing.Finish(), CommandTrust::None, 0, 0, 660, 880);
  const auto rowsWithInk = [&](int32_t from) {
    int rows = 0;
    for (int32_t y = from; y < pdf.FThumbNail->Height(); ++y) rows += pdf.FThumbNail->Pixel(12, y) == 0;
    return rows;
  };
  EXPECT_GT(rowsWithInk(0), 0);
  // Low lines, too, wherever they fall.
  constexpr int32_t kFrom = 600, kLines = 10;
  for (int32_t line = 0; line < kLines; ++line)
    pdf.ExtTextOut(100, kFrom + 25 * line, 0, {}, u"MMMMMM", {}, {});
  EXPECT_EQ(rowsWithInk(kFrom / 10 - 1), kLines);
}

}  // namespace
}  // namespace vexa
