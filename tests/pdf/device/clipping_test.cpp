// Clips, and the "q" levels that they live in.

#include <random>

#include "page_content.h"
#include "pdf/device/inside.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

using test::Drawn;
using test::ReadContent;
using Device = OpenPSDevice;

constexpr int32_t kPage = 842;
constexpr int32_t kAnd = 1, kUnite = 2, kExclude = 4, kReplace = 5;

// Left, bottom, right, top of a clip on the page.
std::vector<double> Box(const test::PageFigure& figure) {
  double left = 1e9, bottom = 1e9, right = -1e9, top = -1e9;
  for (PointF p : figure.points) {
    left = std::min(left, p.x);
    right = std::max(right, p.x);
    bottom = std::min(bottom, p.y);
    top = std::max(top, p.y);
  }
  return {std::round(left), std::round(bottom), std::round(right), std::round(top)};
}

TEST(Clipping, WritesItsOperators) {
  struct Case {
    const char* name;
    void (*draw)(Device&);
    std::string operators;
  };
  const Case cases[] = {
      {"a rectangle",
       [](Device& d) {
         d.SaveDC();
         d.SelectClipRGN(kAnd, 31, 42, 1, 2, {});
         d.RestoreDC(-1);
       },
       "q 1 -2 30 -40 re \nW\nn Q "},
      {"two rectangles are one clip",
       [](Device& d) {
         constexpr TQXRect rects[] = {{0, 0, 1, 1}, {5, 5, 6, 6}};
         d.SelectClipRGN(kReplace, 0, 0, 6, 6, rects);
       },
       "0 0 1 -1 re 5 -5 1 -1 re \nW\nn "},
      {"one clip after the other",
       [](Device& d) {
         constexpr TQXPoint points[] = {{0, 0}, {10, 0}, {10, 10}};
         d.SelectClipRGN(kReplace, 0, 0, 1, 1, {});
         d.SetWorldTransform(1, 0, 0, 1, 5, 0);
         d.BeginPath(qxsIntersectClip);
         d.Polyline(points, false, true, true);
         d.EndPath();
         d.SelectClipPath(kReplace);
         d.SelectClipRGN(kReplace, 2, 2, 3, 3, {});
       },
       "0 0 1 -1 re \nW\nn 0 g 0 G 0 w 1 J 10 M 1 j 1 0 0 1 5 0 cm "
       "Q q 1 0 0 1 5 0 cm 0 0 m 10 0 l 10 -10 l W* n "
       "Q q 1 0 0 1 5 0 cm 2 -2 1 -1 re \nW\nn "},
      {"all but a rectangle", [](Device& d) { d.SelectClipRGN(kExclude, 1, 2, 3, 4, {}); },
       "1 -2 2 -2 re -10000 -10000 20000 20000 re \nW*\nn "},
      {"no region", [](Device& d) { d.SelectClipRGN(0, 1, 2, 3, 4, {}); }, ""},
      {"from beyond the corner", [](Device& d) { d.IntersectClipRect(-10, -10, 100, 100); },
       "-10 10 110 -110 re \nW\nn "},
      {"without support",
       [](Device& d) {
         d.FDeviceModes.Remove(qxClipRectSupport);
         d.SelectClipRGN(kAnd, 1, 2, 3, 4, {});
       },
       ""},
  };
  for (const Case& c : cases) {
    std::string drawn = Drawn(c.draw);
    EXPECT_EQ(drawn, c.operators) << c.name;
    EXPECT_EQ(ReadContent(drawn).fault, "") << c.name;
  }
}

TEST(Clipping, PathsClipByTheFillRule) {
  struct Case {
    int32_t mode;
    bool winding, support;
    std::string_view end;
  };
  const Case cases[] = {
      {kAnd, false, true, "l W* n "},
      {kAnd, true, true, "l W n "},
      {kExclude, false, true, "l -10000 -10000 20000 20000 re W* n "},
      {kExclude, true, true, "l -10000 -10000 20000 20000 re W* n "},
      {kAnd, true, false, "l n "},
  };
  for (const Case& c : cases) {
    std::string drawn = Drawn([&c](Device& d) {
      constexpr TQXPoint points[] = {{0, 0}, {10, 0}, {10, 10}};
      d.FDeviceModes.Put(qxClipRectSupport, c.support);
      d.SetPolyFillMode(c.winding ? 2 : 1);
      d.SelectClipPath(c.mode);  // without a path it does nothing
      d.BeginPath(qxsIntersectClip);
      d.Polyline(points, false, true, true);
      d.EndPath();
      d.SelectClipPath(c.mode);
    });
    EXPECT_TRUE(drawn.ends_with(c.end)) << drawn;
    EXPECT_EQ(ReadContent(drawn).fault, "");
  }
}

