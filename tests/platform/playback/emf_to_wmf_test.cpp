/*
 * Checks that a picture survives the way from EMF to WMF and back. Record draws into an EMF,
 * ConvertEmfToWmf turns it into a WMF, and Metafile reads that as an EMF again, so Play can draw
 * both versions. Differences then counts the pixels that changed, and each case sets how many may.
 * Two more tests cover the WMF headers and TPicture's use of both kinds.
 */
#include <gtest/gtest.h>

#include "platform/canvas/picture.h"
#include "platform/graphics/recording_context.h"
#include "platform/metafile/wmf.h"
#include "platform/playback/metafile.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

using Bytes = std::vector<uint8_t>;

// 100 x 100 pixels at 96 dots an inch.
template <class Draw>
Bytes Record(const Draw& draw) {
  // 100 pixels at 96 an inch are 100 * 2540 / 96 = 2645.8 hundredths of a millimetre.
  RecordingContext context(2646, 2646);
  draw(context);
  context.Finish();
  return context.TakeBytes();
}

TBitmap Play(std::span<const uint8_t> emf) {
  TBitmap bitmap(100, 100);
  EXPECT_TRUE(PlayIntoBitmap(emf, bitmap, {0, 0, 100, 100}));
  return bitmap;
}

// Pixels that differ by more than soft edges do.
int Differences(const TBitmap& a, const TBitmap& b) {
  // Blue is left out, so two colours that differ in blue alone count as equal. The blue background
  // used below still differs from white in red and green.
  int count = 0;
  for (int y = 0; y < a.Height(); ++y)
    for (int x = 0; x < a.Width(); ++x)
      count += std::abs(GreenOf(a.Pixel(x, y)) - GreenOf(b.Pixel(x, y))) > 100 ||
               std::abs(RedOf(a.Pixel(x, y)) - RedOf(b.Pixel(x, y))) > 100;
  return count;
}

Brush Filled(Colour colour) {
  Brush brush;
  brush.colour = colour;
  return brush;
}

TEST(EmfToWmf, ThePictureStaysTheSame) {
  TBitmap pixels(4, 4);
  // Fills the upper two rows with red; the lower two stay white and serve as the transparent part
  // below.
  for (int i = 0; i < 8; ++i) pixels.SetPixel(i % 4, i / 4, 0x0000FF);
  constexpr int kSmoothed = 200;     // where the colours of a stretched picture meet
  constexpr int kUnsharpened = 150;  // letters become outlines, which are not moved onto whole pixels
  const struct {
    const char* name;
    std::function<void(DeviceContext&)> draw;
    int allowed;
  } cases[] = {
      {"shapes",
       [](DeviceContext& dc) {
         dc.SelectBrush(Filled(0x00C000));
         dc.Rectangle({10, 10, 60, 40});
         dc.Ellipse({30, 30, 90, 90});
         dc.MoveTo(0, 99);
         dc.LineTo(99, 50);
       },
       10},
      {"text",
       [](DeviceContext& dc) {
         LogFont font;
         font.lfHeight = -30;
         font.SetFaceName(u"Arial");
         dc.SelectFont(font);
         dc.TextOut(5, 5, u"\u0416\u00E9");  // no character set has both
         dc.TextOut(5, 50, u"\u0416WA");
       },
       kUnsharpened},
      {"text with all that belongs to it",
       [](DeviceContext& dc) {
         LogFont font;
         font.lfHeight = -30;
         font.lfUnderline = 1;
         font.SetFaceName(u"Arial");
         dc.SelectFont(font);
         dc.SetBackColour(0x0000FF);
         dc.TextOut(5, 0, u"\u0416\u00E9");
         const TQXRect box{5, 60, 50, 80};
         dc.ExtTextOut(5, 50, kTextClipped, &box, u"\u0416\u00E9\u0416\u00E9", {});
       },
       kUnsharpened},
      {"clip",
       [](DeviceContext& dc) {
         dc.Save();
         dc.IntersectClipRect({20, 20, 40, 40});
         dc.FillRect({0, 0, 100, 100}, 0x00C000);
         dc.Restore();
         // Lies outside the clip set before, so it would be missing if Restore did not bring back
         // the old one.
         dc.FillRect({80, 80, 100, 100}, 0x0000C0);
       },
       0},
      {"bitmap",
       [&](DeviceContext& dc) {
         dc.StretchBitmap({10, 10, 50, 90}, pixels);
       },
       kSmoothed},
      {"bitmap with a transparent colour",
       [&](DeviceContext& dc) {
         dc.FillRect({0, 0, 100, 100}, 0xFF0000);
         dc.TransparentTransfer({10, 10, 50, 90}, pixels, {0, 0, 4, 4}, 0xFFFFFF);
       },
       kSmoothed},
      {"turned bitmap",
       [&](DeviceContext& dc) {
         // Turns by a quarter: a point (x, y) goes to (100 - y, x), so the tall rectangle covers
         // 10 to 90 across and 10 to 50 down.
         dc.SetWorldTransform({0, 1, -1, 0, 100, 0});
         dc.StretchBitmap({10, 10, 50, 90}, pixels);
       },
       kSmoothed},
  };
  for (const auto& c : cases) {
    const Bytes emf = Record(c.draw);
    const Bytes wmf = ConvertEmfToWmf(emf);
    const auto back = Metafile::FromBytes(wmf);
    EXPECT_TRUE(back->WasOldStyle()) << c.name;
    // The WMF counts in twips, where this width is about 1500, or 2645.8 on the way back; rounding
    // needs the tolerance.
    EXPECT_NEAR(back->WidthMM100(), 2646, 2) << c.name;
    const TBitmap before = Play(emf);
    // Makes sure that something was drawn at all, as two blank pictures would pass the next
    // comparison.
    EXPECT_GT(Differences(before, TBitmap(100, 100)), 100) << c.name;
    EXPECT_LE(Differences(before, Play(back->Bytes())), c.allowed) << c.name;
  }
}

