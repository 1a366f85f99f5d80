#include "pdf/device/metafiles/metafile_placement.h"

#include <cmath>

#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr int32_t kUsualDots = 96;
constexpr double kFrameUnits = 2540;  // an inch

struct Extent {
  int32_t from, to;
  double Length() const { return std::abs(double(to) - from); }
};

struct Axis {
  int32_t dots = 0;  // whole pixels an inch, as mapping modes need them
  double scale = 1;  // makes up for what the whole number lost, and for the wanted size
  double origin = 0;
  double frame = 0;
  int32_t length = 0;
};

double DotsPerInch(int32_t wanted, int32_t pixels, int32_t millimeters) {
  if (wanted > 0) return wanted;
  double dots = millimeters > 0 ? pixels / (millimeters / 25.4) : 0;
  return Round(dots) > 0 ? dots : kUsualDots;
}

Axis Place(double dots, Extent frame, Extent bounds, int32_t position, int32_t size, int32_t pageUnits,
           const MetafileTarget& target) {
  Axis axis;
  axis.dots = Round(dots);
  bool framed = frame.from != frame.to, sized = size > 0 && !target.OwnSize && !target.NoScale;
  double length = framed ? frame.Length() : (bounds.Length() + 1) * kFrameUnits / dots;
  double scale = sized ? Round(size * kFrameUnits / pageUnits) / length : 1;
  if (framed)
    axis.frame = frame.from * 72.0 / kFrameUnits;
  else if (sized)
    axis.frame = bounds.from * 72.0 / dots;
  axis.scale = scale * axis.dots / dots;
  axis.origin = position * 72.0 / pageUnits - axis.frame * scale;
  axis.length = target.NoScale ? Round(bounds.Length()) : Round(length * scale * axis.dots / kFrameUnits);
  return axis;
}

}  // namespace

MetafilePlacement PlaceMetafile(const EmfHeader& header, const MetafileTarget& target) {
  const TQXRect &frame = header.frame, &bounds = header.bounds;
  Axis x =
      Place(DotsPerInch(target.MetaXRes, header.device.cx, header.millimeters.cx), {frame.left, frame.right},
            {bounds.left, bounds.right}, target.X, target.W, target.PageXResolution, target);
  Axis y =
      Place(DotsPerInch(target.MetaYRes, header.device.cy, header.millimeters.cy), {frame.top, frame.bottom},
            {bounds.top, bounds.bottom}, target.Y, target.H, target.PageYResolution, target);
  MetafilePlacement result;
  TQXDeviceUnits& units = result.units;
  units.FDeviceXRes = units.FPixelXRes = units.FMetafileXRes = x.dots;
  units.FDeviceYRes = units.FPixelYRes = units.FMetafileYRes = y.dots;
  units.FDeviceScaleX = x.scale;
  units.FDeviceScaleY = y.scale;
  units.FDeviceWorld = {static_cast<float>(72.0 / x.dots * x.scale),
                        0,
                        0,
                        static_cast<float>(72.0 / y.dots * y.scale),
                        static_cast<float>(x.origin),
                        static_cast<float>(y.origin)};
  result.width = x.length;
  result.height = y.length;
  result.frameX = x.frame;
  result.frameY = y.frame;
  return result;
}

}  // namespace vexa