TEST(Clipping, RegionsCountInUnitsOfTheDevice) {
  for (bool turned : {false, true}) {
    std::string drawn = Drawn(
        [turned](Device& d) {
          d.SetMapMode(8);
          d.SetWindowExtEx(1000, 1000);
          d.SetViewPortExtEx(100, 100);
          if (turned) d.SetWorldTransform(0, 1, -1, 0, 0, 0);
          constexpr TQXRect rects[] = {{10, 20, 40, 60}};
          d.SelectClipRGN(kReplace, 10, 20, 40, 60, rects);
          d.Rectangle(0, 0, 1, 1);
        },
        kPage);
    auto read = ReadContent(drawn);
    ASSERT_EQ(read.clips.size(), 1u);
    EXPECT_EQ(Box(read.clips[0]), (std::vector<double>{10, 842 - 60, 40, 842 - 20})) << drawn;
  }
}

// Hosts may ask that the matrix is always written anew; every level is then closed and opened again.
TEST(Clipping, SurvivesWhenTheMatrixIsWrittenAnew) {
  auto draw = [](Device& d) {
    d.FDeviceModes.Add(qxDontStackWorldModifications);
    d.SaveDC();
    d.SelectClipRGN(kAnd, 10, 20, 110, 120, {});
    d.SaveDC();
    constexpr TQXRect rects[] = {{0, 0, 50, 200}, {60, 0, 70, 200}};
    d.SelectClipRGN(kAnd, 0, 0, 70, 200, rects);
    d.SetWorldTransform(2, 0, 0, 2, 0, 0);
    d.Rectangle(0, 0, 50, 50);
  };
  auto inner = ReadContent(Drawn(draw, kPage));
  EXPECT_EQ(inner.fault, "");
  ASSERT_EQ(inner.clips.size(), 2u);
  EXPECT_EQ(Box(inner.clips[0]), (std::vector<double>{10, 842 - 120, 110, 842 - 20}));
  EXPECT_EQ(Box(inner.clips[1]), (std::vector<double>{0, 842 - 200, 70, 842}));
  EXPECT_EQ(Box(inner.figures[0]), (std::vector<double>{0, 842 - 100, 100, 842}));

  auto outer = ReadContent(Drawn(
      [&](Device& d) {
        draw(d);
        d.RestoreDC(-1);
        d.Rectangle(0, 0, 50, 50);
      },
      kPage));
  ASSERT_EQ(outer.clips.size(), 1u) << "a level's clip ends with it, the one below stays";
  EXPECT_EQ(Box(outer.clips[0]), (std::vector<double>{10, 842 - 120, 110, 842 - 20}));

  auto replaced = ReadContent(Drawn(
      [&](Device& d) {
        draw(d);
        d.SetWorldTransform(1, 0, 0, 1, 0, 0);
        d.SelectClipRGN(kReplace, 1, 2, 3, 4, {});
        d.Rectangle(0, 0, 50, 50);
      },
      kPage));
  ASSERT_EQ(replaced.clips.size(), 1u);
  EXPECT_EQ(Box(replaced.clips[0]), (std::vector<double>{1, 842 - 4, 3, 842 - 2}));

  auto many = ReadContent(Drawn([](Device& d) {
    d.FDeviceModes.Add(qxDontStackWorldModifications);
    std::vector<TQXRect> rects;
    for (int32_t i = 0; i < 20; ++i) rects.push_back({i, 0, i + 1, 1});
    d.SelectClipRGN(kAnd, 0, 0, 20, 1, rects);
    d.SetWorldTransform(2, 0, 0, 2, 0, 0);
    d.Rectangle(0, 0, 50, 50);
  }));
  ASSERT_EQ(many.clips.size(), 1u);
  EXPECT_EQ(many.clips[0].points.size(), 80u);
}

// The clip of the context can grow again, on any level, and comes back with the level that had it.
TEST(Clipping, GrowsInsideSavedLevels) {
  struct Case {
    const char* name;
    int32_t mode;
    std::vector<double> inner;  // of all that the last figure is clipped to
  };
  const Case cases[] = {{"replaced", kReplace, {50, 842 - 80, 80, 842 - 50}},
                        {"united", kUnite, {10, 842 - 80, 80, 842 - 10}}};
  for (const Case& c : cases) {
    for (bool restored : {false, true}) {
      auto read = ReadContent(Drawn(
          [&](Device& d) {
            d.SelectClipRGN(kReplace, 10, 10, 30, 30, {});
            d.SaveDC();
            d.SaveDC();
            d.SelectClipRGN(c.mode, 50, 50, 80, 80, {});
            if (restored) d.RestoreDC(-2);
            d.Rectangle(0, 0, 100, 100);
          },
          kPage));
      EXPECT_EQ(read.fault, "") << c.name;
      ASSERT_EQ(read.clips.size(), 1u) << c.name;
      EXPECT_EQ(Box(read.clips[0]), restored ? (std::vector<double>{10, 842 - 30, 30, 842 - 10}) : c.inner)
          << c.name;
    }
  }
}

