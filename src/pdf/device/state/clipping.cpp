// Clips. The clip of a page can only shrink until its "q" level ends, so to replace one its level is closed
// and opened again.

#include <algorithm>
#include <cmath>
#include <utility>

#include "pdf/device/ps_device.h"
#include "platform/graphics/matrix.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// How a region joins the clip. The ways that would widen it are taken as the intersection.
constexpr int32_t kExclude = 4;
constexpr int32_t kReplace = 5;

}  // namespace

void TQXGenericPSDevice::SelectClipPath(int32_t mode) {
  if (FPSMode != qxsGraphic || !HasPath()) return;
  if (mode == kReplace) PSReleaseClip();
  FClipPathDIFF = mode == kExclude;
  PSPaintFigure(false, false, true);
  FClipPathDIFF = false;
}

void TQXGenericPSDevice::PSReleaseClip() {
  if (!FOutputIsOpen || !WrittenData().fClipped) return;
  PSEndText();
  // A path keeps its place in the units that it was drawn in.
  int32_t path = std::exchange(FPathStart, -1);
  int32_t from = FBuffer->Pos();
  TQXXFORM matrix = WrittenData().cmWorld;
  PopWrittenData();
  PushWrittenData();
  FBuffer->Append("Q q ");
  SetMatrix(matrix);
  FPathStart = path;
  PutBeforePath(from);
}

void TQXGenericPSDevice::SelectClipRGN(int32_t mode, int32_t X, int32_t Y, int32_t x1, int32_t y1,
                                       std::span<const TQXRect> rects) {
  if (mode < 1 || !FDeviceModes.Has(qxClipRectSupport)) return;
  PSStartGraphic(mode == kReplace);
  int32_t from = FBuffer->Pos();
  size_t first = WrittenData().fClip.size();
  if (rects.size() < 2) {
    PSAddClipRect(X, Y, x1, y1, !rects.empty());
  } else {
    for (const TQXRect& rect : rects) PSAddClipRect(rect.left, rect.top, rect.right, rect.bottom, true);
  }
  if (mode == kExclude) WriteWholePage();
  FBuffer->Append(mode == kExclude ? "\nW*\nn " : "\nW\nn ");
  PutBeforePath(from);

  WrittenData().fClipped = true;
  // What cannot be set again as a whole is not set again at all: a part would hide what belongs on the page.
  auto& clips = WrittenData().fClip;
  if (mode == kExclude || clips.size() - first < std::max<size_t>(rects.size(), 1)) clips.resize(first);
  for (size_t i = first + 1; i < clips.size(); ++i) clips[i].continues = true;
}

void TQXGenericPSDevice::PSAddClipRect(int32_t x, int32_t y, int32_t x1, int32_t y1, bool fromList) {
  if (x > x1) std::swap(x, x1);
  if (y > y1) std::swap(y, y1);
  TQXPoint corners[] = {{x, y}, {x1, y}, {x1, y1}, {x, y1}};
  bool turned = false;
  if (fromList) {  // regions count in units of the device
    for (TQXPoint& corner : corners) FStack->XYToDevice(corner.x, corner.y);
    turned = FStack->FCurrentModWorld.eM12 != 0 || FStack->FCurrentModWorld.eM21 != 0;
  }

  Matrix page = Matrix::From(WrittenData().cmWorld);
  auto& clips = WrittenData().fClip;
  if (clips.size() < TQXWriterStackVar::kMaxClips) {
    double zoom = std::max(QuickZoomLevel, 1);
    auto onPage = [&](TQXPoint corner) { return page.Map(corner.x / zoom, ToPDFY(corner.y) / zoom); };
    PointF a = onPage(corners[0]), b = onPage(corners[1]), c = onPage(corners[2]);
    clips.push_back({a.x, a.y, b.x, b.y, c.x, c.y, page.m12 != 0 || page.m21 != 0, false});
  }

  if (turned) {
    for (const TQXPoint& corner : corners) WritePoint(corner.x, corner.y, &corner == corners ? "m " : "l ");
    FBuffer->Append("h ");
    return;
  }
  auto [left, right] = std::minmax(corners[0].x, corners[2].x);
  auto [top, bottom] = std::minmax(corners[0].y, corners[2].y);
  WriteRectangle(left, top, double(right) - left, double(bottom) - top);
}

// A rectangle around every page, in the units in force: what lies between it and a path is the outside.
void TQXGenericPSDevice::WriteWholePage() {
  constexpr double kReach = 10000;
  Matrix units = Matrix::From(WrittenData().cmWorld).Inverse();
  PointF centre = units.Map(0, 0);
  double width = kReach * (std::abs(units.m11) + std::abs(units.m21));
  double height = kReach * (std::abs(units.m12) + std::abs(units.m22));
  FBuffer->AppendInt(Round64(centre.x - width));
  FBuffer->AppendInt(Round64(centre.y - height));
  FBuffer->AppendInt(Round64(2 * width));
  FBuffer->AppendInt(Round64(2 * height));
  FBuffer->Append("re ");
}

}  // namespace vexa
