// What lands on which pixel of a bitmap.
#include <gtest/gtest.h>

#include "platform/graphics/raster_context.h"
#include "platform/graphics/raster_operations.h"

namespace vexa {
namespace {

constexpr Colour kBlack = 0, kWhitePixel = 0xFFFFFF, kRedPixel = 0x0000FF;

// A row of letters for each row of pixels: "." white to the eye, "#" black, "r" red, "?" anything else.
std::string Picture(const TBitmap& bitmap) {
  std::string text;
  for (int32_t y = 0; y < bitmap.Height(); ++y) {
    for (int32_t x = 0; x < bitmap.Width(); ++x) {
      Colour colour = bitmap.Pixel(x, y);
      text += (colour | 0x010101) == kWhitePixel ? '.'
              : colour == kBlack                 ? '#'
              : colour == kRedPixel              ? 'r'
                                                 : '?';
    }
    text += '\n';
  }
  return text;
}

Pen NoPen() {
  return {.style = PenStyle::Clear};
}
Brush Solid(Colour colour) {
  return {.colour = colour};
}
Brush NoBrush() {
  return {.style = BrushStyle::Clear};
}

struct DrawCase {
  const char* name;
  std::function<void(DeviceContext&)> draw;
  const char* expected;
};

class Draws : public testing::TestWithParam<DrawCase> {};

TEST_P(Draws, ThesePixels) {
  for (PixelFormat format : {PixelFormat::Bit24, PixelFormat::Bit32, PixelFormat::Bit8}) {
    TBitmap bitmap(8, 6, format);
    {
      RasterContext dc(bitmap);
      dc.SelectPen(NoPen());
      dc.SelectBrush(Solid(kBlack));
      GetParam().draw(dc);
    }
    EXPECT_EQ(GetParam().expected + 1, Picture(bitmap)) << static_cast<int>(format) << " bits";
  }
}

const DrawCase kDrawCases[] = {
    {"LinesOfOnePixelAndOfNone",
     [](DeviceContext& dc) {
       dc.SelectPen({.colour = kBlack});
       dc.MoveTo(1, 1);
       dc.LineTo(2, 1);
       dc.MoveTo(3, 3);
       dc.LineTo(4, 4);
       dc.MoveTo(6, 2);
       dc.LineTo(6, 2);
     },
     R"(
........
.#......
........
...#....
........
........
)"},
    {"FillLeavesOutRightAndBottom",
     [](DeviceContext& dc) {
       dc.FillRect({1, 1, 4, 3});
     },
     R"(
........
.###....
.###....
........
........
........
)"},
    {"RectangleLineRunsInside",
     [](DeviceContext& dc) {
       dc.SelectPen({.colour = kRedPixel});
       dc.Rectangle({1, 1, 6, 5});
     },
     R"(
........
.rrrrr..
.r###r..
.r###r..
.rrrrr..
........
)"},
    {"LineStopsBeforeItsEnd",
     [](DeviceContext& dc) {
       dc.SelectPen({});
       dc.MoveTo(1, 1);
       dc.LineTo(5, 1);
       dc.LineTo(5, 4);
     },
     R"(
........
.#####..
.....#..
.....#..
........
........
)"},
    {"ThickPenInsideFrame",
     [](DeviceContext& dc) {
       dc.SelectPen({.style = PenStyle::InsideFrame, .width = 2, .join = LineJoin::Miter});
       dc.SelectBrush(NoBrush());
       dc.Rectangle({0, 0, 8, 6});
     },
     R"(
########
########
##....##
##....##
########
########
)"},
    {"ClipRectanglesAndRestore",
     [](DeviceContext& dc) {
       dc.Save();
       dc.IntersectClipRect({1, 1, 7, 5});
       dc.ExcludeClipRect({3, 2, 5, 4});
       dc.FillRect({0, 0, 8, 6});
       dc.Restore();
       dc.FillRect({0, 0, 1, 1});
     },
     R"(
#.......
.######.
.##..##.
.##..##.
.######.
........
)"},
    {"ClipRegionOfTwoParts",
     [](DeviceContext& dc) {
       const TQXRect parts[] = {{0, 0, 2, 2}, {4, 4, 8, 6}};
       dc.SelectClipRegion(parts, ClipMode::Copy);
       dc.SelectClipRegion({parts, 1}, ClipMode::Difference);
       dc.FillRect({0, 0, 8, 6});
       dc.ResetClip();
       dc.FillRect({0, 0, 1, 6});
     },
     R"(
#.......
#.......
#.......
#.......
#...####
#...####
)"},
    {"PathAsClip",
     [](DeviceContext& dc) {
       dc.BeginPath();
       dc.Polygon(std::array<TQXPoint, 4>{{{2, 1}, {6, 1}, {6, 4}, {2, 4}}});
       dc.EndPath();
       dc.SelectClipPath(ClipMode::And);
       dc.FillRect({0, 0, 8, 6});
     },
     R"(
........
..####..
..####..
..####..
........
........
)"},
    {"MetricModeCountsUpward",
     [](DeviceContext& dc) {
       dc.SetMapMode(MapMode::LoEnglish);  // 96 dots an inch: 100 units are 96 pixels
       dc.SetViewportOrigin({0, 6});
       dc.FillRect({0, 0, 4, 2});
     },
     R"(
........
........
........
........
####....
####....
)"},
    {"WindowOnViewport",
     [](DeviceContext& dc) {
       dc.SetMapMode(MapMode::Anisotropic);
       dc.SetWindowExtent({80, 600});
       dc.SetViewportExtent({8, 6});
       dc.SetWindowOrigin({-10, 0});
       dc.FillRect({0, 100, 30, 300});
     },
     R"(
........
.###....
.###....
........
........
........
)"},
    {"WorldTransformTurns",
     [](DeviceContext& dc) {
       dc.SetWorldTransform({0, 1, -1, 0, 5, 1});  // a quarter turn
       dc.FillRect({0, 0, 4, 2});
     },
     R"(
........
...##...
...##...
...##...
...##...
........
)"},
    {"RasterModeXor",
     [](DeviceContext& dc) {
       dc.FillRect({0, 0, 4, 6});
       dc.SelectBrush(Solid(kWhitePixel));
       dc.SetRasterMode(kDrawXor);
       dc.Rectangle({2, 1, 6, 5});
     },
     R"(
####....
##..##..
##..##..
##..##..
##..##..
####....
)"},
    {"WindingAndAlternate",
     [](DeviceContext& dc) {
       const TQXPoint points[] = {{0, 0}, {4, 0}, {4, 6}, {0, 6}, {1, 1}, {3, 1}, {3, 5}, {1, 5}};
       const uint32_t counts[] = {4, 4};
       dc.PolyPolygon(points, counts);
       dc.SetWinding(true);
       dc.SetViewportOrigin({4, 0});
       dc.PolyPolygon(points, counts);
     },
     R"(
########
#..#####
#..#####
#..#####
#..#####
########
)"},
    {"BitmapMirroredAndCut",
     [](DeviceContext& dc) {
       TBitmap source(2, 1);
       source.SetPixel(0, 0, kRedPixel);
       source.SetPixel(1, 0, kBlack);
       dc.StretchBitmap({0, 0, 4, 2}, source);
       dc.StretchBitmap({4, 2, 0, 4}, source);
       dc.TransferBitmap({6, 0, 8, 6}, source, {1, 0, 2, 1}, kRasterCopy);
     },
     R"(
rr##..##
rr##..##
##rr..##
##rr..##
......##
......##
)"},
    {"TransparentColourAndMask",
     [](DeviceContext& dc) {
       dc.FillRect({0, 0, 8, 3});
       TBitmap source(2, 1);
       source.SetPixel(0, 0, kRedPixel);
       dc.TransparentTransfer({0, 1, 4, 5}, source, {0, 0, 2, 1}, kWhitePixel);
       dc.TransferBitmap({4, 1, 8, 5}, source, {0, 0, 2, 1}, kRasterAnd);
     },
     R"(
########
rr######
rr######
rr..rr..
rr..rr..
........
)"},
};

INSTANTIATE_TEST_SUITE_P(Raster, Draws, testing::ValuesIn(kDrawCases),
                         [](const auto& info) { return std::string(info.param.name); });

TEST(RasterContext, SavedLevels) {
  TBitmap bitmap(4, 4);
  RasterContext dc(bitmap);
  for (Colour colour = 1; colour <= 4; ++colour) {
    dc.SetTextColour(colour);
    EXPECT_EQ(static_cast<int32_t>(colour), dc.Save());
  }
  dc.SetTextColour(9);
  EXPECT_TRUE(dc.Restore(-2));
  EXPECT_EQ(3u, dc.State().textColour);
  EXPECT_TRUE(dc.Restore(1));  // by its number: this level and all behind it are gone
  EXPECT_EQ(1u, dc.State().textColour);
  for (int32_t level : {-1, 0, 1, 5}) EXPECT_FALSE(dc.Restore(level)) << level;
}

// The box of the ink of a text.
TQXRect InkOf(const TBitmap& bitmap) {
  TQXRect box{bitmap.Width(), bitmap.Height(), 0, 0};
  for (int32_t y = 0; y < bitmap.Height(); ++y)
    for (int32_t x = 0; x < bitmap.Width(); ++x)
      if (RedOf(bitmap.Pixel(x, y)) < 128)
        box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x + 1),
               std::max(box.bottom, y + 1)};
  return box;
}

