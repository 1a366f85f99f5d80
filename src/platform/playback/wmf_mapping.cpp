#include "platform/playback/wmf_mapping.h"

#include <algorithm>

#include "platform/graphics/device_context.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// Units of the modes that have a fixed one, in inches; they count upward. 0 for the others.
double FixedUnit(int mode) {
  constexpr double kUnits[] = {0, 0, 1 / 254.0, 1 / 2540.0, 1 / 100.0, 1 / 1000.0, 1 / 1440.0};
  return mode >= 2 && mode <= 6 ? kUnits[mode] : 0;
}

// Records repeat and add up; what they come to stays where 32 bits have room to spare.
int32_t Bounded(double value) {
  constexpr double kMost = 1 << 24;
  return Round(std::clamp(value, -kMost, kMost));
}

int32_t Scaled(int32_t value, int32_t numerator, int32_t denominator) {
  return denominator == 0 ? value : Bounded(double(value) * numerator / denominator);
}

TQXPoint Moved(TQXPoint point, int32_t x, int32_t y) {
  return {Bounded(double(point.x) + x), Bounded(double(point.y) + y)};
}

}  // namespace

// Parameters come in reverse: y before x, denominator before numerator.
bool WmfMapping::Read(const RecordView& record) {
  const int32_t y = record.Holds(6, 2, 2) ? record.I16(6) : 0, x = record.Holds(6, 2, 2) ? record.I16(8) : 0;
  switch (record.U16(4)) {
    case META_SETMAPMODE: state_.mode = record.U16(6); break;
    case META_SETWINDOWORG: state_.windowOrigin = {x, y}; break;
    case META_SETWINDOWEXT:
      if (x != 0 && y != 0) state_.windowExtent = {x, y};
      break;
    case META_SETVIEWPORTORG: state_.viewportOrigin = {x, y}; break;
    case META_SETVIEWPORTEXT:
      if (x != 0 && y != 0) state_.viewportExtent = {x, y};
      if (device_ == TQXSize{})
        device_ = {std::abs(state_.viewportExtent.cx), std::abs(state_.viewportExtent.cy)};
      break;
    case META_OFFSETWINDOWORG: state_.windowOrigin = Moved(state_.windowOrigin, x, y); break;
    case META_OFFSETVIEWPORTORG: state_.viewportOrigin = Moved(state_.viewportOrigin, x, y); break;
    case META_SCALEWINDOWEXT:
      state_.windowExtent = {Scaled(state_.windowExtent.cx, record.I16(12), record.I16(10)),
                             Scaled(state_.windowExtent.cy, record.I16(8), record.I16(6))};
      break;
    case META_SCALEVIEWPORTEXT:
      state_.viewportExtent = {Scaled(state_.viewportExtent.cx, record.I16(12), record.I16(10)),
                               Scaled(state_.viewportExtent.cy, record.I16(8), record.I16(6))};
      break;
    default: return false;
  }
  changed_ = true;
  return true;
}

void WmfMapping::Apply(DeviceContext& context) {
  if (!changed_) return;
  changed_ = false;
  double perUnitX = 1, perUnitY = 1;  // device units of the picture for one of the file's device
  double width = pictureWidth_, height = pictureHeight_;
  if (device_.cx > 0 && device_.cy > 0 && state_.viewportExtent != TQXSize{}) {
    perUnitX = pictureWidth_ / device_.cx;
    perUnitY = pictureHeight_ / device_.cy;
    width = state_.viewportExtent.cx * perUnitX;
    height = state_.viewportExtent.cy * perUnitY;
  }
  double windowWidth = state_.windowExtent.cx, windowHeight = state_.windowExtent.cy;
  if (const double unit = FixedUnit(state_.mode); unit != 0) {
    windowWidth = windowHeight = 1000;
    width = 1000 * unit * context.DotsPerInch().x;
    height = -1000 * unit * context.DotsPerInch().y;
  } else if (state_.mode == 7 && windowWidth != 0 && windowHeight != 0) {
    const double x = width / windowWidth, y = height / windowHeight,
                 both = std::min(std::abs(x), std::abs(y));
    width = std::copysign(both, x) * windowWidth;
    height = std::copysign(both, y) * windowHeight;
  }
  // Extents are whole numbers of which only the relation counts: larger ones hold it better.
  constexpr double kFiner = 256;
  const auto finer = [](double extent) { return Round(extent * kFiner); };
  context.SetMapMode(MapMode::Anisotropic);
  context.SetWindowOrigin(state_.windowOrigin);
  context.SetWindowExtent({finer(windowWidth), finer(windowHeight)});
  context.SetViewportOrigin(
      {Round(state_.viewportOrigin.x * perUnitX), Round(state_.viewportOrigin.y * perUnitY)});
  context.SetViewportExtent({finer(width), finer(height)});
  // Arcs run counterclockwise on the picture, whichever way its units count.
  context.SetArcClockwise(width * height * windowWidth * windowHeight < 0);
}

}  // namespace vexa
