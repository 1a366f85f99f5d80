// Border lines, frames, shadows and patterns, by the pixels that they leave.
#include <gtest/gtest.h>

#include "platform/graphics/raster_context.h"
#include "platform/graphics/recording_context.h"
#include "wordproc/core/basics/border_lines.h"
#include "wordproc/core/basics/canvas_tools.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/page_shadow.h"

namespace vexa {
namespace {

// Draws on white and answers the bitmap.
template <class Draw>
TBitmap Painted(int32_t width, int32_t height, Draw draw) {
  TBitmap bitmap(width, height);
  RasterContext dc(bitmap);
  TCanvas canvas(dc);
  draw(canvas);
  dc.Flush();
  return bitmap;
}

// Runs of pixels along a line from a point to the edge: "#12 .36 #12" is 12 dark ones, 36 white ones, 12 dark
// ones. What follows the last dark one is left out.
std::string Runs(const TBitmap& bitmap, TQXPoint from, TQXPoint step) {
  std::string text, run;
  char last = 0;
  int count = 0;
  for (TQXPoint p = from;; p = {p.x + step.x, p.y + step.y}) {
    const Colour pixel = bitmap.Pixel(p.x, p.y);
    const char kind = pixel == kNoColour ? 0 : pixel == 0xFFFFFF ? '.' : '#';
    if (kind != last) {
      if (count > 0) run.append(run.empty() ? "" : " ").append(1, last).append(std::to_string(count));
      if (last == '#') text = run;
      last = kind;
      count = 0;
    }
    if (kind == 0) return text;
    ++count;
  }
}

constexpr TQXRect kBox = {300, 300, 900, 900};

TBitmap PaintedBorder(TOneBorderType side, QXBorderLineStyle style) {
  style.dotsPerInch = {1440, 1440};  // a pixel is a twip
  return Painted(1200, 1200, [&](TCanvas& canvas) { QXDrawBorderLine(canvas, kBox, side, style); });
}

TEST(BorderLines, EveryTypeAcrossItsBand) {
  const char* const kCuts[] = {
      "#40",          "",
      "#40 .40 #40",  "#30",
      "#12 .36 #12",  nullptr,
      nullptr,        "#1",
      "#40",          "#40",
      nullptr,        nullptr,
      "#40",          "#20 .60 #20",
      "#26 .38 #16",  "#16 .38 #26",
      "#16 .48 #16",  "#24 .56 #40",
      "#24 .56 #40",  "#28 .84 #28",
      "#60 .84 #36",  "#36 .84 #60",
      "#44 .132 #44", "#40",
      "#12 .36 #12",  nullptr,
      "#40",          "#40",
      "#40",
  };
  ASSERT_EQ(std::size(kCuts), kLineFrame + 1);
  for (int32_t type = 0; type <= kLineFrame; ++type) {
    if (!kCuts[type]) continue;
    const QXBorderLineStyle style{.type = type, .width = 40};
    EXPECT_EQ(Runs(PaintedBorder(BlTop, style), {600, kBox.top}, {0, 1}), kCuts[type]) << type;
    EXPECT_EQ(Runs(PaintedBorder(BlLeft, style), {kBox.left, 600}, {1, 0}), kCuts[type]) << type;
  }
}

// Free and filled lengths of the thickness and one, counted from 0 and cut at the band's ends.
TEST(BorderLines, PatternsAlongTheirBand) {
  struct Case {
    int type;
    std::string start;
  };
  for (const Case& c : std::initializer_list<Case>{{kLineDotted, ".15 #21 .21 #21"},
                                                   {kLineDashed, "#15 .42 #63 .42"},
                                                   {kLineDashDot, ".36 #42 .21 #21 .42 #63 .42 #21"},
                                                   {kLineDashDotDot, ".15 #42 .63 #42 .21 #21"}}) {
    const QXBorderLineStyle style{.type = c.type, .width = 20};
    const std::string across = Runs(PaintedBorder(BlTop, style), {kBox.left, kBox.top + 5}, {1, 0});
    EXPECT_EQ(across.substr(0, c.start.size()), c.start) << c.type;
    EXPECT_EQ(Runs(PaintedBorder(BlRight, style), {kBox.right - 5, kBox.top}, {0, 1}), across) << c.type;
  }
}

TEST(BorderLines, CornersOfTwoBandsMeet) {
  const QXBorderLineStyle alone{.type = kLineDouble, .width = 60};
  QXBorderLineStyle joined = alone;
  joined.neighbours = {BlLeft, BlTop, BlRight, BLBottom};
  const int32_t inner = kBox.top + 55;
  EXPECT_EQ(Runs(PaintedBorder(BlTop, alone), {kBox.left, inner}, {1, 0}), "#600");
  EXPECT_EQ(Runs(PaintedBorder(BlTop, joined), {kBox.left, inner}, {1, 0}), ".48 #504");
  joined.keepLeft = true;
  EXPECT_EQ(Runs(PaintedBorder(BLBottom, joined), {kBox.left, kBox.bottom - 55}, {1, 0}), "#552");
}

TEST(BorderLines, ThinOnesAreLinesOfAPen) {
  QXBorderLineStyle style{.type = kLineSingle, .width = 15, .colour = 0x0000FF};
  EXPECT_EQ(Runs(PaintedBorder(BlTop, style), {600, kBox.top - 20}, {0, 1}).substr(0, 7), ".13 #15");
  style.thin = true;
  EXPECT_EQ(Runs(PaintedBorder(BlTop, style), {600, kBox.top}, {0, 1}), "#1");

  // A host may want coloured ones dotted; thin ones stay.
  style.width = 20;
  style.thin = false;
  QXBorderColoredAsDotted = true;
  EXPECT_EQ(PaintedBorder(BlTop, style).Pixel(kBox.left + 20, kBox.top + 2), 0u);
  style.thin = true;
  EXPECT_EQ(PaintedBorder(BlTop, style).Pixel(kBox.left + 20, kBox.top + 2), 0x0000FFu);
  QXBorderColoredAsDotted = false;

  for (auto [type, width, least] :
       {std::tuple{4, 10, 60}, {4, 100, 100}, {1, 50, 0}, {0, 5, 5}, {29, 5, 5}, {-1, 5, 5}})
    EXPECT_EQ(QXBorderMinWidth(type, width), least);
}

TEST(BorderLines, AnEndlessLineHasOnlySoManyDashes) {
  RecordingContext recording(1000, 1000);
  TCanvas canvas(recording);
  QXDrawBorderLine(canvas, {0, 0, 2'000'000, 50}, BlTop, {.type = kLineDashed, .dotsPerInch = {96, 96}});
  EXPECT_LT(recording.Finish().size(), 500'000u);
}

TEST(BorderLines, TheBrushComesBack) {
  Painted(50, 50, [](TCanvas& canvas) {
    canvas.Brush().SetStyle(TBrushStyle::Clear);
    QXDrawBorderLine(canvas, {0, 0, 50, 50}, BlLeft, {.type = kLineInset, .dotsPerInch = {96, 96}});
    EXPECT_EQ(canvas.Brush().Style(), TBrushStyle::Clear);
  });
}

TEST(ObjectFrames, InsideAndOutside) {
  auto across = [](TQXTextObjFrames frames, bool outside) {
    const TBitmap bitmap = Painted(100, 100, [&](TCanvas& canvas) {
      QXDrawObjectFrame(canvas, 20, 20, 60, 60, frames, 144, 0, outside);
    });
    return Runs(bitmap, {0, 50}, {1, 0});
  };
  EXPECT_EQ(across({}, false), "");
  EXPECT_EQ(across({qxframeFine}, false), ".20 #1 .57 #1");
  EXPECT_EQ(across({qxframeFine}, true), ".19 #1 .59 #1");
  EXPECT_EQ(across({qxframe1pt}, false), ".20 #2 .54 #2");
}

TEST(CanvasTools, GradientEndsWithTheSecondColour) {
  const TBitmap bitmap = Painted(20, 120, [](TCanvas& canvas) {
    QXGradientFill(canvas.Context(), {5, 100, 15, 110}, 0, 0x6464C8, false);
  });
  EXPECT_EQ(bitmap.Pixel(5, 99), 0xFFFFFFu);
  EXPECT_EQ(bitmap.Pixel(5, 100), 0x0A0A14u);
  EXPECT_EQ(bitmap.Pixel(14, 109), 0x6464C8u);
  EXPECT_EQ(bitmap.Pixel(15, 109), 0xFFFFFFu);
}

// Dashes of 10 pixels from (10, 10).
TEST(CanvasTools, PatternLines) {
  auto paint = [](TQXPoint end, QXLinePattern pattern, int32_t penWidth) {
    return Painted(80, 80, [&](TCanvas& canvas) {
      canvas.Pen().SetWidth(penWidth);
      QXPaintPatternLine(canvas, 80, {10, 10}, end, 8, pattern);
    });
  };
  EXPECT_EQ(Runs(paint({50, 10}, QXLinePattern::Dashed, 1), {10, 10}, {1, 0}), "#10 .10 #10");
  EXPECT_EQ(Runs(paint({10, 50}, QXLinePattern::Dashed, 1), {10, 10}, {0, 1}), "#10 .10 #10");
  const TBitmap slanted = paint({50, 40}, QXLinePattern::Dashed, 2);
  const TBitmap dots = paint({40, 10}, QXLinePattern::Dotted, 2),
                dashDot = paint({50, 10}, QXLinePattern::DashDot, 2);
  auto dark = [](const TBitmap& bitmap, std::initializer_list<TQXPoint> points) {
    std::string text;
    for (TQXPoint p : points) text += bitmap.Pixel(p.x, p.y) == 0xFFFFFF ? '.' : '#';
    return text;
  };
  EXPECT_EQ(dark(slanted, {{14, 13}, {22, 19}, {30, 25}, {38, 31}, {46, 37}}), "#.#.#");
  EXPECT_EQ(dark(dots, {{10, 10}, {15, 10}, {20, 10}, {25, 10}, {30, 10}, {35, 10}, {40, 10}}), "#.#.#.#");
  EXPECT_EQ(dark(dashDot, {{10, 10}, {15, 10}, {25, 10}, {30, 10}, {35, 10}, {45, 10}}), "##.#.#");
}

TEST(PageShadow, LiesAroundThePage) {
  const Colour desktop = QXPaintPageShadow(nullptr, {}, true, false);
  const TQXRect page = {30, 30, 130, 170};
  auto paint = [&](bool selected, const TBitmap* tiles) {
    return Painted(160, 200, [&](TCanvas& canvas) {
      canvas.Pen().SetStyle(PenStyle::Clear);
      QXPaintPageShadow(&canvas, page, true, selected, tiles);
    });
  };
  const TBitmap normal = paint(false, nullptr), selected = paint(true, nullptr);
  EXPECT_EQ(normal.Pixel(0, 0), desktop);
  EXPECT_EQ(normal.Pixel(80, 100), desktop);
  EXPECT_NE(normal.Pixel(130, 100), desktop);
  EXPECT_NE(normal.Pixel(80, 170), desktop);
  EXPECT_EQ(normal.Pixel(129, 169), desktop);
  EXPECT_NE(normal.Pixel(130, 100), selected.Pixel(130, 100));

  // Two grids side by side: the second one is for selected pages.
  TBitmap tiles(18, 9);
  for (int32_t y = 0; y < 9; ++y)
    for (int32_t x = 0; x < 18; ++x) tiles.SetPixel(x, y, x < 9 ? 0x0000FF : 0x00FF00);
  EXPECT_EQ(paint(false, &tiles).Pixel(130, 100), 0x0000FFu);
  EXPECT_EQ(paint(true, &tiles).Pixel(130, 100), 0x00FF00u);

  // The frame lies on the page's edge.
  const TBitmap framed = Painted(160, 200, [&](TCanvas& canvas) {
    canvas.Pen().SetColour(QXPageShadowPen);
    QXPaintPageShadow(&canvas, page, true, false);
  });
  EXPECT_EQ(framed.Pixel(30, 100), QXPageShadowPen);
  EXPECT_EQ(framed.Pixel(129, 100), QXPageShadowPen);
}

}  // namespace
}  // namespace vexa