TEST(RasterContext, TextStandsByItsPoint) {
  struct Case {
    uint32_t align;
    int32_t escapement;
    int across, down;  // -1: the ink lies before the point, 0: on both sides, 1: behind it
  };
  for (const Case& c : {Case{kAlignLeft | kAlignTop, 0, 1, 1},
                        {kAlignRight | kAlignBaseline, 0, -1, -1},
                        {kAlignCentre | kAlignBottom, 0, 0, -1},
                        {kAlignLeft | kAlignBaseline, 900, -1, -1},
                        {kAlignLeft | kAlignBaseline, 2700, 1, 1},
                        {kAlignRight | kAlignBaseline, 1800, 1, 1}}) {
    TBitmap bitmap(200, 200);
    {
      RasterContext dc(bitmap);
      LogFont font;
      font.lfHeight = -30;
      font.lfEscapement = c.escapement;
      font.SetFaceName(u"Arial");
      dc.SelectFont(font);
      dc.SetTextAlign(c.align);
      dc.TextOut(100, 100, u"HHH");
    }
    TQXRect ink = InkOf(bitmap);
    auto side = [](int32_t from, int32_t to) { return from >= 99 ? 1 : to <= 101 ? -1 : 0; };
    EXPECT_EQ(c.across, side(ink.left, ink.right)) << c.align << " " << c.escapement;
    EXPECT_EQ(c.down, side(ink.top, ink.bottom)) << c.align << " " << c.escapement;
  }
}

