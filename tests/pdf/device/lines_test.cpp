// Straight lines, pens, brushes and painting operators: the operators that each call writes.

#include "page_content.h"
#include "pdf/device/inside.h"

namespace vexa {
namespace {

using test::Drawn;
using test::ReadContent;
using Device = OpenPSDevice;

// The first figure of a level writes the brush and the pen; these are the ones of a fresh context.
const std::string kFresh = "0 g 0 G 0 w 1 J 10 M 1 j ";

// draw is a plain function pointer, so the lambda of a case cannot capture. The tests that build
// their drawing from table values call Drawn themselves. An empty operators string means that the
// calls must write nothing.
struct Case {
  const char* name;
  void (*draw)(Device&);
  std::string operators;
};

// Compares the whole content, spaces included, so one operator written twice or in another place
// fails the case. EXPECT lets the remaining cases run, and the name tells which one failed.
void Check(std::span<const Case> cases) {
  for (const Case& c : cases) {
    std::string drawn = Drawn(c.draw);
    EXPECT_EQ(drawn, c.operators) << c.name;
    // Matching text alone would not show that the expectation is itself readable content, so the
    // drawn text also has to parse without a fault.
    EXPECT_EQ(ReadContent(drawn).fault, "") << c.name;
  }
}

// The end does not repeat the start: a polygon has to close itself with h, while a polyline stays
// open. The point (10, 10) appears as "10 -10" because y changes sign in the content.
constexpr TQXPoint kTriangle[] = {{0, 0}, {10, 0}, {10, 10}};

TEST(Lines, WriteTheirPaths) {
  const Case cases[] = {
      {"nothing", [](Device&) {}, ""},
      {"a move alone", [](Device& d) { d.MoveToEx(1, 2); }, ""},
      {"lines go on from each other",
       [](Device& d) {
         d.MoveToEx(10, 20);
         // Each LineTo is a finished path with its own m and S. The second starts at 30 -40, where
         // the first ended, and writes no pen or brush because neither changed.
         d.LineTo(30, 40);
         d.LineTo(50, 60);
       },
       kFresh + "10 -20 m 30 -40 l S 30 -40 m 50 -60 l S "},
      {"the second rectangle costs its numbers",
       [](Device& d) {
         // Rectangle takes two corners and re takes a size: 30 - 10 gives 20, and 50 - 20 gives
         // 30, written as -30.
         d.Rectangle(10, 20, 30, 50);
         d.Rectangle(1, 2, 3, 4);
       },
       kFresh + "10 -20 20 -30 re b* 1 -2 2 -2 re b* "},
      {"polygon", [](Device& d) { d.Polygon(kTriangle); }, kFresh + "0 0 m 10 0 l 10 -10 l  h b* "},
      {"polygon without points", [](Device& d) { d.Polygon({}); }, ""},
      {"polygon that is only an outline",
       [](Device& d) {
         // The flag takes away the fill but not the closing h.
         d.DCData().fDontFillPolygon = true;
         d.Polygon(kTriangle);
       },
       kFresh + "0 0 m 10 0 l 10 -10 l  h S "},
      {"polyline", [](Device& d) { d.Polyline(kTriangle, false, true, true); },
       kFresh + "0 0 m 10 0 l 10 -10 l S "},
      {"polyline in two calls",
       [](Device& d) {
         // The last two flags begin and end the path. The first call leaves it unstroked, so the
         // second, which does not begin one, reaches its first point with "0 0 l" instead of a
         // move.
         d.Polyline(kTriangle, false, true, false);
         d.Polyline(kTriangle, false, false, true);
       },
       kFresh + "0 0 m 10 0 l 10 -10 l 0 0 l 10 0 l 10 -10 l S "},
      {"polyline from the current position",
       [](Device& d) {
         d.MoveToEx(5, 5);
         // With the second argument true the path starts at the current position, and the first
         // point becomes a line. The LineTo after it shows that the position has moved on to the
         // last point.
         d.Polyline(kTriangle, true, true, true);
         d.LineTo(20, 20);
       },
       kFresh + "5 -5 m 0 0 l 10 0 l 10 -10 l S 10 -10 m 20 -20 l S "},
      {"polyline with a width of its own",
       [](Device& d) {
         // The width 4 stands in for the width of the pen in this one call. The next polyline has
         // to write "0 w" again, or it would inherit the 4.
         d.PolylineEx(kTriangle, false, 4);
         d.Polyline(kTriangle, false, true, true);
       },
       "0 g 0 G 4 w 1 J 10 M 1 j 0 0 m 10 0 l 10 -10 l S 0 w 0 0 m 10 0 l 10 -10 l S "},
      {"a ring of two polygons",
       [](Device& d) {
         constexpr TQXPoint points[] = {{0, 0}, {9, 0}, {9, 9}, {3, 3}, {6, 3}, {6, 6}};
         // The first two counts use up all six points, so the third asks for points that do not
         // exist and adds nothing. Both rings share one b*, whose even-odd rule leaves the inner
         // one open.
         constexpr int32_t counts[] = {3, 3, 100};
         d.PolyPolygon(points, counts);
       },
       kFresh + "0 0 m 9 0 l 9 -9 l  h 3 -3 m 6 -3 l 6 -6 l  h b* "},
      {"Beziers take whole triples",
       [](Device& d) {
         constexpr TQXPoint points[] = {{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}};
         // One start point and one triple use four of the six points; the last two are dropped.
         // The next call has a start and two points, no whole triple, and writes nothing.
         d.PolyBezier(points, false);
         d.PolyBezier(std::span(points).first(3), false);
       },
       kFresh + "0 0 m 1 0 2 0 3 0 c S "},
      {"points with kinds",
       [](Device& d) {
         constexpr TQXPoint points[] = {{0, 0}, {9, 0}, {9, 9}, {1, 1}, {2, 2}};
         // Kind 3 is a line that also closes its figure, which gives "9 -9 l 0 0 l h".
         constexpr uint8_t types[] = {6, 2, 3, 4, 4};  // the last curve lacks its end
         d.PolyDraw(points, types);
       },
       kFresh + "0 0 m 9 0 l 9 -9 l 0 0 l h S "},
      {"a pixel is a square of its colour", [](Device& d) { d.SetPixelV(3, 4, 0xFF); },
       "q 1 0 0 rg 3 -4 1 -1 re f Q "},
  };
  Check(cases);
}

// Between BeginPath and EndPath the figures collect their points without painting. The operators
// come out when the path is painted or dropped, and a path that was painted or dropped must not
// show up again.
TEST(Lines, PathsArePaintedOnce) {
  const Case cases[] = {
      {"pen chosen after the path",
       [](Device& d) {
         d.Rectangle(0, 0, 1, 1);
         d.BeginPath(qxsStrokeAndFill);
         d.MoveToEx(0, 0);
         d.LineTo(10, 0);
         d.LineTo(10, 10);
         d.CloseFigure();
         d.EndPath();
         // Pen operators may not stand between the first m and the painting operator, so the path
         // is held back until StrokeAndFillPath. The green pen, chosen after EndPath, is therefore
         // written ahead of "0 0 m".
         d.SelectObject(d.CreatePen(0, 5, 0xFF00));
         d.StrokeAndFillPath(true, false);
       },
       kFresh + "0 0 1 -1 re b* 0 1 0 RG 5 w 1 J 10 M 1 j [] 0 d 0 0 m 10 0 l 10 -10 l  h S "},
      {"polygon inside a path",
       [](Device& d) {
         d.BeginPath(qxsFill);
         // Inside a path the polygon adds its points, the line back to 0 0 and h, but no painting
         // operator of its own; the f* comes from StrokeAndFillPath.
         d.Polygon(kTriangle);
         d.EndPath();
         d.StrokeAndFillPath(false, true);
       },
       kFresh + "0 0 m 10 0 l 10 -10 l 0 0 l  h f* "},
      {"a fill in between does not join the path",
       [](Device& d) {
         d.BeginPath(qxsStroke);
         d.Polyline(kTriangle, false, true, true);
         // This goes out at once, ahead of the waiting path. Its q and Q keep the red from the
         // rest of the page, so pen and brush are still unwritten when the path is stroked. Unlike
         // Rectangle, FillRect takes a width and a height.
         d.FillRect(1, 1, 2, 2, 0xFF);
         d.EndPath();
         d.StrokeAndFillPath(true, false);
       },
       "q 1 0 0 rg 1 -1 2 -2 re f Q " + kFresh + "0 0 m 10 0 l 10 -10 l S "},
      {"an aborted path leaves nothing behind",
       [](Device& d) {
         d.BeginPath(qxsStroke);
         d.Polyline(kTriangle, false, true, true);
         // The collected points are written and ended with n, which paints nothing. The
         // StrokeAndFillPath after it finds no path and writes nothing.
         d.AbortPath();
         d.StrokeAndFillPath(true, false);
         d.Rectangle(0, 0, 1, 1);
       },
       "0 0 m 10 0 l 10 -10 l n " + kFresh + "0 0 1 -1 re b* "},
      {"a path that nobody ended",
       [](Device& d) {
         d.BeginPath(qxsStroke);
         d.Polyline(kTriangle, false, true, true);
         // Flushing drops the open path as AbortPath does, and the rectangle after it is painted
         // on its own instead of joining that path.
         d.PSFlushPending();
         d.Rectangle(0, 0, 1, 1);
       },
       "0 0 m 10 0 l 10 -10 l n " + kFresh + "0 0 1 -1 re b* "},
  };
  Check(cases);
}

// The pen decides whether to stroke, the brush whether to fill, and the fill mode whether the
// operator has a star. With neither pen nor brush the path must still end, with n. White counts as
// a fill unless a mode says otherwise.
TEST(Lines, PaintingFollowsPenBrushAndModes) {
  struct Paint {
    int32_t pen, brush;  // styles; 5 and 1 are none
    Colour colour;
    bool winding;
    TQXDevModes modes;
    std::string_view operators;
  };
  const Paint cases[] = {
      {0, 0, 0xFF, false, {}, "b* "},
      {0, 0, 0xFF, true, {}, "b "},
      {5, 0, 0xFF, false, {}, "f* "},
      {5, 0, 0xFF, true, {}, "f "},
      {0, 1, 0xFF, true, {}, "S "},
      {5, 1, 0xFF, true, {}, "n "},
      {0, 0, 0xFFFFFF, true, {}, "b "},
      {0, 0, 0xFFFFFF, true, {qxWhiteBrushIsTransparent}, "S "},
      {5, 0, 0xFF, true, {qxNeverFill}, "n "},
      {0, 0, 0xFF, true, {qxNeverFill}, "S "},
  };
  for (const Paint& c : cases) {
    std::string drawn = Drawn([&c](Device& d) {
      d.FDeviceModes = c.modes;
      d.SelectObject(d.CreatePen(c.pen, 1, 0));
      d.SelectObject(d.CreateBrushIndirect(c.brush, c.colour, 0));
      d.SetPolyFillMode(c.winding ? 2 : 1);
      d.Rectangle(0, 0, 1, 1);
    });
    // The operators before the rectangle differ with pen and brush, so the end alone is compared.
    // The leading "re " makes sure that the painting operator follows the rectangle directly.
    EXPECT_TRUE(drawn.ends_with("re " + std::string(c.operators))) << drawn;
  }
}

TEST(Lines, PensWriteWhatChanged) {
  // Starts with a space so that a width can be put before it: "2" + solid reads "2 w 1 J 10 M 1 j
  // [] 0 d ". The empty array is what turns earlier dashes off.
  const std::string solid = " w 1 J 10 M 1 j [] 0 d ";
  const Case cases[] = {
      {"dashes and back",
       [](Device& d) {
         d.SelectObject(d.CreatePen(1, 2, 0xFF));
         d.LineTo(1, 0);
         // The colour is the same, yet the new pen is written whole. The third line, drawn with an
         // unchanged pen, adds nothing but its path.
         d.SelectObject(d.CreatePen(0, 2, 0xFF));
         d.LineTo(2, 0);
         d.LineTo(3, 0);
       },
       "0 g 1 0 0 RG 2 w 0 J 10 M 1 j [14 4] 18 d 0 0 m 1 0 l S 1 0 0 RG 2" + solid +
           "1 0 m 2 0 l S 2 0 m 3 0 l S "},
      {"caps, joins and the miter limit",
       [](Device& d) {
         // The limit of 4 shows up with the mitered pen (0 j). The bevelled pen (2 j) is written
         // with 10 although nobody set the limit back.
         d.SetMiterLimit(4);
         d.SelectObject(d.CreatePen(0x12100, 3, 0));
         d.LineTo(1, 0);
         d.SelectObject(d.CreatePen(0x11200, 3, 0));
         d.LineTo(2, 0);
       },
       "0 g 0 G 3 w 2 J 4  M 0 j [] 0 d 0 0 m 1 0 l S 0 G 3 w 0 J 10 M 2 j [] 0 d 1 0 m 2 0 l S "},
      {"the dashes of a level end with it",
       [](Device& d) {
         int32_t pen = d.ExtCreatePen(7, 1, 0, std::vector<int32_t>{5, 3});
         d.LineTo(1, 0);
         d.SaveDC();
         d.SelectObject(pen);
         d.LineTo(2, 0);
         // Q brings back the solid pen, so the device must forget the dashes too: the next line
         // writes no pen, and selecting the dashed pen again writes all of it. The current
         // position is not restored, so that line starts at 2 0.
         d.RestoreDC(-1);
         d.LineTo(3, 0);
         d.SelectObject(pen);
         d.LineTo(4, 0);
       },
       kFresh + "0 0 m 1 0 l S q 0 G 1 w 1 J 10 M 1 j [5 3] 8 d 1 0 m 2 0 l S Q 2 0 m 3 0 l S " +
           "0 G 1 w 1 J 10 M 1 j [5 3] 8 d 3 0 m 4 0 l S "},
      {"dashes that make no line",
       [](Device& d) {
         // A dash array may not hold negative lengths or zeros alone, so these lengths give a
         // solid line.
         d.SelectObject(d.ExtCreatePen(7, 1, 0, std::vector<int32_t>{0, -4}));
         d.LineTo(1, 0);
       },
       "0 g 0 G 1" + solid + "0 0 m 1 0 l S "},
      {"pen and brush are written again after a text",
       [](Device& d) {
         d.LineTo(1, 0);
         d.PSEndGraphic();
         // Puts the device into the middle of a text by hand. The next line has to write ET before
         // its path, and then pen and brush again.
         d.FPSMode = qxsText;
         d.FBuffer->Append("BT ");
         d.LineTo(2, 0);
       },
       kFresh + "0 0 m 1 0 l S BT ET " + kFresh + "1 0 m 2 0 l S "},
  };
  Check(cases);
}

TEST(Lines, DashesKeepTheirSizeOnTheDevice) {
  struct Unit {
    int32_t style, extent;  // logical units on 100 of the device
    bool turned;
    std::string_view dashes;
  };
  // The number after each array is the sum of its lengths, such as 9 + 6 + 2 + 6 = 23, a full
  // period. At an extent of 1000 ten logical units make one of the device, so 15 and 30 there are
  // 1.5 and 3 on the device.
  const Unit cases[] = {
      {1, 100, false, "[14 4] 18 d "},    {2, 100, false, "[2 3] 5 d "},
      {3, 100, false, "[9 6 2 6] 23 d "}, {4, 100, false, "[12 3 2 3 2 3] 25 d "},
      {2, 1000, false, "[15 30] 45 d "},  {2, 1000, true, "[15 30] 45 d "},
      {2, 1, false, "[1 2] 3 d "},  // never nothing at all
  };
  for (const Unit& c : cases) {
    std::string drawn = Drawn([&c](Device& d) {
      d.SetMapMode(8);
      d.SetWindowExtEx(c.extent, c.extent);
      d.SetViewPortExtEx(100, 100);
      // Sine and cosine of 45 degrees. Such a turn keeps lengths, so the dashes must equal those
      // of the unturned case; a scale read from one matrix entry would be off by this factor.
      constexpr double kHalf = 0.70710678;
      if (c.turned) d.SetWorldTransform(kHalf, kHalf, -kHalf, kHalf, 0, 0);
      d.SelectObject(d.CreatePen(c.style, 1, 0));
      d.LineTo(10, 0);
    });
    EXPECT_NE(drawn.find(c.dashes), std::string::npos) << drawn;
  }
}

// The device behind a file draws patterns; here their selection is only noted.
class PatternDevice : public Device {
 public:
  // Writes its arguments as "<mode colour id > ", so the expected content shows both when a brush
  // is selected and with which values.
  void PSSelectBrush(TQXPDFDeviceWorkBuffer& buffer, int32_t mode, Colour color, int32_t id) override {
    buffer.Append("<");
    for (int64_t value : {int64_t(mode), int64_t(color), int64_t(id)}) buffer.AppendInt(value);
    buffer.Append("> ");
  }
};

TEST(Lines, BrushesAreComparedWhole) {
  // The override needs an object of this class, so the output is started and ended here instead of
  // through Drawn.
  PatternDevice device;
  std::string content;
  device.PSStartOutput(content);
  auto drawWith = [&device](int32_t brush) {
    device.SelectObject(brush);
    device.Rectangle(0, 0, 1, 1);
  };
  device.SelectObject(device.CreatePen(5, 0, 0));
  int32_t image = device.CreateBrushImage(3, 7);
  // Gets the state of the fresh context written first; the text compared below starts after it.
  // The pen of style 5 draws nothing, so the rectangles end in f* or n.
  device.Rectangle(0, 0, 1, 1);
  size_t from = static_cast<size_t>(device.FBuffer->Pos());
  drawWith(image);
  drawWith(image);
  drawWith(device.CreateBrushIndirect(0, 0xFF, 0));
  // This brush and the next share style and colour and differ in the last value alone, so both
  // must be written. Going back to plain red afterwards needs "1 0 0 rg" again, while a second
  // brush with equal values writes nothing.
  drawWith(device.CreateBrushIndirect(2, 0xFF, 1));
  drawWith(device.CreateBrushIndirect(2, 0xFF, 4));
  drawWith(device.CreateBrushIndirect(0, 0xFF, 0));
  drawWith(device.CreateBrushIndirect(0, 0xFF, 0));
  drawWith(image);
  drawWith(device.CreateBrushIndirect(1, 7, 0));
  EXPECT_EQ(device.FBuffer->Contents().substr(from),
            "<70000 7 3 > 0 0 1 -1 re f* 0 0 1 -1 re f* 1 0 0 rg 0 0 1 -1 re f* <1 255 0 > 0 0 1 -1 re f* "
            "<4 255 0 > 0 0 1 -1 re f* 1 0 0 rg 0 0 1 -1 re f* 0 0 1 -1 re f* <70000 7 3 > 0 0 1 -1 re f* "
            "<-1 0 0 > 0.027 0 0 rg 0 0 1 -1 re n ");
  device.PSEndOutput();
}

TEST(Lines, RasterOperationsFill) {
  const Case cases[] = {
      {"black", [](Device& d) { d.BitBlt(1, 2, 3, 4, 0x42); }, "q 0 g 1 -2 3 -4 re f Q "},
      {"white", [](Device& d) { d.BitBlt(1, 2, 3, 4, 0xFF0062); }, "q 1 g 1 -2 3 -4 re f Q "},
      {"white that is transparent",
       [](Device& d) {
         d.FDeviceModes.Add(qxWhiteBrushIsTransparent);
         d.BitBlt(1, 2, 3, 4, 0xFF0062);
         d.FillRect(1, 2, 3, 4, 0xFFFFFF);
       },
       ""},
      {"brush",
       [](Device& d) {
         d.SelectObject(d.CreateBrushIndirect(0, 0xFF00, 0));
         d.BitBlt(1, 2, 3, 4, 0xF00021);
         // Added between two equal calls: the one rectangle expected comes from the first, and the
         // mode silences the second.
         d.FDeviceModes.Add(qxNoBITBLTFillRect);
         d.BitBlt(1, 2, 3, 4, 0xF00021);
       },
       "q 0 1 0 rg 1 -2 3 -4 re f Q "},
      {"no brush",
       [](Device& d) {
         d.SelectObject(d.CreateBrushIndirect(1, 0xFFFFFF, 0));
         d.BitBlt(1, 2, 3, 4, 0xF00021);
       },
       ""},
      {"any other", [](Device& d) { d.BitBlt(1, 2, 3, 4, 0x5A0049); }, ""},
      {"the bars of a label page are ten times as fine",
       [](Device& d) {
         d.SetMapMode(8);
         // 33600 on 3360 is ten to one, so x 10, y 20, width 5 and height 100 become 1, -2, 0.5
         // and -10.
         d.SetWindowExtEx(33600, 47504);
         d.SetViewPortExtEx(3360, 4750);
         for (int32_t x : {10, 25}) {
           d.BitBlt(x, 20, 5, 100, 0x42);
           // Neither call may change the scale for the next bar: x 25 must still come out as 2.5.
           d.SetViewPortOrgEx(0, 0);
           d.FStack->NothingIsOK();
         }
       },
       "q 0 g 1 -2 0.5 -10 re f Q q 0 g 2.5 -2 0.5 -10 re f Q "},
      {"a picture that adds to the page",
       [](Device& d) { EXPECT_EQ(d.StretchDIBits(0, 0, 9, 9, 0, 0, 9, 9, {}, 0, 0xEE0086, false), 0); }, ""},
  };
  Check(cases);
}

}  // namespace
}  // namespace vexa
