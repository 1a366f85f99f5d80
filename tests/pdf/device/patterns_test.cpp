// Hatched and image brushes, and the colour profiles of the document.
#include <gtest/gtest.h>

#include "pdf/device/pdf_device.h"
#include "platform/images/dib.h"
#include "support/pdf_readers.h"

namespace vexa {
namespace {

class Patterns : public ::testing::Test {
 protected:
  void Start() {
    pdf.BeginDoc(400, 400, 72);
    pdf.StartPage(400, 400);
    pdf.SelectObject(pdf.CreatePen(5, 0, 0));
  }
  std::string Finish() {
    pdf.EndPage();
    pdf.EndDoc();
    TMemoryStream stream;
    pdf.WriteToStream(stream);
    return std::string(stream.Bytes());
  }
  TQXPDFDevice pdf;
};

TEST_F(Patterns, HatchesCoverTheirAreaEvenly) {
  // A tenth of each line's cell is covered; diagonals are longer.
  const double cover[] = {0.1, 0.1, 0.141, 0.141, 0.19, 0.262};
  Start();
  for (int32_t style = 0; style < 6; ++style) {
    pdf.SelectObject(pdf.CreateBrushIndirect(2, 0x0000FF, style));
    pdf.SetWorldTransform(1, 0, 0, 1, 0, 0);
    pdf.Rectangle(style * 60, 0, style * 60 + 50, 100);
    pdf.SetWorldTransform(-1, 0, 0, 1, 400, 0);
    pdf.Rectangle(style * 60, 150, style * 60 + 50, 250);
    pdf.SelectObject(pdf.CreateBrushIndirect(2, 0x0000FF, style));
    pdf.SetWorldTransform(0.05, 0, 0, 0.05, 0, 0);  // fine units do not make a fine hatch
    pdf.Rectangle(style * 1200, 6000, style * 1200 + 1000, 8000);
  }
  std::string file = Finish();
  EXPECT_EQ(test::CheckPdf(file), "");
  test::RenderedPage page = test::RenderPdf(file, 1, 288);
  auto covered = [&page](int left, int top) {  // a box of 48 x 98 points
    double sum = 0;
    for (int y = top * 4; y < top * 4 + 392; ++y)
      for (int x = left * 4; x < left * 4 + 192; ++x) sum += 255 - int(page.At(x, y) & 255);
    return sum / 255 / (392 * 192);
  };
  for (int style = 0; style < 6; ++style) {
    EXPECT_NEAR(covered(style * 60 + 1, 1), cover[style], 0.03) << style;
    EXPECT_NEAR(covered(351 - style * 60, 151), cover[style], 0.03) << style;
    EXPECT_NEAR(covered(style * 60 + 1, 301), cover[style], 0.05) << style;
  }
}

TEST_F(Patterns, ImagesAreTiled) {
  Start();
  // Eight pixels are six points: the left half of each tile is red.
  TBitmap tile(8, 8);
  for (int32_t y = 0; y < 8; ++y)
    for (int32_t x = 0; x < 8; ++x) tile.SetPixel(x, y, x < 4 ? 0x0000FF : 0x00FFFF);
  pdf.SelectObject(pdf.CreateBrushImage(pdf.AddXBitmap(&tile), 0));
  pdf.Rectangle(0, 0, 60, 60);

  // A stencil takes the colour of the brush where its bits are 0.
  BitmapInfoHeader header;
  header.biWidth = header.biHeight = 8;
  header.biBitCount = 1;
  std::vector<uint8_t> info(sizeof header + 8), bits;
  std::memcpy(info.data(), &header, sizeof header);
  for (int y = 0; y < 8; ++y) bits.insert(bits.end(), {0x0F, 0, 0, 0});
  int32_t stencil = pdf.PSStretchDIBits(false, 1, 1, 8, 8, 0, 0, 8, 8, false, {info, bits}, 0,
                                        {qxDontPaintImage, qxPaintImageInBackroundColor});
  pdf.SelectObject(pdf.CreateBrushImage(stencil, 0xFF0000));
  pdf.Rectangle(120, 0, 180, 60);

  std::string file = Finish();
  EXPECT_EQ(test::CheckPdf(file), "");
  test::RenderedPage page = test::RenderPdf(file, 1, 288);
  for (int x : {0, 24, 48}) {
    EXPECT_EQ(page.At(x + 6, 100), 0xFF0000u) << x;
    EXPECT_EQ(page.At(x + 18, 100), 0xFFFF00u) << x;
    EXPECT_EQ(page.At(480 + x + 6, 100), 0x0000FFu) << x;
    EXPECT_EQ(page.At(480 + x + 18, 100), 0xFFFFFFu) << x;
  }
}

TEST_F(Patterns, ProfilesSayTheirColours) {
  pdf.FPDFAMode = vexaaLevelB;
  Start();
  pdf.PSAddColorSpace(u"Inks", 0, "a profile", 4, "/S/GTS_PDFX");
  pdf.PSAddColorSpace(u"inks", 0, "another", 1, "");
  std::string file = Finish();
  EXPECT_NE(file.find("/Alternate/DeviceRGB/N 3"), std::string::npos);
  EXPECT_NE(file.find("/Alternate/DeviceCMYK/N 4"), std::string::npos);
  EXPECT_EQ(file.find("/Alternate/DeviceGray"), std::string::npos) << "the first of a name stays";
  EXPECT_NE(file.find("[<</S/GTS_PDFX/OutputConditionIdentifier(Custom)"), std::string::npos);
}

}  // namespace
}  // namespace vexa
