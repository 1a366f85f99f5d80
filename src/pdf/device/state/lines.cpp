// Everything with straight edges, Bezier curves given by their points, and the raster operations that come
// down to filled rectangles.

#include <cmath>

#include "pdf/device/ps_device.h"
#include "platform/graphics/device_context.h"
#include "platform/graphics/raster_operations.h"
#include "platform/runtime/restored.h"

namespace vexa {
namespace {

// Ternary raster operations that reduce to a fill, or to nothing.
constexpr uint32_t kBlackness = 0x00000042;
constexpr uint32_t kWhiteness = 0x00FF0062;
constexpr uint32_t kPatternAnd = 0x00A000C9;
constexpr uint32_t kMergePaint = 0x00BB0226;

// Kinds of points; bit 0 closes the figure.
constexpr uint8_t kClose = 1;
constexpr uint8_t kLine = 2;
constexpr uint8_t kBezier = 4;
constexpr uint8_t kMove = 6;

}  // namespace

void TQXGenericPSDevice::WritePoint(int32_t x, int32_t y, std::string_view command) {
  FBuffer->AppendIntXY(x);
  FBuffer->AppendIntXY(ToPDFY(y));
  FBuffer->Append(command);
}

void TQXGenericPSDevice::MoveToEx(int32_t X, int32_t Y, TQXPoint* pt) {
  if (pt) *pt = {FCurrentXPos, FCurrentYPos};
  FCurrentXPos = FFigureStartPointX = X;
  FCurrentYPos = FFigureStartPointY = Y;
  FHasFigureStartPoint = true;
  FNeedMoveTo = true;
}

void TQXGenericPSDevice::LineTo(int32_t X, int32_t Y) {
  PSStartGraphic(false);
  PSStartFigureCheck(true, false);
  CheckMove();
  WritePoint(X, Y, "l ");
  FCurrentXPos = X;
  FCurrentYPos = Y;
  PSPaintIfNoPath(true, false);
}

void TQXGenericPSDevice::BeginPath(TQXPSFigureMode state) {
  if (fPathLevel == 0) {
    DropPath();
    if (FPSMode == qxsGraphic) PSStartFigureCheck(true, true);
  }
  FPathHasAttr = false;
  TQXGenericDevice::BeginPath(state);
}

void TQXGenericPSDevice::CloseFigure() {
  if (!FNeedStrokeFill) return;
  FBuffer->Append(" h ");
  if (!FHasFigureStartPoint) return;
  FCurrentXPos = FFigureStartPointX;
  FCurrentYPos = FFigureStartPointY;
}

void TQXGenericPSDevice::StrokeAndFillPath(bool stroke, bool fill) {
  if (!FPathTexts.empty()) SettlePathTexts(stroke, fill);
  if (FPSMode == qxsGraphic && HasPath()) PSPaintFigure(stroke, fill, false);
}

void TQXGenericPSDevice::WriteLines(std::span<const TQXPoint> points, bool closed) {
  for (const TQXPoint& point : points) WritePoint(point.x, point.y, &point == points.data() ? "m " : "l ");
  FNeedMoveTo = true;
  if (!closed) return;
  if (fPathLevel > 0) WritePoint(points[0].x, points[0].y, "l ");
  FBuffer->Append(" h ");
}

void TQXGenericPSDevice::Polygon(std::span<const TQXPoint> points) {
  if (points.empty()) return;
  bool fill = !DCData().fDontFillPolygon;
  PSStartGraphic(false);
  PSStartFigureCheck(true, fill);
  WriteLines(points, true);
  PSPaintIfNoPath(true, fill);
}

void TQXGenericPSDevice::Polyline(std::span<const TQXPoint> points, bool _to, bool pstart, bool pend) {
  if (pstart) {
    if (points.empty()) return;
    PSStartGraphic(false);
    PSStartFigureCheck(true, false);
  }
  if (_to) CheckMove();
  if (pstart && !_to) {
    WriteLines(points, false);
  } else {
    for (TQXPoint point : points) WritePoint(point.x, point.y, "l ");
  }
  if (_to && !points.empty()) {
    FCurrentXPos = points.back().x;
    FCurrentYPos = points.back().y;
  }
  if (pend) PSPaintIfNoPath(true, false);
}

void TQXGenericPSDevice::PolylineEx(std::span<const TQXPoint> points, bool _to, int32_t Width) {
  Restored width(DCData().fPenData.Width, Width);
  Polyline(points, _to, true, true);
}

void TQXGenericPSDevice::PolyPolyline(std::span<const TQXPoint> points, std::span<const int32_t> counts) {
  PaintParts(points, counts, false);
}

void TQXGenericPSDevice::PolyPolygon(std::span<const TQXPoint> points, std::span<const int32_t> counts) {
  PaintParts(points, counts, true);
}

// All parts are one figure, so that polygons inside others leave holes.
void TQXGenericPSDevice::PaintParts(std::span<const TQXPoint> points, std::span<const int32_t> counts,
                                    bool closed) {
  bool fill = closed && !DCData().fDontFillPolygon;
  PSStartGraphic(false);
  PSStartFigureCheck(true, fill);
  int32_t from = FBuffer->Pos();
  for (int32_t count : counts) {
    if (count < 1 || static_cast<size_t>(count) > points.size()) break;
    auto part = points.first(static_cast<size_t>(count));
    points = points.subspan(part.size());
    WriteLines(part, closed);
  }
  if (FBuffer->Pos() > from) PSPaintIfNoPath(true, fill);
}

void TQXGenericPSDevice::PolyBezier(std::span<const TQXPoint> points, bool _to) {
  if (points.size() < (_to ? 3 : 4)) return;
  PSStartGraphic(false);
  PSStartFigureCheck(true, false);
  if (_to) {
    CheckMove();
  } else {
    WritePoint(points[0].x, points[0].y, "m ");
    points = points.subspan(1);
    FNeedMoveTo = true;
  }
  for (; points.size() >= 3; points = points.subspan(3)) {
    WritePoint(points[0].x, points[0].y, {});
    WritePoint(points[1].x, points[1].y, {});
    WritePoint(points[2].x, points[2].y, "c ");
    if (!_to) continue;
    FCurrentXPos = points[2].x;
    FCurrentYPos = points[2].y;
  }
  PSPaintIfNoPath(true, false);
}

void TQXGenericPSDevice::PolyDraw(std::span<const TQXPoint> points, std::span<const uint8_t> types) {
  if (points.empty() || types.size() < points.size()) return;
  PSStartGraphic(false);
  PSStartFigureCheck(true, false);
  if ((types[0] & ~kClose) != kMove) CheckMove();
  double down = FStack->fBottomUpY ? -1 : 1;
  bool drawn = PSWritePointPath(points, types, *FBuffer, 1, down, 0, CoordinateYOff);
  FCurrentXPos = points.back().x;
  FCurrentYPos = points.back().y;
  FNeedMoveTo = true;
  if (drawn) PSPaintIfNoPath(true, false);
}

bool TQXGenericPSDevice::PSWritePointPath(std::span<const TQXPoint> points, std::span<const uint8_t> types,
                                          TQXPDFDeviceWorkBuffer& aBuffer, double XScale, double YScale,
                                          double XOff, double YOff) {
  bool drawn = false;
  const TQXPoint* start = nullptr;
  auto write = [&](const TQXPoint& point, std::string_view command) {
    aBuffer.AppendFloatXY(XOff + point.x * XScale);
    aBuffer.AppendFloatXY(YOff - point.y * YScale);
    aBuffer.Append(command);
  };
  size_t count = std::min(points.size(), types.size());
  for (size_t i = 0; i < count; ++i) {
    switch (types[i] & ~kClose) {
      case kMove:
        write(points[i], "m ");
        start = &points[i];
        break;
      case kLine:
        write(points[i], "l ");
        drawn = true;
        break;
      case kBezier:
        if (count - i < 3) return drawn;
        write(points[i], {});
        write(points[i + 1], {});
        write(points[i + 2], "c ");
        i += 2;
        drawn = true;
        break;
      default: return drawn;
    }
    if (!(types[i] & kClose)) continue;
    if (start) write(*start, "l ");
    aBuffer.Append("h ");
  }
  return drawn;
}

void TQXGenericPSDevice::WriteRectangle(double x, double y, double width, double height) {
  bool up = FStack->fBottomUpY;
  FBuffer->AppendFloatXY(x);
  FBuffer->AppendFloatXY(up ? CoordinateYOff + y : CoordinateYOff - y);
  FBuffer->AppendFloatXY(width);
  FBuffer->AppendFloatXY(up ? height : -height);
  FBuffer->Append("re ");
}

void TQXGenericPSDevice::Rectangle(int32_t X, int32_t Y, int32_t x1, int32_t y1) {
  PSStartGraphic(false);
  PSStartFigureCheck(true, true);
  WriteRectangle(X, Y, double(x1) - X, double(y1) - Y);
  FNeedMoveTo = true;
  PSPaintIfNoPath(true, true);
}

// Leaves pen and brush as they are, and a path that is being drawn as well.
void TQXGenericPSDevice::FillArea(double x, double y, double width, double height, Colour colour,
                                  bool withBrush, std::string_view mode) {
  PSStartGraphic(false);
  int32_t from = FBuffer->Pos();
  FBuffer->Append("q ");
  FBuffer->Append(mode);
  if (withBrush)
    SelectFill(*FBuffer, colour);
  else
    FBuffer->AppendColor(colour, FFillColor, qxsFillColor);
  WriteRectangle(x, y, width, height);
  FBuffer->Append("f Q ");
  PutBeforePath(from);
}

void TQXGenericPSDevice::FillRect(int32_t X, int32_t Y, int32_t W, int32_t H, Colour Color) {
  if (Color == 0xFFFFFF && FDeviceModes.Has(qxWhiteBrushIsTransparent)) return;
  FillArea(X, Y, W, H, Color, true);
}

void TQXGenericPSDevice::FillRectF(float X, float Y, float W, float H, Colour Color) {
  FillArea(X, Y, W, H, Color, false);
}

void TQXGenericPSDevice::SetPixelV(int32_t X, int32_t Y, Colour Color) {
  // A unit of the device, since a finer logical one could not be seen.
  int32_t x = 1, y = 0;
  FStack->XYToDeviceNoOffset(x, y);
  double size = std::max(std::hypot(x, y), 1.0);
  FillArea(X, Y, size, size, Color, false);
}

void TQXGenericPSDevice::BitBlt(int32_t X, int32_t Y, int32_t W, int32_t H, uint32_t rop) {
  const TQXBushData& brush = DCData().fBrushData;
  FStack->World();
  bool fine = FStack->LLBarCode;
  Colour colour = brush.lbColor;
  bool withBrush = !fine;
  switch (rop) {
    case kRasterFlip:
    case kRasterBrushInvert:
      if (!PrepareInversion()) return;
      // Paper has no colour that could be turned round.
      FillArea(X, Y, W, H, 0xFFFFFF, false, "/Paper gs ");
      return FillArea(X, Y, W, H, rop == kRasterFlip ? 0xFFFFFF : colour, false, "/Invert gs ");
    case kBlackness:
    case kWhiteness:
      colour = rop == kBlackness ? 0x000000 : 0xFFFFFF;
      withBrush = false;
      break;
    case kRasterBrush:
      if (FDeviceModes.Has(qxNoBITBLTFillRect) || brush.lbStyle == qxbs_Null) return;
      break;
    case kPatternAnd:
      if (brush.lbStyle != qxbs_Image || fine) return;
      break;
    default: return;
  }
  if (!fine && colour == 0xFFFFFF && FDeviceModes.Has(qxWhiteBrushIsTransparent)) return;
  double unit = fine ? 10 : 1;
  FillArea(X / unit, Y / unit, W / unit, H / unit, colour, withBrush);
}

int32_t TQXGenericPSDevice::StretchDIBits(int32_t X, int32_t Y, int32_t W, int32_t H, int32_t SrcX,
                                          int32_t SrcY, int32_t SrcW, int32_t SrcH, const TQXDibSource& dib,
                                          uint32_t /*iUsage*/, uint32_t rop, bool IsAlpha) {
  if (rop == kRasterPaint) return 0;
  if (!IsAlpha && !UsesSource(TableOf(rop))) {
    BitBlt(X, Y, W, H, rop);
    return 0;
  }
  Restored transparent(FTransparentBIT);
  if (!IsAlpha && (rop == kMergePaint || rop == kRasterAnd)) FTransparentBIT = true;
  auto y = static_cast<float>(Y);
  return PSStretchDIBits(true, static_cast<float>(X), FStack->fBottomUpY ? -y : y, static_cast<float>(W),
                         static_cast<float>(H), SrcX, SrcY, SrcW, SrcH, !FDeviceModes.Has(qxDontCropBitmaps),
                         dib, rop, IsAlpha ? TPSStretchModes{qxIsAlpha} : TPSStretchModes{});
}

}  // namespace vexa
