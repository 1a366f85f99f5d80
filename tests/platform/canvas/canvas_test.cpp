// Pen, brush, font and colours of a canvas.
#include "platform/canvas/canvas.h"

#include <gtest/gtest.h>

#include "platform/graphics/measuring_context.h"
#include "platform/graphics/raster_context.h"

namespace vexa {
namespace {

TEST(Canvas, BrushStyleAndColour) {
  TBrush brush;
  brush.SetColour(0x123456);
  brush.SetStyle(TBrushStyle::Clear);
  EXPECT_EQ(0xFFFFFFu, brush.Colour());
  brush.SetColour(0xFFFFFF);  // even the colour that it has makes it solid
  EXPECT_EQ(TBrushStyle::Solid, brush.Style());
}

TEST(Canvas, FontHeight) {
  TFont font;
  font.SetPixelsPerInch(600);
  font.SetSize(11);
  EXPECT_EQ(-92, font.Height());  // 91.67
  EXPECT_EQ(11, font.Size());
  TFont screen;
  screen.SetPixelsPerInch(96);
  screen.Assign(&font);
  EXPECT_EQ(-15, screen.Height());
  font.SetHeight(0);
  font.Assign(&screen);
  EXPECT_EQ(-92, font.Height());
  EXPECT_THROW(screen.Assign(std::make_unique<TPen>().get()), Error);
}

TEST(Canvas, TellsOfChanges) {
  MeasuringContext dc;
  TCanvas canvas(dc);
  std::string heard;
  canvas.Pen().OnChange = [&](TGraphicsObject&) { heard += 'p'; };
  canvas.Pen().SetWidth(5);
  canvas.Pen().SetWidth(5);
  EXPECT_EQ("p", heard);
}

TEST(Canvas, BackgroundOfTextsFollowsTheBrush) {
  for (bool clear : {false, true}) {
    TBitmap bitmap(20, 20);
    {
      RasterContext dc(bitmap);
      TCanvas canvas(dc);
      canvas.Brush().SetColour(0x00FF00);
      if (clear) canvas.Brush().SetStyle(TBrushStyle::Clear);
      canvas.TextOut(0, 0, u"   ");
    }
    EXPECT_EQ(clear ? 0xFFFFFFu : 0x00FF00u, bitmap.Pixel(2, 2));
  }
}

TEST(Canvas, CopyRectMirrors) {
  TBitmap source(2, 2);
  source.SetPixel(0, 0, 1);
  source.SetPixel(1, 1, 2);
  TBitmap bitmap(4, 4);
  {
    RasterContext dc(bitmap);
    TCanvas canvas(dc);
    canvas.CopyRect({0, 0, 2, 2}, source, {2, 0, 0, 2});
    canvas.CopyRect({2, 2, 4, 4}, source, {0, 2, 2, 0});
  }
  EXPECT_EQ(1u, bitmap.Pixel(1, 0));
  EXPECT_EQ(2u, bitmap.Pixel(0, 1));
  EXPECT_EQ(1u, bitmap.Pixel(2, 3));
  EXPECT_EQ(2u, bitmap.Pixel(3, 2));
}

TEST(Colours, NamesBothWays) {
  for (auto [colour, name] :
       std::initializer_list<std::pair<Colour, const char*>>{{0, "clBlack"},
                                                             {0x0000FF, "clRed"},
                                                             {kNoColour, "clNone"},
                                                             {kButtonFace, "clBtnFace"},
                                                             {kWindowText, "clWindowText"},
                                                             {0x123ABC, "$00123ABC"},
                                                             {0xFF0000FE, "$FF0000FE"}}) {
    EXPECT_EQ(name, ColourToIdent(colour));
    EXPECT_EQ(colour, IdentToColour(name));
  }
  EXPECT_EQ(0x0000FFu, IdentToColour("CLRED"));
  for (const char* wrong : {"", "red", "clUnheardOf", "$", "$12G", "$123456789"})
    EXPECT_FALSE(IdentToColour(wrong));
}

TEST(Colours, SystemColoursBecomePlain) {
  EXPECT_EQ(0xF0F0F0u, ColourToRgb(kButtonFace));
  EXPECT_EQ(0u, ColourToRgb(kWindowText));
  EXPECT_EQ(0xF0F0F0u, ColourToRgb(0x8000000F)) << "the highest bit alone makes a system colour";
  EXPECT_EQ(0x123456u, ColourToRgb(0x123456));
  MeasuringContext dc;
  dc.SelectBrush({.colour = kWindowColour});
  EXPECT_EQ(0xFFFFFFu, dc.State().brush.colour);
}

}  // namespace
}  // namespace vexa
