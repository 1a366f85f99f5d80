#include "pdf/device/generic_device.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "platform/graphics/matrix.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// Farther away than any page is large: a transform that leads there comes from a damaged drawing.
constexpr double kFarthest = 496000;
constexpr int32_t kUserStyle = 7;       // of pens
constexpr int32_t kIndexedPattern = 4;  // of brushes
constexpr int32_t kFullTurn = 3600;     // tenths of a degree
constexpr int32_t kOpaqueMode = 2, kWindingMode = 2, kClockwiseArcs = 2;

int32_t Clamped(int64_t value) {
  return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

int32_t Scaled(int32_t value, int32_t numerator, int32_t denominator) {
  return denominator == 0 ? value : Clamped(int64_t(value) * numerator / denominator);
}

TQXPenData DecodePen(int32_t style, int32_t width, Colour color) {
  TQXPenData pen;
  pen.fIsGeometric = style & 0x10000;
  int32_t line = style & 0xF;
  pen.lbStyle = line < 7 ? static_cast<TQXPenStyles>(line) : qxps_Solid;
  pen.lbCap = style & 0x100 ? 1 : style & 0x200 ? 2 : 0;
  pen.fPenJoin = style & 0x1000 ? 2 : style & 0x2000 ? 1 : 0;
  pen.Width = Clamped(std::abs(int64_t(width)));
  pen.lcColor = color;
  return pen;
}

}  // namespace

// An origin or an extent of the window or the viewport.
void TQXGenericDevice::Replace(TQXPoint& point, int32_t x, int32_t y, TQXPoint* old) {
  if (old) *old = point;
  if (point == TQXPoint{x, y}) return;
  point = {x, y};
  WorldChanged();
}

void TQXGenericDevice::WorldChanged() {
  DCData().fWorldDirty = true;
  FNeedWorld = true;
}

TQXGenericDevice::TQXGenericDevice()
    : FStack(std::make_unique<TQXDCStack>(*this)), FGDIObjects(std::make_unique<TQXGenericDeviceObjects>()) {
  TQXGenericDevice::InitDC();
  FDeviceModes = {qxClipRectSupport, qxArabicAlwaysAsOutline};
}

TQXGenericDevice::~TQXGenericDevice() = default;

void TQXGenericDevice::InitDC() {
  QuickZoomLevel = QuickZoomLevelDefault;
  fJustTextBreakExtra = fJustTextBreakCount = fJustTextError = 0;
  FTransparentBitColor = 0xFFFFFF;
  FStack->Clear();
  SaveDCLevel = 0;
  FGDIObjects->Clear();
  FWrittenData.clear();
  FStack->InitRes(PageXResolution, PageYResolution);
}

bool TQXGenericDevice::AutoStartPage(int32_t, int32_t, int32_t, int32_t) {
  return false;
}

void TQXGenericDevice::AutoEndPage(bool) {}

int32_t TQXGenericDevice::PSStretchDIBits(bool, float, float, float, float, int32_t, int32_t, int32_t,
                                          int32_t, bool, const TQXDibSource&, uint32_t, TPSStretchModes) {
  return 0;
}

void TQXGenericDevice::DrawXObject(int32_t, float, float, float, float, bool) {}

TQXWriterStackVar& TQXGenericDevice::WrittenData() {
  if (FWrittenData.empty()) PushWrittenData();
  return FWrittenData.back();
}

void TQXGenericDevice::PushWrittenData() {
  TQXWriterStackVar level;
  if (!FWrittenData.empty()) level = FWrittenData.back();
  level.fClip.clear();
  FWrittenData.push_back(std::move(level));
}

bool TQXGenericDevice::PopWrittenData() {
  if (FWrittenData.empty()) return false;
  FWrittenData.pop_back();
  return true;
}

int32_t TQXGenericDevice::SaveDC() {
  TQXDCStackVar& state = DCData();
  state.fBottomUpY = FStack->fBottomUpY;
  state.fUnits = *FStack;
  state.fWrittenDepth = WrittenDepth();
  return FStack->Add();
}

void TQXGenericDevice::RestoreDC(int32_t rel) {
  int64_t count = std::min<int64_t>(-int64_t(rel), FStack->Depth() - SaveDCLevel);
  if (count > 0) FStack->Remove(static_cast<int32_t>(count));
  if (!FStack->Empty()) {
    TQXDCStackVar& state = DCData();
    if (count > 0) {
      FStack->fBottomUpY = state.fBottomUpY;
      static_cast<TQXDeviceUnits&>(*FStack) = state.fUnits;
    }
    state.fWorldDirty = true;
  }
  FNeedWorld = true;
}

