// Every way to draw, on one page, as a viewer shows it.

#include <gtest/gtest.h>

#include <cmath>

#include "pdf/device/pdf_device.h"
#include "support/pdf_readers.h"

namespace vexa {
namespace {

// Draws a table of small pictures on one PDF page, renders the page and compares its pixels with
// the colours expected there. An entry of kDrawings pairs a function that draws with probes of its
// result; the test gives it a field of its own between SaveDC and RestoreDC, so that no clip, mode
// or pen reaches the next one. Colours go in as 0xBBGGRR and are read back as 0xRRGGBB: kBlue is
// 0xFF0000 here and 0x0000FF in a probe. A drawing without probes is judged by the share of its
// field that has ink.
constexpr Colour kRed = 0x0000FF, kGreen = 0x00FF00, kBlue = 0xFF0000;  // as drawn
constexpr uint32_t kWhite = 0xFFFFFF;

// A point of a drawing and its colour there, 0xRRGGBB.
struct Probe {
  int x, y;
  uint32_t colour;
};

// Each has a field of 100 x 100 points, a fresh context with its origin there, and a red brush.
struct Drawing {
  const char* name;
  void (*draw)(TQXGenericPSDevice&);
  std::vector<Probe> probes;
};

void Brush(TQXGenericPSDevice& d, Colour colour) {
  d.SelectObject(d.CreateBrushIndirect(0, colour, 0));
}
void Pen(TQXGenericPSDevice& d, int32_t style, int32_t width, Colour colour) {
  d.SelectObject(d.CreatePen(style, width, colour));
}
// The edges skip a corner each time, so they cross and wind twice around the middle. Mode 1 leaves
// that middle empty and mode 2 fills it, which the probe at 50, 50 tells apart.
void Star(TQXGenericPSDevice& d, int32_t fillMode) {
  d.SetPolyFillMode(fillMode);
  d.Polygon(std::vector<TQXPoint>{{50, 5}, {77, 88}, {6, 37}, {94, 37}, {23, 88}});
}
void Triangle(TQXGenericPSDevice& d) {
  // The path is left ready for SelectClipPath. At y 50 the triangle reaches from x 25 to 75, so
  // 50, 50 is inside; at y 30 it begins at x 35, so 10, 30 is outside.
  d.BeginPath(qxsIntersectClip);
  d.Polygon(std::vector<TQXPoint>{{0, 100}, {50, 0}, {100, 100}});
  d.EndPath();
}
// Half an inch to the right and half an inch up, in units of the mode.
void UpwardSquare(TQXGenericPSDevice& d, int32_t mode, int32_t unitsPerInch) {
  d.SetMapMode(mode);
  // Half an inch is 36 points. With the origin at the lower edge the square covers x 0 to 36 and y
  // 64 to 100 of the field, so 18, 82 is its middle and 18, 60 lies above it.
  d.Rectangle(0, 0, unitsPerInch / 2, unitsPerInch / 2);
}

const Drawing kDrawings[] = {
    {"rectangle",
     [](TQXGenericPSDevice& d) {
       Pen(d, 0, 10, kBlue);
       d.Rectangle(10, 20, 90, 80);
     },
     {{50, 50, 0xFF0000}, {10, 50, 0x0000FF}, {50, 17, 0x0000FF}, {50, 10, kWhite}, {96, 50, kWhite}}},
    {"ellipse",
     [](TQXGenericPSDevice& d) { d.Ellipse(0, 20, 101, 81, true); },
     {{50, 25, 0xFF0000}, {4, 50, 0xFF0000}, {8, 28, kWhite}, {92, 72, kWhite}}},
    {"rounded rectangle",
     [](TQXGenericPSDevice& d) { d.RoundRect(0, 0, 100, 100, 80, 80); },
     {{50, 3, 0xFF0000}, {3, 50, 0xFF0000}, {4, 4, kWhite}, {95, 95, kWhite}}},
    {"pie",
     [](TQXGenericPSDevice& d) { d.Pie(0, 0, 101, 101, 100, 50, 50, 0); },
     {{70, 30, 0xFF0000}, {30, 30, kWhite}, {70, 70, kWhite}}},
    {"chord",
     [](TQXGenericPSDevice& d) { d.Chord(0, 0, 101, 101, 100, 50, 50, 0); },
     {{80, 20, 0xFF0000}, {60, 40, kWhite}}},
    {"star, every other field",
     [](TQXGenericPSDevice& d) { Star(d, 1); },
     {{50, 50, kWhite}, {50, 20, 0xFF0000}}},
    {"star, whole", [](TQXGenericPSDevice& d) { Star(d, 2); }, {{50, 50, 0xFF0000}, {50, 20, 0xFF0000}}},
    {"thick lines with square and flat ends",
     [](TQXGenericPSDevice& d) {
       for (int32_t cap : {0x100, 0x200}) {
         // 0x10000 makes the pen geometric. The square cap 0x100 adds half the width, so the first
         // line covers x 10 to 90; the flat cap 0x200 stops at 20 and 80, hence white at 13 and
         // 87.
         Pen(d, 0x10000 | cap, 20, kGreen);
         d.MoveToEx(20, cap == 0x100 ? 20 : 60);
         d.LineTo(80, cap == 0x100 ? 20 : 60);
       }
     },
     {{13, 13, 0x00FF00}, {87, 27, 0x00FF00}, {50, 60, 0x00FF00}, {13, 60, kWhite}, {87, 60, kWhite}}},
    {"curve",
     [](TQXGenericPSDevice& d) {
       Pen(d, 0, 6, kBlue);
       d.PolyBezier(std::vector<TQXPoint>{{0, 90}, {0, 10}, {100, 10}, {100, 90}}, false);
     },
     {{50, 30, 0x0000FF}, {50, 50, kWhite}}},
    {"path painted with what was chosen after it",
     [](TQXGenericPSDevice& d) {
       d.BeginPath(qxsStrokeAndFill);
       d.MoveToEx(0, 50);
       d.LineTo(100, 50);
       d.Arc(0, 0, 101, 101, 100, 50, 0, 50, true);
       d.CloseFigure();
       d.EndPath();
       Brush(d, kGreen);
       d.StrokeAndFillPath(true, true);
     },
     {{50, 20, 0x00FF00}, {50, 60, kWhite}}},
    {"clip to a rectangle",
     [](TQXGenericPSDevice& d) {
       d.SelectClipRGN(1, 20, 20, 50, 80, {});
       d.Rectangle(0, 0, 100, 100);
     },
     {{30, 50, 0xFF0000}, {10, 50, kWhite}, {60, 50, kWhite}}},
    {"clip to a path",
     [](TQXGenericPSDevice& d) {
       Triangle(d);
       d.SelectClipPath(1);
       d.Rectangle(0, 0, 100, 100);
     },
     {{50, 50, 0xFF0000}, {10, 30, kWhite}}},
    {"clip to the outside of a path",
     [](TQXGenericPSDevice& d) {
       Triangle(d);
       d.SelectClipPath(4);
       d.Rectangle(0, 0, 100, 100);
     },
     {{50, 50, kWhite}, {10, 30, 0xFF0000}}},
    {"a clip replaced",
     [](TQXGenericPSDevice& d) {
       d.SelectClipRGN(5, 0, 0, 10, 10, {});
       // Mode 5 replaces the clip. The two squares don't overlap, so an intersection would leave
       // nothing at 75, 75.
       d.SelectClipRGN(5, 50, 50, 100, 100, {});
       d.Rectangle(0, 0, 100, 100);
     },
     {{5, 5, kWhite}, {75, 75, 0xFF0000}}},
    {"turned",
     [](TQXGenericPSDevice& d) {
       // An eighth of a turn makes the square a diamond with its corners near 50, 0 and 99, 50 and
       // 50, 99 and 0, 50, so the corners of the field stay white.
       d.ModifyWorldTransform({0.70710678f, 0.70710678f, -0.70710678f, 0.70710678f, 50, 0}, 2);
       d.Rectangle(0, 0, 70, 70);
     },
     {{50, 50, 0xFF0000}, {10, 50, 0xFF0000}, {10, 10, kWhite}, {90, 90, kWhite}}},
    {"0.1 mm",
     [](TQXGenericPSDevice& d) { UpwardSquare(d, 2, 254); },
     {{18, 82, 0xFF0000}, {40, 82, kWhite}}},
    {"0.01 mm",
     [](TQXGenericPSDevice& d) { UpwardSquare(d, 3, 2540); },
     {{18, 82, 0xFF0000}, {18, 60, kWhite}}},
    {"1/1440 inch",
     [](TQXGenericPSDevice& d) { UpwardSquare(d, 6, 1440); },
     {{18, 82, 0xFF0000}, {40, 82, kWhite}}},
    {"anisotropic, upward",
     [](TQXGenericPSDevice& d) {
       d.SetMapMode(8);
       d.SetWindowExtEx(1000, 1000);
       // 500 units become 500 * 100 / 1000 = 50 points to the right and 500 * 50 / 1000 = 25 up,
       // so the rectangle lies between y 75 and 100.
       d.SetViewPortExtEx(100, -50);
       d.Rectangle(0, 0, 500, 500);
     },
     {{25, 90, 0xFF0000}, {25, 70, kWhite}, {60, 90, kWhite}}},
    {"fills and pixels",
     [](TQXGenericPSDevice& d) {
       d.FillRect(0, 0, 40, 40, kGreen);
       d.BitBlt(50, 0, 40, 40, 0x42);
       // 0xF00021 copies the selected brush, which is still red after the green FillRect; 0x42
       // above is plain black and needs no brush.
       d.BitBlt(0, 50, 40, 40, 0xF00021);
       for (int32_t i = 0; i < 100; ++i) d.SetPixelV(50 + i % 10, 50 + i / 10, kBlue);
     },
     {{20, 20, 0x00FF00}, {70, 20, 0x000000}, {20, 70, 0xFF0000}, {55, 55, 0x0000FF}, {65, 55, kWhite}}},
    {"hatched",
     [](TQXGenericPSDevice& d) {
       d.SelectObject(d.CreateBrushIndirect(2, kRed, 4));
       d.Rectangle(0, 0, 100, 100);
     },
     {}},
    {"dashed",
     [](TQXGenericPSDevice& d) {
       Pen(d, 0x10201, 10, kBlue);
       for (int32_t y = 10; y < 100; y += 20) {
         d.MoveToEx(0, y);
         d.LineTo(100, y);
       }
     },
     {}},
};

TEST(DrawingPage, ShowsEveryWayToDraw) {
  constexpr int kField = 110, kColumns = 5, kWidth = 600, kHeight = 842;
  TQXPDFDevice pdf;
  ASSERT_TRUE(pdf.BeginDoc(kWidth, kHeight, 72));
  pdf.StartPage(kWidth, kHeight);
  auto corner = [](size_t field) {
    return TQXPoint{static_cast<int32_t>(field) % kColumns * kField + 10,
                    static_cast<int32_t>(field) / kColumns * kField + 10};
  };
  for (size_t i = 0; i < std::size(kDrawings); ++i) {
    pdf.SaveDC();
    // Modes that count upward start at the lower edge.
    std::string_view name = kDrawings[i].name;
    // The end of a name decides where the origin is. An upward drawing whose name ends otherwise
    // would leave its field at the top.
    bool upward = name.ends_with("mm") || name.ends_with("inch") || name.ends_with("upward");
    pdf.SetViewPortOrgEx(corner(i).x, corner(i).y + (upward ? 100 : 0));
    // Pen style 5 draws nothing, so shapes that choose no pen have no outline that could reach a
    // probe.
    Pen(pdf, 5, 0, 0);
    Brush(pdf, kRed);
    kDrawings[i].draw(pdf);
    pdf.RestoreDC(-1);
  }
  pdf.EndPage();
  pdf.EndDoc();
  TMemoryStream file;
  pdf.WriteToStream(file);

  EXPECT_EQ(test::CheckPdf(file.Bytes()), "");
  test::RenderedPage page = test::RenderPdf(file.Bytes());
  ASSERT_EQ(page.width, kWidth);
  for (size_t i = 0; i < std::size(kDrawings); ++i) {
    TQXPoint at = corner(i);
    for (const Probe& probe : kDrawings[i].probes) {
      EXPECT_EQ(page.At(at.x + probe.x, at.y + probe.y), probe.colour)
          << kDrawings[i].name << " at " << probe.x << ", " << probe.y;
    }
    double ink = page.Ink(at.x, at.y, at.x + 100, at.y + 100);
    // Hatches and dashes have no probes, so the share of ink has to lie between a tenth and six
    // tenths.
    if (kDrawings[i].probes.empty()) {
      EXPECT_TRUE(ink > 0.1 && ink < 0.6) << kDrawings[i].name << " covers " << ink;
    }
  }
}

}  // namespace
}  // namespace vexa