TEST(RasterContext, ShowsTheStartOfAnEndlessText) {
  TBitmap bitmap(400, 400);
  {
    RasterContext dc(bitmap);
    LogFont font;
    font.lfHeight = -400;
    font.SetFaceName(u"Arial");
    dc.SelectFont(font);
    dc.TextOut(0, 0, std::u16string(20'000, u'H'));
  }
  EXPECT_LT(300, InkOf(bitmap).right);
}

TEST(RasterContext, OpaqueTextAndItsRectangle) {
  TBitmap bitmap(60, 40);
  {
    RasterContext dc(bitmap);
    dc.SetBackColour(kRedPixel);
    TQXRect box{10, 10, 30, 20};
    dc.ExtTextOut(0, 0, kTextOpaque, &box, {}, {});  // the usual way to fill a rectangle quickly
    dc.SetOpaque(false);
    dc.ExtTextOut(40, 0, kTextClipped, &box, u"MMMM", {});
  }
  EXPECT_EQ(kRedPixel, bitmap.Pixel(10, 10));
  EXPECT_EQ(kRedPixel, bitmap.Pixel(29, 19));
  EXPECT_EQ(kWhitePixel, bitmap.Pixel(30, 20));
  EXPECT_EQ(kWhitePixel, bitmap.Pixel(9, 9));
  for (int32_t x = 30; x < 60; ++x) EXPECT_EQ(kWhitePixel, bitmap.Pixel(x, 12)) << x;
}

// Rules and the bars of letters of a printed page, as its thumbnail shows them.
TEST(RasterContext, WhatIsThinnerThanAPixelIsSeen) {
  TBitmap bitmap(8, 8);
  {
    RasterContext dc(bitmap);
    dc.SetMapMode(MapMode::Anisotropic);
    dc.SetWindowExtent({600, 600});
    dc.SetViewportExtent({96, 96});
    dc.FillRect({0, 7, 50, 9}, kBlack);
    dc.SelectPen(NoPen());
    dc.SelectBrush(Solid(kBlack));
    dc.Polygon(std::array<TQXPoint, 4>{{{0, 32}, {50, 32}, {50, 34}, {0, 34}}});
  }
  std::string seen;
  for (int32_t y = 0; y < 8; ++y) seen += bitmap.Pixel(4, y) == kWhitePixel ? '.' : '#';
  EXPECT_EQ(".#...#..", seen);
}

TEST(RasterOperations, FollowTheirTables) {
  const uint32_t pattern[] = {0, 0, 0, 0, ~0u, ~0u, ~0u, ~0u}, source[] = {0, 0, ~0u, ~0u, 0, 0, ~0u, ~0u},
                 there[] = {0, ~0u, 0, ~0u, 0, ~0u, 0, ~0u};
  for (int table = 0; table < 256; ++table) {
    const auto operation = static_cast<uint8_t>(table);
    uint32_t result[8];
    CombineRow(operation, UsesPattern(operation) ? pattern : nullptr,
               UsesSource(operation) ? source : nullptr, there, result);
    for (int bits = 0; bits < 8; ++bits) ASSERT_EQ(table >> bits & 1 ? ~0u : 0, result[bits]) << table;
  }
}

// Its lines cross each other millions of times, which the drawing library would all remember.
std::vector<TQXPoint> Scribble() {
  std::vector<TQXPoint> scribble;
  for (int32_t i = 0; i < 5000; ++i) scribble.push_back({i * 7919 % 400, i % 2 * 399});
  return scribble;
}

TEST(RasterContext, ClipsToAScribble) {
  TBitmap bitmap(400, 400);
  RasterContext dc(bitmap);
  dc.BeginPath();
  dc.Polygon(Scribble());
  dc.EndPath();
  dc.SelectClipPath(ClipMode::And);
  dc.FillRect({0, 0, 200, 400}, kBlack);
  EXPECT_NO_THROW(dc.RequireWhole());
  dc.Flush();
  int32_t left = 0, right = 0;
  for (int32_t x = 0; x < 200; ++x) {
    left += RedOf(bitmap.Pixel(x, 200)) < 128;
    right += RedOf(bitmap.Pixel(200 + x, 200)) < 128;
  }
  EXPECT_GT(left, 20);
  EXPECT_LT(left, 180);
  EXPECT_EQ(0, right);
}

// The drawing library would end the process: it keeps such clips as boxes, and asks for their path.
TEST(RasterContext, DrawsLinesPastHolesBetweenPixels) {
  TBitmap bitmap(400, 400);
  {
    RasterContext dc(bitmap);
    dc.SetWorldTransform({0.3f, 0, 0, 1, 0, 0});
    dc.IntersectClipRect({20, 6, 110, 34});
    dc.BeginPath();
    dc.Rectangle({0, 0, 1300, 400});
    dc.Rectangle({41, 10, 61, 13});
    dc.Rectangle({42, 15, 61, 18});
    dc.EndPath();
    dc.SelectClipPath(ClipMode::And);
    dc.SelectBrush(NoBrush());
    dc.Rectangle({0, 0, 80, 25});
  }
  EXPECT_EQ(kBlack, bitmap.Pixel(23, 11));
  EXPECT_EQ(kBlack, bitmap.Pixel(11, 24));
  EXPECT_EQ(kWhitePixel, bitmap.Pixel(11, 0));
}

// The drawing library would write beyond its memory.
TEST(RasterContext, MovesAClipThatReachesOutOfThePicture) {
  TBitmap bitmap(60, 60);
  {
    RasterContext dc(bitmap);
    dc.BeginPath();
    dc.Rectangle({-1000, 10, 1000, 21});
    dc.Rectangle({20, -1000, 31, 1000});
    dc.EndPath();
    dc.SelectClipPath(ClipMode::And);
    dc.OffsetClip(2, 3);
    dc.FillRect({0, 0, 60, 60}, kBlack);
  }
  EXPECT_EQ(kBlack, bitmap.Pixel(2, 13));
  EXPECT_EQ(kBlack, bitmap.Pixel(22, 59));
  EXPECT_EQ(kWhitePixel, bitmap.Pixel(2, 12));
  EXPECT_EQ(kWhitePixel, bitmap.Pixel(21, 59));
}

}  // namespace
}  // namespace vexa