int32_t TQXGenericDevice::SetMapMode(int32_t number) {
  const MapMode mode = number == 0 ? MapMode::Anisotropic : static_cast<MapMode>(number);
  TQXDCStackVar& state = DCData();
  const auto previous = static_cast<int32_t>(state.cMapMode);
  if (std::exchange(state.cMapMode, mode) == mode) return previous;
  TQXDCStack& stack = *FStack;
  const int32_t fixedUnits = FixedUnitsPerInch(mode);
  const bool fixed = fixedUnits != 0;
  if (fixed) {
    if (!stack.fBottomUpY) {
      stack.FPixelXRes = stack.FDeviceXRes;
      stack.FPixelYRes = stack.FDeviceYRes;
    }
    stack.FDeviceXRes = stack.FDeviceYRes = fixedUnits;
  } else if (mode == MapMode::Text && stack.FMetafileXRes > 0 && stack.FMetafileYRes > 0) {
    stack.FDeviceXRes = stack.FMetafileXRes;
    stack.FDeviceYRes = stack.FMetafileYRes;
  } else if (stack.fBottomUpY) {
    stack.FDeviceXRes = stack.FPixelXRes;
    stack.FDeviceYRes = stack.FPixelYRes;
  }
  stack.fBottomUpY = state.fBottomUpY = fixed;
  WorldChanged();
  if (stack.FDeviceXRes > 0 && stack.FDeviceYRes > 0) {
    stack.FDeviceWorld.eM11 = static_cast<float>(72.0 / stack.FDeviceXRes * stack.FDeviceScaleX);
    stack.FDeviceWorld.eM22 = static_cast<float>(72.0 / stack.FDeviceYRes * stack.FDeviceScaleY);
  }
  return previous;
}

void TQXGenericDevice::SetWindowExtEx(int32_t X, int32_t Y, TQXPoint* old) {
  Replace(DCData().cWindowExt, X, Y, old);
}

void TQXGenericDevice::SetWindowOrgEx(int32_t X, int32_t Y, TQXPoint* old) {
  Replace(DCData().cWindowOrg, X, Y, old);
}

void TQXGenericDevice::SetViewPortExtEx(int32_t X, int32_t Y, TQXPoint* old) {
  Replace(DCData().cViewPortExt, X, Y, old);
}

void TQXGenericDevice::SetViewPortOrgEx(int32_t X, int32_t Y, TQXPoint* old) {
  Replace(DCData().cViewPortOrg, X, Y, old);
}

void TQXGenericDevice::ScaleViewportExtEx(int32_t Xnum, int32_t Xdenom, int32_t Ynum, int32_t Ydenom,
                                          TQXSize* old) {
  TQXPoint& extent = DCData().cViewPortExt;
  if (old) *old = {extent.x, extent.y};
  Replace(extent, Scaled(extent.x, Xnum, Xdenom), Scaled(extent.y, Ynum, Ydenom), nullptr);
}

void TQXGenericDevice::ScaleWindowExtEx(int32_t Xnum, int32_t Xdenom, int32_t Ynum, int32_t Ydenom,
                                        TQXSize* old) {
  TQXPoint& extent = DCData().cWindowExt;
  if (old) *old = {extent.x, extent.y};
  Replace(extent, Scaled(extent.x, Xnum, Xdenom), Scaled(extent.y, Ynum, Ydenom), nullptr);
}

void TQXGenericDevice::SetWorldTransform(double eM11, double eM12, double eM21, double eM22, double eDx,
                                         double eDy) {
  Matrix world{eM11, eM12, eM21, eM22, eDx, eDy};
  double zoom = std::max(QuickZoomLevel, 1);
  if (!world.Finite() || std::abs(eDx / zoom) >= kFarthest || std::abs(eDy / zoom) >= kFarthest) return;
  TQXDCStackVar& state = DCData();
  state.fWorld = world.ToXForm();
  state.fUseWorld = true;
  WorldChanged();
}

