// Metafiles on the page: where they land, what their records draw, and what damaged ones leave.

#include "page_content.h"
#include "pdf/device/inside.h"
#include "platform/runtime/error.h"
#include "recorded.h"

namespace vexa {
namespace {

using test::Drawn;
using test::ReadContent;
using test::Recorded;
using Device = OpenPSDevice;

constexpr int32_t kPlayedHeight = 842;

// Left, top, right, bottom of the last figure in points from the top of the page.
std::vector<double> LastBox(const std::string& content) {
  auto read = ReadContent(content);
  EXPECT_EQ(read.fault, "") << content;
  if (read.figures.empty()) return {};
  double left = 1e9, bottom = 1e9, right = -1e9, top = -1e9;
  for (PointF p : read.figures.back().points) {
    left = std::min(left, p.x);
    right = std::max(right, p.x);
    bottom = std::min(bottom, p.y);
    top = std::max(top, p.y);
  }
  auto tenth = [](double value) { return std::round(value * 10) / 10; };
  return {tenth(left), tenth(kPlayedHeight - top), tenth(right), tenth(kPlayedHeight - bottom)};
}

std::string Played(const std::vector<uint8_t>& metafile, int32_t x = 0, int32_t y = 0, int32_t w = 0,
                   int32_t h = 0) {
  return Drawn(
      [&](Device& device) { device.PlayEnhMetaFile(metafile, CommandTrust::All, x, y, w, h, false, 0, 0); },
      kPlayedHeight);
}

template <class T>
void Put(std::vector<uint8_t>& bytes, size_t at, T value) {
  std::memcpy(bytes.data() + at, &value, sizeof value);
}

TEST(MetafilePlayer, FrameFillsTheTarget) {
  struct Case {
    const char* name;
    TQXRect frame, bounds;  // 0.01 mm and pixels
    TQXSize pixels, millimeters;
    TQXRect target;           // x, y, width, height
    std::vector<double> box;  // of a rectangle from (96, 192) to (192, 288)
  };
  const TQXRect page{0, 0, 21000, 29700}, pageBounds{0, 0, 792, 1121};
  const TQXSize screen{1920, 1440}, screenSize{508, 381};
  const Case cases[] = {
      {"its own size", page, pageBounds, screen, screenSize, {}, {72, 144, 144, 216}},
      {"its own size at a place", page, pageBounds, screen, screenSize, {10, 20, 0, 0}, {82, 164, 154, 236}},
      {"half as large", page, pageBounds, screen, screenSize, {10, 20, 298, 421}, {46, 92, 82.1, 128}},
      {"a frame away from the corner",
       {2540, 5080, 5080, 7620},
       pageBounds,
       screen,
       screenSize,
       {100, 100, 36, 36},
       {100, 100, 136, 136}},
      {"a device of unknown size", page, pageBounds, screen, {0, 0}, {}, {72, 144, 144, 216}},
      {"a device without pixels", page, pageBounds, {0, 0}, {1, 1}, {}, {72, 144, 144, 216}},
      {"no frame", {}, {96, 192, 191, 287}, screen, screenSize, {10, 20, 50, 60}, {10, 20, 60, 80}},
      {"neither frame nor bounds", {}, {}, screen, {0, 0}, {}, {72, 144, 144, 216}},
  };
  for (const Case& c : cases) {
    std::vector<uint8_t> metafile = Recorded([](MetafileRecorder& out) {
      out.Add(EMR_RECTANGLE, {96, 192, 192, 288});
    });
    Put(metafile, 8, c.bounds);
    Put(metafile, 24, c.frame);
    Put(metafile, 72, c.pixels);
    Put(metafile, 80, c.millimeters);
    const TQXRect& t = c.target;
    std::vector<double> box = LastBox(Played(metafile, t.left, t.top, t.right, t.bottom));
    ASSERT_EQ(box.size(), 4u) << c.name;
    for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(box[i], c.box[i], 0.11) << c.name << " " << i;
  }
}

TEST(MetafilePlayer, RecordsDraw) {
  struct Case {
    const char* name;
    void (*record)(MetafileRecorder&);
    std::vector<std::string> paints;
  };
  static const auto gradient = [](MetafileRecorder& out, uint32_t vertices, uint32_t direction = 0) {
    out.Open(EMR_GRADIENTFILL);
    out.Put(out.Bounds());
    out.Put(vertices);
    out.Put(1u);
    out.Put(direction);
    for (uint32_t i = 0; i < vertices; ++i) {
      out.Put(TQXPoint{int32_t(i) * 10, int32_t(i) * 10});
      out.Put(uint64_t{0xFF00});
    }
    out.Put(TQXPoint{0, 1});
    out.Close();
  };
  static const auto triangles = [](MetafileRecorder& out) {
    out.Open(EMR_POLYPOLYGON16);
    out.Put(out.Bounds());
    for (uint32_t value : {2u, 6u, 3u, 3u}) out.Put(value);
    for (int16_t i = 0; i < 12; ++i) out.Put(int16_t(i * i));
    out.Close();
  };
  const Case cases[] = {
      {"an arc that starts where it ends",
       [](MetafileRecorder& out) {
         out.Add(EMR_ARC, {0, 0, 10, 10, 0, 0, 0, 0});
       },
       {"S"}},
      {"polygons in one figure", [](MetafileRecorder& out) { triangles(out); }, {"b*"}},
      {"polygons inside a path are painted with it",
       [](MetafileRecorder& out) {
         out.Add(EMR_BEGINPATH, {});
         triangles(out);
         out.Add(EMR_ENDPATH, {});
         out.Add(EMR_FILLPATH, {0, 0, 0, 0});
       },
       {"f*"}},
      {"a gradient in its first colour", [](MetafileRecorder& out) { gradient(out, 2); }, {"f"}},
      {"no triangles of colours", [](MetafileRecorder& out) { gradient(out, 3, 2); }, {}},
      {"a region and its frame",
       [](MetafileRecorder& out) {
         const auto region = [&out](uint32_t type, std::initializer_list<int32_t> fields) {
           out.Open(type);
           out.Put(out.Bounds());
           out.Put(48u);
           for (int32_t field : fields) out.Put(field);
           for (int32_t field : {32, 1, 1, 16, 1, 1, 9, 9, 1, 1, 9, 9}) out.Put(field);
           out.Close();
         };
         region(EMR_PAINTRGN, {});
         region(EMR_FRAMERGN, {0, 1, 1});
       },
       {"f", "f", "f", "f", "f"}},
      {"the number of a picture, today that of the layout",
       [](MetafileRecorder& out) { out.Add(EMR_SETLAYOUT, {1}); },
       {}},
      {"a white brush and a black pen to begin with",
       [](MetafileRecorder& out) {
         out.Add(EMR_RECTANGLE, {1, 1, 9, 9});
       },
       {"b*"}},
  };
  for (const Case& c : cases) {
    std::string content = Played(Recorded([&](MetafileRecorder& out) { c.record(out); }));
    auto read = ReadContent(content);
    EXPECT_EQ(read.fault, "") << c.name;
    std::vector<std::string> paints;
    for (const auto& figure : read.figures) paints.push_back(figure.paint);
    EXPECT_EQ(paints, c.paints) << c.name << ": " << content;
  }
  std::string content = Played(Recorded([](MetafileRecorder& out) {
    auto brush = static_cast<int32_t>(out.NewHandle());
    out.Add(EMR_CREATEBRUSHINDIRECT, {brush, 2, 0, 3});
    out.Add(EMR_SELECTOBJECT, {brush});
    gradient(out, 2);
  }));
  EXPECT_NE(content.find("1 0 0 rg"), std::string::npos) << "gradients have no hatch: " << content;
}

// Whatever a record promises, it draws only what it holds, and the drawing goes on behind it.
TEST(MetafilePlayer, RecordsThatLieDrawNothing) {
  struct Case {
    const char* name;
    uint32_t type;
    std::vector<uint32_t> fields;
  };
  constexpr uint32_t kMany = 0x40000000;
  const Case cases[] = {
      {"a line to nowhere", EMR_LINETO, {1}},
      {"points", EMR_POLYGON, {0, 0, 0, 0, kMany, 1, 1}},
      {"short points", EMR_POLYLINE16, {0, 0, 0, 0, 3, 1, 1}},
      {"kinds of points", EMR_POLYDRAW, {0, 0, 0, 0, 1, 1, 1}},
      {"parts", EMR_POLYPOLYGON, {0, 0, 0, 0, kMany, 1, 1}},
      {"points of parts", EMR_POLYPOLYLINE, {0, 0, 0, 0, 2, 4, 2, kMany, 1, 1, 2, 2}},
      {"a text", EMR_EXTTEXTOUTW, {0, 0, 0, 0, 1, 0, 0, 9, 9, kMany, 76, 0, 0, 0, 0, 0, 0}},
      {"a text that starts outside",
       EMR_EXTTEXTOUTA,
       {0, 0, 0, 0, 1, 0, 0, 9, 9, 1, kMany, 0, 0, 0, 0, 0, 0}},
      {"dashes", EMR_EXTCREATEPEN, {1, 0, 0, 0, 0, 7, 1, 0, 0, 0, kMany}},
      {"a palette", EMR_CREATEPALETTE, {1, 0xFFFF0300}},
      {"an object outside the table", EMR_CREATEPEN, {kMany, 0, 1, 0, 0}},
      {"the choice of such an object", EMR_SELECTOBJECT, {kMany}},
      {"a stock object that does not exist", EMR_SELECTOBJECT, {0x80000099}},
      {"a region", EMR_EXTSELECTCLIPRGN, {48, 5, 32, 1, kMany, 16, 0, 0, 0, 0}},
      {"a region without its head", EMR_EXTSELECTCLIPRGN, {48, 5}},
      {"a comment", EMR_GDICOMMENT, {kMany, 1}},
      {"a picture", EMR_STRETCHDIBITS, {0, 0, 0, 0, 1, 1, 0, 0, 9, 9, 80, 40, kMany, 400, 0, 0xCC0020, 9, 9}},
      {"a saved level too few", EMR_RESTOREDC, {0xFFFFFF00}},
      {"a saved level too many", EMR_SAVEDC, {}},
      {"a path without an end", EMR_BEGINPATH, {}},
      {"an unknown type", 0xABCDEF, {1, 2, 3}},
  };
  for (const Case& c : cases) {
    std::vector<uint8_t> metafile = Recorded([&c](MetafileRecorder& out) {
      out.Open(c.type);
      for (uint32_t field : c.fields) out.Put(field);
      out.Close();
      if (c.type == EMR_BEGINPATH) out.Add(EMR_ABORTPATH, {});
      out.Add(EMR_RECTANGLE, {96, 96, 192, 192});
    });
    EXPECT_EQ(LastBox(Played(metafile)), (std::vector<double>{72, 72, 144, 144})) << c.name;
  }
}

TEST(MetafilePlayer, EndsAtDamage) {
  struct Case {
    const char* name;
    uint32_t size;  // of the record behind the first rectangle
  };
  for (Case c :
       {Case{"no size", 0}, {"shorter than its head", 4}, {"odd", 23}, {"longer than the file", 4000}}) {
    std::vector<uint8_t> metafile = Recorded([](MetafileRecorder& out) {
      out.Add(EMR_RECTANGLE, {96, 96, 192, 192});
      out.Add(EMR_RECTANGLE, {1, 1, 2, 2});
    });
    Put(metafile, 108 + 24 + 4, c.size);
    std::string content = Drawn(
        [&](Device& device) {
          device.PlayEnhMetaFile(metafile, CommandTrust::All, 0, 0, 0, 0, false, 0, 0);
          EXPECT_TRUE(device.FEMFErrorDuringCreation) << c.name;
        },
        kPlayedHeight);
    EXPECT_EQ(LastBox(content), (std::vector<double>{72, 72, 144, 144})) << c.name;
  }
  Drawn([](Device& device) {
    std::vector<uint8_t> whole = Recorded([](MetafileRecorder& out) {
      out.Add(EMR_RECTANGLE, {1, 1, 2, 2});
    });
    whole.resize(whole.size() - 20);  // without its last record
    Put(whole, 52, 2u);
    device.PlayEnhMetaFile(whole, CommandTrust::All, 0, 0, 0, 0, false, 0, 0);
    EXPECT_FALSE(device.FEMFErrorDuringCreation);

    std::vector<uint8_t> bytes(200);
    EXPECT_THROW(device.PlayEnhMetaFile(bytes, CommandTrust::All, 0, 0, 0, 0, false, 0, 0), Error);
    EXPECT_FALSE(device.PlayEnhMetaFile({}, CommandTrust::All, 0, 0, 0, 0, false, 0, 0));
  });
}

TEST(MetafilePlayer, LeavesNothingBehind) {
  // Everything that could leak: levels, units, colours, the position, a clip and a path.
  const std::vector<uint8_t> metafile = Recorded([](MetafileRecorder& out) {
    out.Add(EMR_LINETO, {50, 50});
    out.Add(EMR_RECTANGLE, {10, 10, 20, 20});
    out.Add(EMR_CREATEPEN, {1, 0, 7, 7, 0xFF});
    out.Add(EMR_SELECTOBJECT, {1});
    out.Add(EMR_CREATEBRUSHINDIRECT, {2, 0, 0xFF00, 0});
    out.Add(EMR_SELECTOBJECT, {2});
    out.Add(EMR_SETMAPMODE, {3});
    out.Add(EMR_SAVEDC, {});
    out.Add(EMR_INTERSECTCLIPRECT, {100, -100, 5000, -5000});
    out.Add(EMR_SETTEXTJUSTIFICATION, {5, 5});
    out.Add(EMR_RECTANGLE, {200, -200, 900, -900});
    out.Add(EMR_MOVETOEX, {300, -300});
    out.Add(EMR_BEGINPATH, {});
    out.Add(EMR_LINETO, {400, -400});
  });
  const std::vector<uint8_t> original = metafile;
  auto drawn = [&metafile](int times) {
    return Drawn(
        [&](Device& device) {
          device.SelectObject(device.CreatePen(0, 3, 0xFF0000));
          device.MoveToEx(5, 5);
          for (int i = 0; i < times; ++i)
            device.PlayEnhMetaFile(metafile, CommandTrust::All, 10, 10, 200, 300, false, 0, 0);
          EXPECT_EQ(device.FStack->Depth(), 1);
          EXPECT_EQ(device.fJustTextBreakExtra, 0);
          EXPECT_EQ(device.FStack->FDeviceXRes, 72);
          device.LineTo(6, 6);
        },
        kPlayedHeight);
  };
  std::string none = drawn(0), once = drawn(1), twice = drawn(2);
  ASSERT_TRUE(once.ends_with(none)) << once;
  std::string play = once.substr(0, once.size() - none.size());
  EXPECT_EQ(twice, play + play + none);
  EXPECT_EQ(ReadContent(twice).clips.size(), 0u);
  EXPECT_EQ(metafile, original);
}

// The pixels of such a brush are those of a text and its background when a shape is filled, not before.
TEST(MetafilePlayer, BrushesFollowTheColoursOfTexts) {
  std::vector<uint8_t> metafile = Recorded([](MetafileRecorder& out) {
    uint32_t brush = out.NewHandle();
    out.Open(EMR_CREATEMONOBRUSH);
    for (uint32_t value : {brush, 2u, 32u, 40u, 72u, 32u}) out.Put(value);
    BitmapInfoHeader info;
    info.biWidth = info.biHeight = 8;
    info.biBitCount = 1;
    out.Put(info);
    out.PutZeros(32);
    out.Close();
    out.Add(EMR_SELECTOBJECT, {static_cast<int32_t>(brush)});
    for (int32_t colour : {0x0000FF, 0x00FF00}) {
      out.Add(EMR_SETTEXTCOLOR, {colour});
      out.Add(EMR_RECTANGLE, {1, 1, 9, 9});
    }
  });
  std::string content = Played(metafile);
  size_t red = content.find("1 0 0 rg"), green = content.find("0 1 0 rg");
  EXPECT_NE(red, std::string::npos) << content;
  EXPECT_NE(green, std::string::npos) << content;
  EXPECT_LT(red, green);
}

TEST(MetafilePlayer, PicturesAreCutToTheirPart) {
  struct Listener : Device {
    int32_t PSStretchDIBits(bool, float x, float y, float w, float h, int32_t sx, int32_t sy, int32_t sw,
                            int32_t sh, bool, const TQXDibSource&, uint32_t, TPSStretchModes) override {
      target = {int32_t(x), int32_t(y), int32_t(w), int32_t(h)};
      part = {sx, sy, sw, sh};
      transparent = FTransparentBIT;
      return 1;
    }
    TQXRect target, part;  // widths and heights
    bool transparent = false;
  };
  struct Case {
    const char* name;
    uint32_t type;
    TQXRect from;  // x, y, width, height in a picture of 8 x 8 pixels
    TQXRect part;  // the same, rows counted from the lowest
  };
  const Case cases[] = {
      {"copied", EMR_BITBLT, {2, 1, 0, 0}, {0, 0, 8, 8}},
      {"stretched", EMR_STRETCHBLT, {2, 1, 4, 3}, {2, 4, 4, 3}},
      {"blended", EMR_ALPHABLEND, {2, 1, 4, 3}, {2, 4, 4, 3}},
      {"with a transparent colour", EMR_TRANSPARENTBLT, {2, 1, 4, 3}, {2, 4, 4, 3}},
      {"beyond the picture", EMR_STRETCHBLT, {2, 1, 40, 3}, {0, 0, 8, 8}},
      {"counted from below", EMR_STRETCHDIBITS, {2, 1, 4, 3}, {2, 1, 4, 3}},
  };
  for (const Case& c : cases) {
    std::vector<uint8_t> metafile = Recorded([&c](MetafileRecorder& out) {
      const TQXRect target{10, 20, 30, 40};
      bool dib = c.type == EMR_STRETCHDIBITS;
      uint32_t bitmapAt = dib ? 80 : c.type == EMR_BITBLT ? 100 : 108;
      out.Open(c.type);
      out.Put(out.Bounds());
      if (dib) {
        out.Put(TQXPoint{target.left, target.top});
        out.Put(c.from);
      } else {
        out.Put(target);
        out.Put(c.type == EMR_ALPHABLEND ? 0x00FF0000u : 0xCC0020u);
        out.Put(TQXPoint{c.from.left, c.from.top});
        out.PutZeros(32);
      }
      for (uint32_t value : {bitmapAt, 40u, bitmapAt + 40, 8u * 24}) out.Put(value);
      if (dib) {
        out.Put(0u);
        out.Put(0xCC0020u);
      }
      if (c.type != EMR_BITBLT)
        out.Put(dib ? TQXPoint{target.right, target.bottom} : TQXPoint{c.from.right, c.from.bottom});
      BitmapInfoHeader info;
      info.biWidth = info.biHeight = 8;
      info.biBitCount = 24;
      out.Put(info);
      out.PutZeros(8 * 24);
      out.Close();
    });
    Listener device;
    std::string content;
    device.PSStartOutput(content);
    device.PlayEnhMetaFile(metafile, CommandTrust::All, 0, 0, 0, 0, false, 0, 0);
    EXPECT_EQ(device.target, (TQXRect{10, 20, 30, 40})) << c.name;
    EXPECT_EQ(device.part, c.part) << c.name;
    EXPECT_EQ(device.transparent, c.type == EMR_TRANSPARENTBLT) << c.name;
    EXPECT_FALSE(device.FTransparentBIT);
  }
}

TEST(MetafilePlayer, ForeignCommentsExecuteNothing) {
  struct Listener : Device {
    void GDIComment(std::span<const uint8_t> data) override { heard.assign(data.begin(), data.end()); }
    std::string heard;
  };
  std::vector<uint8_t> metafile = Recorded([](MetafileRecorder& out) { out.Add(EMR_GDICOMMENT, {4, 'h'}); });
  for (bool foreign : {false, true}) {
    Listener device;
    std::string content;
    device.PSStartOutput(content);
    device.PlayEnhMetaFile(metafile, foreign ? CommandTrust::None : CommandTrust::All, 0, 0, 0, 0, false, 0,
                           0);
    EXPECT_EQ(device.heard, std::string("h\0\0\0", foreign ? 0 : 4));
  }
}

}  // namespace
}  // namespace vexa
