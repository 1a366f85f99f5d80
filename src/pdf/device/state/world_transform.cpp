// The content stream's matrix follows the drawing context's. A change is written relative to what is in
// force, so that no level has to be closed for it.

#include <algorithm>
#include <cmath>

#include "pdf/device/ps_device.h"
#include "platform/graphics/matrix.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

bool SameScale(const TQXXFORM& a, const TQXXFORM& b) {
  if (a.eM12 != 0 || a.eM21 != 0) return false;
  // Against the size of the scale itself: fine logical units have small ones, and far coordinates.
  float tolerance = 1e-5f * std::min({1.0f, std::abs(a.eM11), std::abs(a.eM22)});
  auto near = [tolerance](float x, float y) { return std::abs(x - y) < tolerance; };
  return near(a.eM11, b.eM11) && near(a.eM12, b.eM12) && near(a.eM21, b.eM21) && near(a.eM22, b.eM22);
}

void WriteMatrix(TQXPDFDeviceWorkBuffer& buffer, const Matrix& m) {
  for (double value : {m.m11, m.m12, m.m21, m.m22, m.dx, m.dy}) {
    // Numbers have seven digits, so only small ones need the eighth decimal; the others are written faster.
    bool small = value != 0 && std::abs(value) < 0.1;
    buffer.AppendFloats({value}, small ? 8 : 7);
    buffer.Append(" ");
  }
  buffer.Append("cm ");
}

}  // namespace

void TQXGenericPSDevice::PSWriteWorld(bool new_clip) {
  if (new_clip) PSReleaseClip();
  if (!FNeedWorld) return;
  const TQXXFORM& world = FStack->World();
  FNeedWorld = false;
  FNeedMoveTo = true;
  FBuffer->QuickZoomLevel = QuickZoomLevel;

  // Coordinates are written with y upward and divided by the zoom level.
  auto zoom = static_cast<float>(std::max(QuickZoomLevel, 1));
  float turn = FStack->fBottomUpY ? zoom : -zoom;
  SetMatrix({world.eM11 * zoom, world.eM12 * turn, world.eM21 * turn, world.eM22 * zoom,
             world.eDx + static_cast<float>(FStack->DeviceXOff), -world.eDy});
}

void TQXGenericPSDevice::SetMatrix(const TQXXFORM& wanted) {
  TQXXFORM current = WrittenData().cmWorld;
  if (wanted == current || !Matrix::From(wanted).Finite()) return;

  if (SameScale(current, wanted)) {
    if (wanted.eDx == current.eDx && wanted.eDy == current.eDy) return;
    Matrix move = Matrix::Translation((double(wanted.eDx) - current.eDx) / current.eM11,
                                      (double(wanted.eDy) - current.eDy) / current.eM22);
    FBuffer->Append("1 0 0 1 ");
    FBuffer->AppendFloats({move.dx, move.dy}, 5);
    FBuffer->Append(" cm ");
    TQXXFORM& written = WrittenData().cmWorld;
    written.eDx = wanted.eDx;
    written.eDy = wanted.eDy;
    return;
  }
  Matrix inForce = Matrix::From(current);
  if (FDeviceModes.Has(qxDontStackWorldModifications) || !inForce.Invertible()) {
    RebuildLevels();
    inForce = Matrix();
    FStack->NothingIsOK();
  }
  WriteMatrix(*FBuffer, Matrix::From(wanted).Then(inForce.Inverse()));
  WrittenData().cmWorld = wanted;
}

// Back to the space of the page: every level is closed and opened again, with its own clips.
void TQXGenericPSDevice::RebuildLevels() {
  std::vector<TQXWriterStackVar> closed = std::move(FWrittenData);
  FWrittenData.clear();
  for (size_t i = 0; i < closed.size(); ++i) FBuffer->Append("Q ");
  for (TQXWriterStackVar& level : closed) {
    PushWrittenData();
    FBuffer->Append("q ");
    for (const auto& step : level.fClip)
      if (!FDeviceModesEx.Has(qxDontRecreateClipLevel)) WriteClip(*step);
    FWrittenData.back().fClip = std::move(level.fClip);
  }
}

TQXPoint TQXGenericPSDevice::PointToDevice(int32_t x, int32_t y) {
  const TQXXFORM& world = FStack->World();
  double down = double(world.eM12) * x + double(world.eM22) * y;
  return {Round(double(world.eM11) * x + double(world.eM21) * y + world.eDx),
          Round((FStack->fBottomUpY ? -down : down) + world.eDy + PDFCoordinateYOff)};
}

}  // namespace vexa