void TQXGenericDevice::ModifyWorldTransform(const TQXXFORM& form, int32_t mode) {
  if (!Matrix::From(form).Finite()) return;
  TQXDCStackVar& state = DCData();
  switch (mode) {
    case kResetWorld: state.fWorld = TQXXFORM(); break;
    case kBeforeWhatIsSet: state.fWorld = CombineXForm(form, state.fWorld); break;
    case kAfterWhatIsSet: state.fWorld = CombineXForm(state.fWorld, form); break;
    case kInPlaceOfWhatIsSet: state.fWorld = form; break;
    default: return;
  }
  state.fUseWorld = mode != kResetWorld;
  WorldChanged();
}

int32_t TQXGenericDevice::CreatePen(int32_t PenStyle, int32_t Width, Colour Color) {
  auto& pen = FGDIObjects->Add<TQXDvPen>();
  pen.Data = DecodePen(PenStyle, Width, Color);
  return pen.FIndex;
}

int32_t TQXGenericDevice::ExtCreatePen(int32_t PenStyle, int32_t Width, Colour Color,
                                       std::span<const int32_t> pstyle) {
  auto& pen = FGDIObjects->Add<TQXDvPen>();
  pen.Data = DecodePen(PenStyle, Width, Color);
  if ((PenStyle & 0xF) == kUserStyle) {
    pen.Data.lbStyle = qxps_DashDot;
    pen.IsUserStyle = !pstyle.empty();
    pen.UserStyle.assign(pstyle.begin(), pstyle.end());
  }
  return pen.FIndex;
}

int32_t TQXGenericDevice::CreateBrushIndirect(int32_t Style, Colour Color, int32_t Hatch) {
  auto& brush = FGDIObjects->Add<TQXDvBrush>();
  if (Style == kIndexedPattern) {
    Style = qxbsHatched;
    Hatch = 2;
  }
  // Patterns that come with a bitmap have calls of their own; here they are plain colours.
  bool known = Style >= qxbs_Solid && Style <= qxbs_Pattern;
  brush.Data = {known ? static_cast<TQXBrushStyles>(Style) : qxbs_Solid, Color, Hatch};
  if (FDeviceModes.Has(qxHatchBrushIsSolid) && Hatch != 0) brush.Data = {qxbs_Solid, 0, 0};
  return brush.FIndex;
}

int32_t TQXGenericDevice::CreateBrushImage(int32_t ImageID, Colour Color) {
  auto& brush = FGDIObjects->Add<TQXDvBrush>();
  brush.Data = {qxbs_Image, Color, ImageID};
  return brush.FIndex;
}

int32_t TQXGenericDevice::CreateTransparentBrush(std::span<const uint8_t, 8> pattern, Colour Color) {
  auto& brush = FGDIObjects->Add<TQXDvBrush>();
  int32_t bits = 0;
  for (uint8_t row : pattern) bits += std::popcount(row);
  brush.Data = {qxbs_Transparent, Color, bits * 255 / 64};
  return brush.FIndex;
}

int32_t TQXGenericDevice::CreatePalette(std::span<const TQXPalletteEntry> entries) {
  auto& palette = FGDIObjects->Add<TQXDvPalette>();
  palette.Colors.assign(entries.begin(), entries.end());
  return palette.FIndex;
}

int32_t TQXGenericDevice::CreateFontIndirect(const LogFont& font) {
  auto& object = FGDIObjects->Add<TQXDvFont>();
  object.Data = font;
  int32_t escapement = font.lfEscapement % kFullTurn;
  object.Data.lfEscapement = escapement < 0 ? escapement + kFullTurn : escapement;
  object.Name = font.FaceName();
  return object.FIndex;
}

int32_t TQXGenericDevice::SelectObject(int32_t ObjHandle) {
  TQXBasicGDIObject* object = FGDIObjects->GetObjects(ObjHandle);
  if (!object) return 0;
  TQXDCStackVar& state = DCData();
  switch (object->FTyp) {
    case qxgdi_font: {
      auto& font = static_cast<TQXDvFont&>(*object);
      if (font.Name.empty()) font.Name = u"Arial";
      if (font.Data.lfEscapement != state.fFontData.lfEscapement) state.fTextWorldDirty = true;
      state.fFontData = font.Data;
      state.fFontData.SetFaceName(font.Name);
      state.faFontName = font.Name;
      return std::exchange(state.fFont, ObjHandle);
    }
    case qxgdi_brush:
      state.fBrushData = static_cast<TQXDvBrush*>(object)->Data;
      return std::exchange(state.fBrush, ObjHandle);
    case qxgdi_pen: {
      auto& pen = static_cast<TQXDvPen&>(*object);
      state.fPenData = pen.Data;
      state.fPenIsUserStyle = pen.IsUserStyle;
      state.fPenUserStyle = pen.UserStyle;
      state.fPenIsNew = true;
      if (!FWrittenData.empty()) FWrittenData.back().fPenIsNew = true;
      return std::exchange(state.fPen, ObjHandle);
    }
    case qxgdi_palette: return std::exchange(state.fPalette, ObjHandle);
    default: return 0;
  }
}

