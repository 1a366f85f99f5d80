// Arcs and what is made of them, judged by where their curves run on the page.

#include <cmath>
#include <numbers>

#include "page_content.h"
#include "pdf/device/inside.h"

namespace vexa {
namespace {

using test::Drawn;
using test::PageFigure;
using test::ReadContent;
using Device = OpenPSDevice;

PageFigure Figure(const std::string& content) {
  auto read = ReadContent(content);
  EXPECT_EQ(read.fault, "");
  return read.figures.empty() ? PageFigure() : read.figures[0];
}

int Curves(const PageFigure& figure) {
  return static_cast<int>(std::count(figure.segments.begin(), figure.segments.end(), "c"));
}

// Degrees the curves turn around a centre, counterclockwise on the page.
double Turn(const PageFigure& figure, PointF centre) {
  double sum = 0;
  size_t at = 0;
  for (const std::string& segment : figure.segments) {
    if (segment == "c") {
      for (size_t i = at; i < at + 3; ++i) {
        PointF a = figure.points[i - 1], b = figure.points[i];
        double ax = a.x - centre.x, ay = a.y - centre.y, bx = b.x - centre.x, by = b.y - centre.y;
        sum += std::atan2(ax * by - ay * bx, ax * bx + ay * by);
      }
      at += 3;
    } else if (segment != "h") {
      ++at;
    }
  }
  return sum * 180 / std::numbers::pi;
}

void ExpectNear(PointF point, double x, double y, const char* what) {
  EXPECT_NEAR(point.x, x, 1.1) << what;  // arcs end on whole units
  EXPECT_NEAR(point.y, y, 1.1) << what;
}

TEST(Curves, EllipsesTouchTheirBox) {
  PageFigure ellipse = Figure(Drawn([](Device& d) { d.Ellipse(0, 0, 101, 51, true); }));
  EXPECT_EQ(ellipse.paint, "b*");
  EXPECT_EQ(ellipse.segments, (std::vector<std::string>{"m", "c", "c", "c", "c", "h"}));
  EXPECT_NEAR(ellipse.points[0].x, 100.501, 1e-6);
  EXPECT_NEAR(ellipse.points[0].y, -25.499, 1e-6);
  EXPECT_NEAR(ellipse.points[3].y, -0.499, 1e-6);
  EXPECT_NEAR(Turn(ellipse, {50.5, -25.5}), 360, 0.01);
  // Halfway along a curve the ellipse is as far from its centre as it should be.
  PointF p[4] = {ellipse.points[0], ellipse.points[1], ellipse.points[2], ellipse.points[3]};
  double x = (p[0].x + 3 * p[1].x + 3 * p[2].x + p[3].x) / 8 - 50.5;
  double y = (p[0].y + 3 * p[1].y + 3 * p[2].y + p[3].y) / 8 + 25.5;
  EXPECT_NEAR(std::hypot(x / 50, y / 25), 1, 0.001);

  EXPECT_EQ(Figure(Drawn([](Device& d) { d.Ellipse(0, 0, 9, 9, false); })).paint, "S");
  EXPECT_EQ(Curves(Figure(Drawn([](Device& d) { d.Ellipse(5, 5, 5, 5, true); }))), 4) << "an empty box";
}

// A small picture is shown large, so each of its units covers many dots.
TEST(Curves, CoarseUnitsKeepTheirShapes) {
  constexpr double kUnit = 30;
  const auto drawn = [](void (*draw)(Device & d)) {
    return Figure(Drawn([&](Device& d) {
      d.SetWorldTransform(kUnit, 0, 0, kUnit, 0, 0);
      draw(d);
    }));
  };
  for (const PageFigure& circle : {drawn([](Device& d) { d.Ellipse(1, 1, 4, 4, true); }),
                                   drawn([](Device& d) { d.Arc(1, 1, 4, 4, 4, 2, 2, 1, false); }),
                                   drawn([](Device& d) { d.Chord(1, 1, 4, 4, 4, 2, 2, 1); })}) {
    ASSERT_GE(circle.points.size(), 4u);
    for (size_t i = 0; i < circle.points.size(); i += 3)
      EXPECT_NEAR(std::hypot(circle.points[i].x - 2.5 * kUnit, circle.points[i].y + 2.5 * kUnit), 1.5 * kUnit,
                  0.6);
  }
  const PageFigure box = drawn([](Device& d) { d.RoundRect(1, 1, 4, 4, 2, 2); });
  ASSERT_FALSE(box.points.empty());
  EXPECT_NEAR(box.points[0].x, 2 * kUnit, 0.1) << "where its corner ends";
}

// Whole points would give a small pie dents; finer units are as good as fractions, and shorter.
TEST(Curves, ArcsOfPointsAreRound) {
  for (const double unit : {1.0, 0.1}) {
    const PageFigure arc = Figure(Drawn([&](Device& d) {
      d.SetWorldTransform(unit, 0, 0, unit, 0, 0);
      d.Arc(0, 0, 12, 12, 12, 6, 3, 0, false);
    }));
    ASSERT_GE(arc.points.size(), 4u);
    double off = 0;
    for (size_t i = 0; i < arc.points.size(); i += 3)
      off = std::max(off, std::abs(std::hypot(arc.points[i].x / unit - 6, arc.points[i].y / unit + 6) - 5.5));
    EXPECT_EQ(off < 0.01, unit == 1) << off;
  }
}

TEST(Curves, ArcsRunFromStartToEnd) {
  struct Case {
    const char* name;
    int32_t mode, direction;
    TQXPoint start, end;  // around (100, 100), 50 away
    int curves;
    double turn;  // on the page
  };
  const Case cases[] = {
      {"a quarter up", 1, 1, {150, 100}, {100, 50}, 3, 90},
      {"the rest of it", 1, 2, {150, 100}, {100, 50}, 3, -270},
      {"an eighth", 1, 1, {150, 100}, {135, 65}, 1, 45},
      {"whole", 1, 1, {150, 100}, {150, 100}, 3, 360},
      {"whole, clockwise", 1, 2, {150, 100}, {150, 100}, 3, -360},
      {"half", 1, 1, {100, 50}, {100, 150}, 3, 180},
      {"units that count upward turn it over", 3, 1, {150, 100}, {100, 150}, 3, -270},
      {"and back", 3, 2, {150, 100}, {100, 150}, 3, 90},
  };
  for (const Case& c : cases) {
    bool up = c.mode == 3;
    auto draw = [&c](Device& d, bool to) {
      d.SetMapMode(c.mode);
      d.FStack->FDeviceWorld = TQXXFORM();
      d.SetArcDirection(c.direction);
      d.MoveToEx(100, 100);
      d.Arc(49, 49, 151, 151, c.start.x, c.start.y, c.end.x, c.end.y, to);
    };
    PageFigure arc = Figure(Drawn([&](Device& d) { draw(d, false); }));
    double y = up ? 1 : -1;
    EXPECT_EQ(arc.paint, "S") << c.name;
    EXPECT_EQ(Curves(arc), c.curves) << c.name;
    ExpectNear(arc.points.front(), c.start.x, c.start.y * y, c.name);
    ExpectNear(arc.points.back(), c.end.x, c.end.y * y, c.name);
    EXPECT_NEAR(Turn(arc, {100, 100 * y}), c.turn, 2) << c.name;

    // From the current position, which moves to the end.
    TQXPoint after;
    PageFigure to = Figure(Drawn([&](Device& d) {
      draw(d, true);
      d.MoveToEx(0, 0, &after);
    }));
    ExpectNear(to.points.front(), 100, 100 * y, c.name);
    ExpectNear({double(after.x), double(after.y)}, c.end.x, c.end.y, c.name);
  }
}

TEST(Curves, ArcsContinueAPath) {
  PageFigure shape = Figure(Drawn([](Device& d) {
    d.BeginPath(qxsStrokeAndFill);
    d.MoveToEx(100, 100);
    d.LineTo(150, 100);
    d.Arc(49, 49, 151, 151, 150, 100, 100, 50, true);
    d.LineTo(100, 100);
    d.AngleArc(100, 100, 20, 0, 90);
    d.LineTo(90, 90);
    d.CloseFigure();
    d.EndPath();
    d.StrokeAndFillPath(true, true);
  }));
  EXPECT_EQ(std::count(shape.segments.begin(), shape.segments.end(), "m"), 1) << "one figure to fill";

  std::string moved = Drawn([](Device& d) {
    d.SetRop2(11);
    d.Arc(49, 49, 151, 151, 150, 100, 100, 50, true);
    d.SetRop2(13);
    d.LineTo(0, 0);
  });
  ExpectNear(Figure(moved).points.front(), 100, -50, "a pen that draws nothing still moves");
}

TEST(Curves, AngleArcsTurnAsTold) {
  struct Case {
    float start, sweep;
    int curves;
    PointF end;
    double turn;
  };
  const Case cases[] = {
      {0, 100, 2, {91, -51}, 100},   {0, -90, 1, {100, -150}, -90},  {90, 180, 2, {100, -150}, 180},
      {0, 360, 4, {150, -100}, 360}, {0, 1e9f, 4, {150, -100}, 360}, {-3600, 90, 1, {100, -50}, 90},
  };
  for (const Case& c : cases) {
    PageFigure arc = Figure(Drawn([&c](Device& d) { d.AngleArc(100, 100, 50, c.start, c.sweep); }));
    EXPECT_EQ(Curves(arc), c.curves) << c.sweep;
    ExpectNear(arc.points.back(), c.end.x, c.end.y, "end");
    EXPECT_NEAR(Turn(arc, {100, -100}), c.turn, 2) << c.sweep;
    EXPECT_EQ(arc.points.front(), PointF()) << "joined to the current position";
  }
  constexpr float kInfinite = std::numeric_limits<float>::infinity();
  for (auto [start, sweep] :
       {std::pair{0.f, 0.f}, {0.f, std::nanf("")}, {kInfinite, 90.f}, {0.f, -kInfinite}})
    EXPECT_EQ(Drawn([=](Device& d) { d.AngleArc(1, 1, 5, start, sweep); }), "");
}

TEST(Curves, PiesAndChordsAreClosed) {
  PageFigure pie = Figure(Drawn([](Device& d) { d.Pie(49, 49, 151, 151, 150, 100, 100, 50); }));
  EXPECT_EQ(pie.paint, "b*");
  EXPECT_EQ(pie.points.front(), (PointF{100, -100}));
  EXPECT_EQ(pie.points.back(), (PointF{100, -100}));
  EXPECT_NEAR(Turn(pie, {100, -100}), 90, 2);

  PageFigure chord = Figure(Drawn([](Device& d) { d.Chord(49, 49, 151, 151, 150, 100, 100, 50); }));
  EXPECT_EQ(chord.paint, "b*");
  EXPECT_EQ(chord.segments, (std::vector<std::string>{"m", "c", "c", "c", "h"}));
  ExpectNear(chord.points.front(), 150, -100, "start");
  ExpectNear(chord.points.back(), 100, -50, "end");
}

TEST(Curves, RoundedCornersStayInside) {
  const std::string corners =
      "10 0 m 90 0 l 95 0 100 -5 100 -10 c 100 -50 l 100 -55 95 -60 90 -60 c 10 -60 l 5 -60 0 -55 0 -50 c "
      "0 -10 l 0 -5 5 0 10 0 c b* ";
  const TQXRect boxes[] = {{0, 0, 100, 60}, {100, 60, 0, 0}};
  for (const TQXRect& box : boxes) {
    std::string drawn =
        Drawn([&](Device& d) { d.RoundRect(box.left, box.top, box.right, box.bottom, 20, 20); });
    EXPECT_TRUE(drawn.ends_with(corners)) << drawn;
  }
  PageFigure full = Figure(Drawn([](Device& d) { d.RoundRect(0, 0, 100, 60, 900, 900); }));
  for (PointF point : full.points) {
    EXPECT_TRUE(point.x >= 0 && point.x <= 100 && point.y <= 0 && point.y >= -60)
        << point.x << " " << point.y;
  }
}

}  // namespace
}  // namespace vexa
