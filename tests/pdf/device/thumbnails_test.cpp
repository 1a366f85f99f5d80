// Small pictures of the pages, and cutting bitmaps.
#include <gtest/gtest.h>

#include "pdf/device/crop_dib.h"
#include "pdf/device/pdf_device.h"
#include "pdf/objects/page.h"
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
  TQXPDFPage* page = pdf.CurrentPage.get();
  pdf.EndPage();
  EXPECT_NE(page->Thumb, nullptr);
  pdf.EndDoc();
}

TEST(Thumbnails, CutsBitmapsInPlace) {
  struct Case {
    int32_t x, y, w, h;
    bool cut;
    int32_t width, height;
  };
  const Case cases[] = {
      {2, 3, 4, 5, true, 4, 5},   {0, 0, 10, 10, false, 10, 10}, {0, 0, 99, 99, false, 10, 10},
      {7, 8, 99, 99, true, 3, 2}, {10, 0, 5, 5, false, 10, 10},  {-1, 0, 5, 5, false, 10, 10},
      {0, 0, 10, 4, true, 10, 4},
  };
  for (const Case& c : cases) {
    std::vector<uint8_t> bits(10 * 32);
    for (size_t y = 0; y < 10; ++y)
      for (size_t x = 0; x < 10; ++x) bits[y * 32 + x * 3] = static_cast<uint8_t>(y * 10 + x);
    BitmapInfoHeader info;
    info.biWidth = 10;
    info.biHeight = -10;
    info.biBitCount = 24;
    EXPECT_EQ(CropDIBits(bits, info, c.x, c.y, c.w, c.h), c.cut);
    EXPECT_EQ(info.biWidth, c.width);
    EXPECT_EQ(info.biHeight, c.height);
    auto last = static_cast<size_t>((c.height - 1) * DibStride(c.width, 24) + (c.width - 1) * 3);
    EXPECT_EQ(bits[last], c.cut ? (c.y + c.height - 1) * 10 + c.x + c.width - 1 : 99);
  }
  std::vector<uint8_t> few(100);
  BitmapInfoHeader info;
  info.biWidth = info.biHeight = 10;
  info.biBitCount = 24;
  EXPECT_FALSE(CropDIBits(few, info, 1, 1, 8, 8));
}

}  // namespace
}  // namespace vexa
