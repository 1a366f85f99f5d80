// From logical units to points, in this order: the world transform of the drawing, window and viewport (units
// of the device), the device's own scale. Matrices are composed when they are asked for after a change, and
// kept in single precision, as the records of drawings have them.

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <numbers>

#include "pdf/device/generic_device.h"
#include "platform/graphics/matrix.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// A drawing program's own mark: a page of labels whose bars are ten times as fine as everything else.
constexpr TQXPoint kLabelPage = {33600, 47504};

TQXXFORM Stored(const Matrix& m) {
  auto single = [](double value) {
    return static_cast<float>(std::clamp(value, -double(FLT_MAX), double(FLT_MAX)));
  };
  return {single(m.m11), single(m.m12), single(m.m21), single(m.m22), single(m.dx), single(m.dy)};
}

LogFont FreshFont() {
  LogFont font;
  font.lfHeight = 10;
  font.lfWeight = 0;
  font.lfCharSet = 0;
  font.SetFaceName(u"Arial");
  return font;
}

// Units of the device a logical unit, from the extents of viewport and window.
double Ratio(int32_t viewport, int32_t window) {
  return viewport == 0 || window == 0 ? 1.0 : static_cast<double>(viewport) / window;
}

}  // namespace

TQXDCStackVar::TQXDCStackVar() : fFontData(FreshFont()) {}

void TQXDCStackVar::Assign(const TQXDCStackVar& source) {
  *this = source;
  fOutlineColor = 0;
  fTextIsOutline = false;
}

TQXXFORM CombineXForm(const TQXXFORM& a, const TQXXFORM& b) {
  return Stored(Matrix::From(a).Then(Matrix::From(b)));
}

TQXDCStack::TQXDCStack(TQXGenericDevice& device) : FDevice(device) {
  Clear();
}

TQXDCStackVar& TQXDCStack::Data() {
  if (depth == 0) Add();
  return *levels[depth - 1];
}

int32_t TQXDCStack::Add() {
  if (depth > 0) World();
  if (depth == levels.size()) levels.push_back(std::make_unique<TQXDCStackVar>());
  if (depth == 0)
    *levels[0] = TQXDCStackVar();
  else
    levels[depth]->Assign(*levels[depth - 1]);
  return static_cast<int32_t>(++depth);
}

void TQXDCStack::Remove(int32_t Count) {
  depth -= std::min(depth, static_cast<size_t>(std::max(Count, 0)));
  NothingIsOK();
}

void TQXDCStack::Clear() {
  depth = 0;
  static_cast<TQXDeviceUnits&>(*this) = TQXDeviceUnits();
  fBottomUpY = false;
  WorldUpsideDown = false;
  Add();
}

void TQXDCStack::NothingIsOK() {
  if (depth == 0) return;
  Data().fWorldDirty = true;
  Data().fTextWorldDirty = true;
}

void TQXDCStack::InitRes(int32_t XRes, int32_t YRes) {
  FDeviceXRes = XRes > 0 ? XRes : 72;
  FDeviceYRes = YRes > 0 ? YRes : 72;
  FDeviceWorld = Stored(Matrix::Scale(72.0 / FDeviceXRes, 72.0 / FDeviceYRes));
  Data().fWorldDirty = true;
}

const TQXXFORM& TQXDCStack::World() {
  TQXDCStackVar& state = Data();
  bool moved = composedForWatermark != FDevice.FWorkOnWatermark;
  if (state.fWorldDirty || moved) ComposeWorld(state);
  if (moved) FDevice.FNeedWorld = true;
  return FCurrentWorld;
}