int32_t TQXGenericDevice::SelectPalette(int32_t palette) {
  TQXBasicGDIObject* object = FGDIObjects->GetObjects(palette);
  return object && object->FTyp == qxgdi_palette ? SelectObject(palette) : DCData().fPalette;
}

int32_t TQXGenericDevice::SetBKMode(int32_t mode) {
  return std::exchange(DCData().fOpaque, mode == kOpaqueMode) ? kOpaqueMode : 0;
}

int32_t TQXGenericDevice::SetPolyFillMode(int32_t mode) {
  return std::exchange(DCData().fPolyFillWinding, mode == kWindingMode) ? kWindingMode : 0;
}

int32_t TQXGenericDevice::SetRop2(int32_t mode) {
  return std::exchange(DCData().fROP2, mode);
}

Colour TQXGenericDevice::SetTextColor(Colour Color) {
  return std::exchange(DCData().fTextColor, Color);
}

Colour TQXGenericDevice::SetBKColor(Colour Color) {
  return std::exchange(DCData().fBKColor, Color);
}

int32_t TQXGenericDevice::SetTextAlign(int32_t align) {
  TQXTextAlign set;
  if (align & 1) set.Add(qxal_UPDATECP);
  if ((align & 6) == 6)
    set.Add(qxal_CENTER);
  else if (align & 2)
    set.Add(qxal_RIGHT);
  if ((align & 24) == 24)
    set.Add(qxal_BASELINE);
  else if (align & 8)
    set.Add(qxal_BOTTOM);
  DCData().fSetTextAlign = set;
  return std::exchange(DCData().orgTextAlign, align);
}

void TQXGenericDevice::SetTextJustification(int32_t nBreakExtra, int32_t nBreakCount) {
  fJustTextBreakExtra = nBreakExtra;
  fJustTextBreakCount = nBreakCount;
  if (nBreakExtra == 0) fJustTextError = 0;
}

void TQXGenericDevice::SetArcDirection(int32_t direction) {
  DCData().fArcDirectionClockWise = direction == kClockwiseArcs;
}

void TQXGenericDevice::SetMiterLimit(float miter) {
  miter = miter >= 1 ? miter : 1;
  if (std::exchange(DCData().fPenMiterLimit, miter) != miter && !FWrittenData.empty())
    FWrittenData.back().fPenIsNew = true;  // it is written with the joins
}

void TQXGenericDevice::SetBrushOrgEx(int32_t X, int32_t Y, TQXPoint* old) {
  TQXDCStackVar& state = DCData();
  if (old) *old = {state.fBrushOrgX, state.fBrushOrgY};
  state.fBrushOrgX = X;
  state.fBrushOrgY = Y;
}

void TQXGenericDevice::PolyDraw16(std::span<const TQXsPoint> points, std::span<const uint8_t> types) {
  if (points.empty()) return;
  std::vector<TQXPoint> wide;
  wide.reserve(points.size());
  for (TQXsPoint point : points) wide.push_back({point.x, point.y});
  PolyDraw(wide, types);
}

void TQXGenericDevice::BeginPath(TQXPSFigureMode state) {
  ++fPathLevel;
  fPathState = state;
}

bool TQXGenericDevice::EndPath() {
  if (fPathLevel >= 2) CloseFigure();
  if (fPathLevel == 1) fPathState = qxsNoFigure;
  if (fPathLevel > 0) --fPathLevel;
  return fPathLevel > 0;
}

void TQXGenericDevice::AbortPath() {
  while (EndPath()) {
  }
}

int32_t TQXGenericDevice::ExcludeClipRect(int32_t X, int32_t Y, int32_t x1, int32_t y1) {
  constexpr int32_t kExclude = 4;
  SelectClipRGN(kExclude, X, Y, x1, y1, {});
  return 0;
}

int32_t TQXGenericDevice::IntersectClipRect(int32_t X, int32_t Y, int32_t x1, int32_t y1) {
  SelectClipRGN(1, X, Y, x1, y1, {});
  return 0;
}

}  // namespace vexa