TEST(Clipping, ManyStepsAreTakenAwayAgain) {
  const std::string content = Drawn([](Device& d) {
    for (int32_t i = 0; i < 200'000; ++i) d.SelectClipRGN(kAnd, i % 2, 0, 9, 9, {});
    d.PSReleaseClip();
  });
  const size_t lastClip = content.rfind("\nW\nn ");
  ASSERT_NE(lastClip, std::string::npos);
  EXPECT_EQ(content.substr(lastClip), "\nW\nn Q q ");
}

// Whatever a drawing saves, restores and leaves open, its content is well formed and its figures stay in
// place.
TEST(Clipping, LevelsAreAlwaysBalanced) {
  std::mt19937 random(1);
  auto upTo = [&random](int32_t limit) {
    return static_cast<int32_t>(random() % static_cast<uint32_t>(limit));
  };
  for (int drawing = 0; drawing < 400; ++drawing) {
    bool anew = drawing % 2;
    PointF last;
    std::string content = Drawn(
        [&](Device& d) {
          if (anew) d.FDeviceModes.Add(qxDontStackWorldModifications);
          for (int call = 0; call < 40; ++call) {
            switch (upTo(12)) {
              case 0:
              case 1: d.SaveDC(); break;
              case 2: d.RestoreDC(-1); break;
              case 3: d.RestoreDC(1 - upTo(5)); break;
              case 4: d.PSSaveState(); break;
              case 5: d.PSRestoreState(); break;
              case 6: d.SelectClipRGN(1 + upTo(5), upTo(100), upTo(100), upTo(100), upTo(100), {}); break;
              case 7: d.SetWorldTransform(1 + upTo(3), upTo(2), 0, 1 + upTo(3), upTo(50), upTo(50)); break;
              case 8:
                d.BeginPath(qxsStroke);
                if (upTo(2)) d.Rectangle(0, 0, 5, 5);
                if (upTo(2)) d.SaveDC();
                if (upTo(2)) d.SelectObject(d.CreatePen(upTo(6), upTo(5), 0));
                if (upTo(2)) d.LineTo(10, 10);
                if (upTo(2)) d.EndPath();
                if (upTo(2)) d.AbortPath();
                break;
              case 9: d.StrokeAndFillPath(true, upTo(2)); break;
              case 10: d.SelectClipPath(1 + upTo(5)); break;
              case 11: d.SetMapMode(1 + upTo(8)); break;
            }
            if (d.fPathLevel > 0) d.AbortPath();  // the matrix must not change inside a path
          }
          d.SelectObject(d.CreatePen(0, 1, 0));
          d.MoveToEx(7, 9);
          d.LineTo(8, 9);
          TQXPoint onPage = d.PointToDevice(7, 9);
          last = {double(onPage.x), double(kPage - onPage.y)};
        },
        kPage);
    auto read = ReadContent(content);
    ASSERT_EQ(read.fault, "") << content;
    ASSERT_FALSE(read.figures.empty());
    ASSERT_NEAR(read.figures.back().points[0].x, last.x, 1) << content;
    ASSERT_NEAR(read.figures.back().points[0].y, last.y, 1) << content;
  }
}

TEST(Clipping, OutputOpensAndClosesOnce) {
  Device device;
  EXPECT_THROW(device.PSEndOutput(), Error);
  EXPECT_THROW(device.LineTo(1, 1), Error);
  device.SaveDC();
  device.RestoreDC(-1);
  std::string first, second;
  device.PSStartOutput(first);
  EXPECT_THROW(device.PSStartOutput(second), Error);
  device.SaveDC();
  device.InitDC();
  EXPECT_EQ(first, "q q Q Q ");
  device.PSEndOutput();
  EXPECT_EQ(first, "q q Q Q q Q ");
  device.PSStartOutput(second);
  device.Rectangle(0, 0, 1, 1);
  device.PSEndOutput();
  EXPECT_EQ(second, "q 0 g 0 G 0 w 1 J 10 M 1 j 0 0 1 -1 re b* Q ")
      << "a new stream starts without pen and brush";
}

}  // namespace
}  // namespace vexa