void TQXDCStack::ComposeWorld(TQXDCStackVar& state) {
  FDevice.QuickZoomLevel = FDevice.QuickZoomLevelDefault;
  const TQXXFORM& device = FDeviceWorld;

  // Units of the device a logical unit, and points a unit of the device.
  double perUnitX = 1, perUnitY = 1;
  double pointsX = device.eM11, pointsY = device.eM22;
  LLBarCode = false;
  if (state.cMapMode == MapMode::Isotropic || state.cMapMode == MapMode::Anisotropic) {
    TQXPoint window = state.cWindowExt;
    LLBarCode = window == kLabelPage;
    if (LLBarCode) window = {Round(window.x / 10.0), Round(window.y / 10.0)};
    perUnitX = Ratio(state.cViewPortExt.x, window.x);
    perUnitY = Ratio(state.cViewPortExt.y, window.y);
    if (state.cMapMode == MapMode::Isotropic) {
      double smaller = std::min(std::abs(perUnitX), std::abs(perUnitY));
      perUnitX = std::copysign(smaller, perUnitX);
      perUnitY = std::copysign(smaller, perUnitY);
    }
  } else if (fBottomUpY) {
    // The device matrix follows the fixed unit of the mode, but the viewport is still in units of the device.
    perUnitX = Ratio(FPixelXRes, FDeviceXRes);
    perUnitY = Ratio(FPixelYRes, FDeviceYRes);
    pointsX /= perUnitX;
    pointsY /= perUnitY;
  }

  Matrix world, units;
  world.m11 = perUnitX * pointsX;
  world.m22 = perUnitY * pointsY;
  units.m11 = perUnitX;
  units.m22 = fBottomUpY ? -perUnitY : perUnitY;
  units.dx = state.cViewPortOrg.x - state.cWindowOrg.x * units.m11;
  units.dy = state.cViewPortOrg.y - state.cWindowOrg.y * units.m22;
  world.dx = device.eDx + units.dx * pointsX;
  world.dy = device.eDy + units.dy * pointsY;
  WorldMirrored = world.m22 < 0;

  composedForWatermark = FDevice.FWorkOnWatermark;
  bool offsetInMatrix = !composedForWatermark;
  if (state.fUseWorld) {
    Matrix own = Matrix::From(state.fWorld);
    // y grows downward in the last column, whatever the direction of the logical units.
    double dy = world.dy + own.dy * (fBottomUpY ? -world.m22 : world.m22);
    double dx = world.dx + own.dx * world.m11;
    world = own.Then(world);
    units = own.Then(units);
    world.dx = dx;
    world.dy = dy;
    // Coordinates are turned with the drawing, the height of the page is not.
    offsetInMatrix = offsetInMatrix || dy != 0 || world.m12 != 0 || world.m21 != 0;
  }
  if (world.m11 == 0 && world.m12 == 0) world.m11 = 0.001;
  if (world.m22 == 0 && world.m21 == 0) world.m22 = 0.001;

  // Pages count from the bottom. Their height stands in the matrix, but for a watermark it belongs to the
  // coordinates, since a form is placed through the matrix alone.
  FDevice.CoordinateYOff = offsetInMatrix ? 0 : Round(DeviceYOff / world.m22);
  FDevice.PDFCoordinateYOff = offsetInMatrix ? DeviceYOff : 0;
  world.dy -= FDevice.PDFCoordinateYOff;

  FCurrentWorld = Stored(world);
  FCurrentModWorld = Stored(units);
  WorldUpsideDown = FCurrentWorld.eM22 < 0 && FCurrentWorld.eM11 > 0;
  state.fWorldDirty = false;
  state.fTextWorldDirty = true;
}

const TQXXFORM& TQXDCStack::TextWorld() {
  int32_t escapement = Data().fFontData.lfEscapement;  // tenths of a degree
  World();
  TQXDCStackVar& state = Data();
  if (!state.fTextWorldDirty && FCurrentTextWorld.eM11 != 0) return FCurrentTextWorld;

  FDevice.FUseTextRotation = escapement != 0 || WorldUpsideDown;
  FDevice.TextRotationAngle = escapement / 1800.0 * std::numbers::pi;
  FCurrentTextWorld = TQXXFORM();
  if (FDevice.FUseTextRotation) {
    double cosine = std::cos(FDevice.TextRotationAngle), sine = std::sin(FDevice.TextRotationAngle);
    bool quarterBack = escapement == 2700 || escapement == -900;
    bool turned = !WorldMirrored && !(WorldUpsideDown && quarterBack);
    FCurrentTextWorld = Stored({cosine, sine, turned ? -sine : sine, cosine, 0, 0});
  }
  state.fTextWorldDirty = false;
  return FCurrentTextWorld;
}

void TQXDCStack::MapBack(int32_t& X, int32_t& Y, bool offset) {
  World();
  Matrix units = Matrix::From(FCurrentModWorld);
  if (!offset) units.dx = units.dy = 0;
  if (!units.Invertible()) return;
  PointF point = units.Inverse().Map(X, Y);
  X = Round(point.x);
  Y = Round(point.y);
}

void TQXDCStack::XYToDevice(int32_t& X, int32_t& Y) {
  MapBack(X, Y, true);
}

void TQXDCStack::XYToDeviceNoOffset(int32_t& X, int32_t& Y) {
  MapBack(X, Y, false);
}

}  // namespace vexa
