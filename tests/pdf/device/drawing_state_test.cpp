// Objects, saved levels, and the way of a point from logical units to the page.

#include "page_content.h"
#include "pdf/device/inside.h"

namespace vexa {
namespace {

using test::Drawn;
using test::ReadContent;

// Checks the state that a drawing device keeps: its table of pens, brushes and fonts, the levels
// that SaveDC and RestoreDC push and pop, the path bracket, and the transforms. Handles lead from
// a creator through SelectObject into DCData, where the tests read the outcome. A point goes from
// logical units through the world transform, the window and the viewport to the page. There y
// counts upward, which is why results are written as 842 less the distance from the top.
constexpr int32_t kPageHeight = 842;

TEST(DrawingState, StockObjectsAreThereAndStay) {
  OpenPSDevice device;
  struct Case {
    uint32_t number;
    int32_t handle;
  };
  for (Case c : {Case{0, 1}, {4, 5}, {5, 6}, {8, 9}, {9, 0}, {13, 10}, {15, 0}, {16, 10}, {18, 0}})
    EXPECT_EQ(device.FGDIObjects->GetStockObject(c.number), c.handle) << c.number;
  // Stock brush 4 has handle 5, one more than its number, and this selection must outlast the two
  // below that select nothing.
  EXPECT_EQ(device.SelectObject(device.FGDIObjects->GetStockObject(4)), 0);
  EXPECT_EQ(device.SelectObject(0), 0) << "the null object selects nothing";
  EXPECT_EQ(device.SelectObject(1000), 0);
  EXPECT_EQ(device.DCData().fBrush, 5);

  int32_t pen = device.CreatePen(0, 3, 0xFF);
  device.PSDeleteObject(pen);
  device.SelectObject(pen);
  EXPECT_EQ(device.DCData().fPenData.Width, 3) << "a deleted object keeps its meaning";
  // InitDC empties the table, so a handle from before it is of no use: the pen is gone and the
  // width is back at 0.
  device.InitDC();
  EXPECT_EQ(device.FGDIObjects->GetObjects(pen), nullptr);
  EXPECT_EQ(device.DCData().fPenData.Width, 0);
}

TEST(DrawingState, CreatorsDecodeStyles) {
  OpenPSDevice device;
  auto pen = [&device](int32_t handle) -> const TQXDvPen& {
    return static_cast<const TQXDvPen&>(*device.FGDIObjects->GetObjects(handle));
  };
  // The flags in 0x11207 are 0x10000 for geometric, 0x1000 for the join, 0x200 for the cap and 7
  // for the style. Style 7 asks for dashes of the caller's own, which CreatePen cannot pass, so
  // the line is solid; ExtCreatePen below does pass them.
  const TQXDvPen& thick = pen(device.CreatePen(0x11207, 3, 0xFF));
  EXPECT_EQ(thick.Data.lbStyle, qxps_Solid);
  EXPECT_EQ(thick.Data.lbCap, 2);
  EXPECT_EQ(thick.Data.fPenJoin, 2);
  EXPECT_TRUE(thick.Data.fIsGeometric);
  const TQXDvPen& user = pen(device.ExtCreatePen(7, 1, 0, std::vector<int32_t>{5, 3}));
  EXPECT_EQ(user.Data.lbStyle, qxps_DashDot);
  EXPECT_EQ(user.UserStyle, (std::vector<int32_t>{5, 3}));
  EXPECT_FALSE(pen(device.ExtCreatePen(7, 1, 0, {})).IsUserStyle);

  auto brush = [&device](int32_t handle) {
    return static_cast<const TQXDvBrush&>(*device.FGDIObjects->GetObjects(handle)).Data;
  };
  EXPECT_EQ(brush(device.CreateBrushIndirect(4, 7, 5)), (TQXBushData{qxbsHatched, 7, 2}));
  EXPECT_EQ(brush(device.CreateBrushIndirect(200, 7, 0)), (TQXBushData{qxbs_Solid, 7, 0}));
  constexpr uint8_t kHalf[8] = {0xF0, 0x0F, 0xF0, 0x0F, 0xF0, 0x0F, 0xF0, 0x0F};
  EXPECT_EQ(brush(device.CreateTransparentBrush(kHalf, 7)), (TQXBushData{qxbs_Transparent, 7, 127}));
  device.FDeviceModes.Add(qxHatchBrushIsSolid);
  // With the mode on, the hatch gives way to solid colour 0, not to the 0xFF0000 asked for.
  EXPECT_EQ(brush(device.CreateBrushIndirect(2, 0xFF0000, 3)), (TQXBushData{qxbs_Solid, 0, 0}));

  LogFont font;
  // Tenths of a degree are brought into one turn of 3600: -900 + 3600 = 2700, 7300 - 2 * 3600 =
  // 100, and a whole turn is 0.
  for (auto [given, stored] : {std::pair{-900, 2700}, {7300, 100}, {3600, 0}}) {
    font.lfEscapement = given;
    int32_t handle = device.CreateFontIndirect(font);
    EXPECT_EQ(static_cast<TQXDvFont&>(*device.FGDIObjects->GetObjects(handle)).Data.lfEscapement, stored);
    device.SelectObject(handle);
    EXPECT_EQ(device.DCData().faFontName, u"Arial") << "a font needs a name";
  }
}

TEST(DrawingState, SettersAnswerWhatWasSet) {
  OpenPSDevice device;
  EXPECT_EQ(device.SetBKMode(2), 0);
  EXPECT_EQ(device.SetBKMode(1), 2);
  EXPECT_EQ(device.SetPolyFillMode(2), 0);
  EXPECT_EQ(device.SetPolyFillMode(1), 2);
  // The setter returns what was there before the call, so the 8 in the next line shows how mode 0
  // was stored.
  EXPECT_EQ(device.SetMapMode(0), 1);
  EXPECT_EQ(device.SetMapMode(1), 8);
  EXPECT_EQ(device.SetTextAlign(24), 0);
  EXPECT_EQ(device.DCData().fSetTextAlign, TQXTextAlign{qxal_BASELINE});
  // 7 is 6 for centred text plus the bit 1 for the current position. What comes back is the raw
  // 24, not the decoded set.
  EXPECT_EQ(device.SetTextAlign(7), 24);
  EXPECT_EQ(device.DCData().fSetTextAlign, (TQXTextAlign{qxal_CENTER, qxal_UPDATECP}));
  device.SetMiterLimit(0.5f);
  EXPECT_EQ(device.DCData().fPenMiterLimit, 1);
  TQXSize old;
  device.SetViewPortExtEx(300, 200);
  // 300 * 2 / 3 = 200 across; the height has a divisor of 0 and keeps its 200.
  device.ScaleViewportExtEx(2, 3, 1, 0, &old);
  EXPECT_EQ(old, (TQXSize{300, 200}));
  EXPECT_EQ(device.DCData().cViewPortExt, (TQXPoint{200, 200})) << "a division by zero leaves the extent";
}

// A drawing for a device with 96 units an inch, on a page of 842 points.
struct Mapping {
  const char* name;
  int32_t mode;
  TQXPoint windowOrg, windowExt, viewportOrg, viewportExt;
  TQXXFORM world;
  TQXPoint logical;
  PointF page;
};

// At 96 units an inch a unit is 0.75 points: in the first case y 192 is 144 points below the top,
// thus 842 - 144. Isotropic takes the smaller of the scales 0.5 and 0.25 for both axes, so 400
// units become 100 and then 75 points; anisotropic keeps 0.5 across and gets 150.
TEST(DrawingState, EveryMappingModeLeadsToThePage) {
  const TQXXFORM none;
  const TQXXFORM turned = {0, 1, -1, 0, 0, 0};  // a quarter, clockwise where y counts downward
  const Mapping cases[] = {
      {"text", 1, {}, {}, {}, {}, none, {96, 192}, {72, 842 - 144}},
      {"text, origins", 1, {10, 20}, {}, {106, 20}, {}, none, {0, 96}, {72, 842 - 72}},
      {"0.1 mm", 2, {}, {}, {96, 960}, {}, none, {254, 254}, {144, 842 - 720 + 72}},
      {"0.01 mm", 3, {2540, -2540}, {}, {96, 96}, {}, none, {2540, -2540}, {72, 842 - 72}},
      {"0.01 inch", 4, {}, {}, {0, 960}, {}, none, {100, 200}, {72, 842 - 720 + 144}},
      {"0.001 inch", 5, {}, {}, {0, 960}, {}, none, {1000, 0}, {72, 842 - 720}},
      {"1/1440 inch", 6, {}, {}, {0, 960}, {}, none, {0, 1440}, {0, 842 - 720 + 72}},
      {"isotropic", 7, {}, {1000, 1000}, {0, 0}, {500, 250}, none, {400, 400}, {75, 842 - 75}},
      {"isotropic, upward",
       7,
       {},
       {1000, 1000},
       {0, 480},
       {500, -250},
       none,
       {400, 400},
       {75, 842 - 360 + 75}},
      {"anisotropic", 8, {}, {1000, 1000}, {0, 480}, {500, -250}, none, {400, 400}, {150, 842 - 360 + 75}},
      {"no extents", 8, {}, {}, {}, {}, none, {96, 96}, {72, 842 - 72}},
      {"world moves", 1, {}, {}, {}, {}, {1, 0, 0, 1, 96, 96}, {0, 0}, {72, 842 - 72}},
      {"world turns", 1, {}, {}, {}, {}, turned, {96, 0}, {0, 842 - 72}},
      {"world turns, upward", 3, {}, {}, {0, 960}, {}, turned, {2540, 0}, {0, 842 - 720 + 72}},
      {"world moves, upward", 3, {}, {}, {0, 960}, {}, {1, 0, 0, 1, 0, 2540}, {0, 0}, {0, 842 - 720 + 72}},
  };
  for (const Mapping& c : cases) {
    for (int32_t zoom : {1, 10}) {
      TQXPoint onDevice, back;
      std::string content = Drawn(
          [&](OpenPSDevice& device) {
            device.QuickZoomLevelDefault = zoom;
            device.FStack->FMetafileXRes = device.FStack->FMetafileYRes = 96;
            device.FStack->FDeviceXRes = device.FStack->FDeviceYRes = 96;
            device.SetMapMode(9);  // so that the text mode is a change too
            device.SetMapMode(c.mode);
            device.SetWindowOrgEx(c.windowOrg.x, c.windowOrg.y);
            device.SetWindowExtEx(c.windowExt.x, c.windowExt.y);
            device.SetViewPortOrgEx(c.viewportOrg.x, c.viewportOrg.y);
            device.SetViewPortExtEx(c.viewportExt.x, c.viewportExt.y);
            // An identity is not passed on, so the other cases run without a world transform.
            if (c.world != none) device.ModifyWorldTransform(c.world, 2);
            device.MoveToEx(c.logical.x, c.logical.y);
            device.LineTo(c.logical.x + 100, c.logical.y);
            onDevice = device.PointToDevice(c.logical.x, c.logical.y);
            back = {static_cast<int32_t>(std::lround(c.page.x / 0.75)),
                    static_cast<int32_t>(std::lround((kPageHeight - c.page.y) / 0.75))};
            // Whatever its name says, the call turns device units back into logical ones, in
            // place: in the case "text, origins" 96, 96 becomes 0, 96.
            device.FStack->XYToDevice(back.x, back.y);
          },
          kPageHeight);
      auto read = ReadContent(content);
      ASSERT_EQ(read.figures.size(), 1u) << c.name;
      EXPECT_NEAR(read.figures[0].points[0].x, c.page.x, 0.01) << c.name << ", zoom " << zoom;
      EXPECT_NEAR(read.figures[0].points[0].y, c.page.y, 0.01) << c.name << ", zoom " << zoom;
      EXPECT_NEAR(onDevice.x, c.page.x, 1) << c.name;
      EXPECT_NEAR(onDevice.y, kPageHeight - c.page.y, 1) << c.name << ": links count from the top";
      EXPECT_EQ(back, c.logical) << c.name << ": and back";
    }
  }
}

TEST(DrawingState, TransformsOutOfReachAreIgnored) {
  OpenPSDevice device;
  device.SetWorldTransform(1, 0, 0, 1, 500000, 0);
  device.SetWorldTransform(std::nan(""), 0, 0, 1, 0, 0);
  EXPECT_FALSE(device.DCData().fUseWorld);
  // The limit lies between this shift of 495999, which is taken, and the 500000 above, which was
  // ignored just as the matrix without a number was.
  device.SetWorldTransform(2, 0, 0, 2, 495999, 0);
  EXPECT_TRUE(device.DCData().fUseWorld);
  // Mode 3 multiplies into the matrix, 2 * 0.5 = 1; mode 4 replaces it and mode 1 drops it.
  device.ModifyWorldTransform({0.5, 0, 0, 0.5, 0, 0}, 3);
  EXPECT_EQ(device.DCData().fWorld.eM11, 1);
  device.ModifyWorldTransform({3, 0, 0, 3, 1, 2}, 4);
  EXPECT_EQ(device.DCData().fWorld, (TQXXFORM{3, 0, 0, 3, 1, 2}));
  device.ModifyWorldTransform({}, 1);
  EXPECT_FALSE(device.DCData().fUseWorld);
  device.SetWorldTransform(0, 0, 0, 1, 0, 0);
  EXPECT_EQ(device.FStack->World().eM11, 0.001f) << "an axis never collapses";
}

TEST(DrawingState, TextsTurnWithTheirFont) {
  OpenPSDevice device;
  auto world = [&device](int32_t escapement) {
    device.DCData().fFontData.lfEscapement = escapement;
    device.FStack->NothingIsOK();
    return device.FStack->TextWorld();
  };
  EXPECT_EQ(world(0), TQXXFORM());
  EXPECT_FALSE(device.FUseTextRotation);
  TQXXFORM quarter = world(900);
  EXPECT_TRUE(device.FUseTextRotation);
  EXPECT_NEAR(quarter.eM12, 1, 1e-6);
  EXPECT_NEAR(quarter.eM21, -1, 1e-6);
  device.SetWorldTransform(1, 0, 0, -1, 0, 0);
  // A turn of 270 degrees alone has eM12 at -1 and eM21 at 1; the mirrored y of the world flips
  // the second, so both are -1.
  TQXXFORM upsideDown = world(2700);
  EXPECT_TRUE(device.FStack->WorldUpsideDown);
  EXPECT_NEAR(upsideDown.eM12, -1, 1e-6);
  EXPECT_NEAR(upsideDown.eM21, -1, 1e-6);
}

TEST(DrawingState, SavedLevelsComeBackWhole) {
  OpenPSDevice device;
  device.SetMapMode(8);
  device.SetWindowExtEx(1000, 1000);
  device.SetViewPortExtEx(500, 500);
  TQXXFORM before = device.FStack->World();
  EXPECT_EQ(device.SaveDC(), 2);
  device.SetMapMode(3);
  device.SelectObject(device.CreatePen(1, 7, 0xFF));
  EXPECT_EQ(device.SaveDC(), 3);
  EXPECT_EQ(device.SaveDC(), 4);
  device.RestoreDC(1);
  EXPECT_EQ(device.FStack->Depth(), 4) << "only what lies below can be restored";
  // This goes from level 4 back to 2, where the pen of width 7 was selected; one level further is
  // the state before it.
  device.RestoreDC(-2);
  EXPECT_EQ(device.DCData().fPenData.Width, 7);
  device.RestoreDC(-1);
  EXPECT_EQ(device.DCData().fPenData.Width, 0);
  EXPECT_EQ(device.FStack->World(), before) << "a fixed unit inside leaves no trace";

  // SaveDCLevel is a floor: RestoreDC(-5) would go below it and does nothing, so the background
  // mode stays opaque.
  device.SaveDCLevel = device.FStack->Depth();
  device.SetBKMode(2);
  device.RestoreDC(-5);
  EXPECT_TRUE(device.DCData().fOpaque) << "a metafile cannot restore what it did not save";
  device.SaveDCLevel = 0;
  device.RestoreDC(-1);
  // Empty has to be asked before DCData, since DCData provides a fresh state when there is none.
  EXPECT_TRUE(device.FStack->Empty());
  EXPECT_EQ(device.DCData().cMapMode, MapMode::Text) << "a fresh state on demand";
}

TEST(DrawingState, PathBracketsNest) {
  OpenPSDevice device;
  EXPECT_FALSE(device.EndPath());
  device.BeginPath(qxsStroke);
  device.BeginPath(qxsFill);
  EXPECT_EQ(device.fPathState, qxsFill);
  // One EndPath ends the bracket although BeginPath ran twice: the second call answers false.
  EXPECT_TRUE(device.EndPath());
  EXPECT_FALSE(device.EndPath());
  EXPECT_EQ(device.fPathState, qxsNoFigure);
  device.BeginPath(qxsStroke);
  device.BeginPath(qxsStroke);
  // A single AbortPath takes both levels back.
  device.AbortPath();
  EXPECT_EQ(device.fPathLevel, 0);
}

}  // namespace
}  // namespace vexa