TEST(EmfToWmf, HeadersThatOthersRely) {
  const Bytes wmf = ConvertEmfToWmf(Record([](DeviceContext& dc) { dc.Rectangle({1, 2, 3, 4}); }));
  const RecordView view(wmf);
  uint16_t checksum = 0;
  // The checksum is the XOR of the ten 16-bit words before it, bytes 0 to 19.
  for (int at = 0; at < 20; at += 2) checksum ^= view.U16(at);
  EXPECT_EQ(view.U16(20), checksum);
  EXPECT_EQ(view.U16(14), 1440);  // twips
  // The size in the header counts 16-bit words and leaves out the placeable header, hence the
  // factor 2 and the subtraction.
  EXPECT_EQ(view.U32(kPlaceableSize + 6) * 2, wmf.size() - kPlaceableSize);
  uint32_t longest = 0;
  // A record begins with its length in words. The walk moves on by that length, so it relies on
  // none being 0.
  for (size_t at = kPlaceableSize + kWmfHeaderSize; at < wmf.size(); at += view.U32(at) * 2)
    longest = std::max(longest, view.U32(at));
  EXPECT_EQ(view.U32(kPlaceableSize + 12), longest);
  EXPECT_THROW(ConvertEmfToWmf(wmf), Error);
}

TEST(Picture, DrawsMetafilesAtTheirOwnSize) {
  const Bytes emf = Record([](DeviceContext& dc) { dc.FillRect({50, 0, 100, 100}, 0x0000FF); });
  // Whichever kind comes in, Bytes must hold an EMF afterwards, with the left half white and the
  // right half red.
  for (const Bytes& file : {emf, ConvertEmfToWmf(emf)}) {
    const TPicture picture = TPicture::FromBytes(file);
    EXPECT_EQ(picture.Width(), 100);
    EXPECT_TRUE(ReadEmfHeader(picture.Bytes()));
    EXPECT_EQ(picture.Bitmap().Pixel(20, 50), 0xFFFFFFu);
    EXPECT_EQ(picture.Bitmap().Pixel(70, 50), 0x0000FFu);
  }
}

}  // namespace
}  // namespace vexa
