// A small picture of each page, drawn while the page is. It stands upright until the page ends.
#include <algorithm>

#include "pdf/device/pdf_device.h"
#include "pdf/objects/page.h"
#include "pdf/objects/stream.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr int32_t kThumbnailWidth = 66;
constexpr int32_t kMostHeight = 100 * kThumbnailWidth;  // of the thumbnail of a strip

void Fill(TBitmap& bitmap, const TQXRect& area, Colour colour) {
  int32_t right = std::min(area.right, bitmap.Width()), bottom = std::min(area.bottom, bitmap.Height());
  const int32_t left = std::max(area.left, 0), top = std::max(area.top, 0);
  constexpr int32_t kPixelSize = 3;
  for (int32_t y = top; y < bottom && left < right; ++y) {
    if (y > top && bitmap.Format() == PixelFormat::Bit24)
      std::copy(bitmap.Row(top) + left * kPixelSize, bitmap.Row(top) + right * kPixelSize,
                bitmap.Row(y) + left * kPixelSize);
    else
      for (int32_t x = left; x < right; ++x) bitmap.SetPixel(x, y, colour);
  }
}

TBitmap Turned(const TBitmap& upright, bool clockwise) {
  int32_t width = upright.Width(), height = upright.Height();
  TBitmap turned(height, width, upright.Format());
  for (int32_t y = 0; y < height; ++y)
    for (int32_t x = 0; x < width; ++x)
      turned.SetPixel(clockwise ? height - 1 - y : y, clockwise ? x : width - 1 - x, upright.Pixel(x, y));
  return turned;
}

}  // namespace

// From points of the page.
TQXRect TQXPDFDevice::OnThumbnail(double left, double top, double right, double bottom) const {
  auto scaled = [](double points, int32_t pixels, float page) {
    return page > 0 ? Round(points * pixels / page) : 0;
  };
  TQXFSize page = CurrentPageSize72;
  int32_t width = FThumbNailWidth, height = FThumbNailHeight;
  return {scaled(left, width, page.cx), scaled(top, height, page.cy), scaled(right, width, page.cx),
          scaled(bottom, height, page.cy)};
}

void TQXPDFDevice::InitThumbnail() {
  if (FThumbNailLock && FThumbNail) return;
  FThumbNail.reset();
  if (!UseThumbNail) return;
  double ratio = CurrentPageSize72.cx > 0 ? double(CurrentPageSize72.cy) / CurrentPageSize72.cx : 1;
  FThumbNailWidth = kThumbnailWidth;
  FThumbNailHeight = std::clamp(Trunc(ratio * kThumbnailWidth), 1, kMostHeight);
  FThumbNail = std::make_unique<TBitmap>(FThumbNailWidth, FThumbNailHeight,
                                         UseMonoThumbNail ? PixelFormat::Bit1 : PixelFormat::Bit24);
}

void TQXPDFDevice::FinishThumbnail() {
  if (!UseThumbNail || !FThumbNail) return;
  if (RotateThumbNail)
    CurrentPage->AddThumb(Turned(*FThumbNail, CurrentPage->Rotate != 270));
  else
    CurrentPage->AddThumb(*FThumbNail);
  Fill(*FThumbNail, {0, 0, FThumbNail->Width(), FThumbNail->Height()}, 0xFFFFFF);
}

void TQXPDFDevice::PSThumbnailFillRect(int32_t x, int32_t y, int32_t w, int32_t h, Colour color) {
  if (FThumbNailLock || !LastStream || LastStream->FIsForm || !UseThumbNail || !FThumbNail) return;
  TQXPoint a = PointToDevice(x, y);
  TQXPoint b = PointToDevice(Round(double(x) + w), Round(double(y) + h));
  auto [left, right] = std::minmax(a.x, b.x);
  auto [top, bottom] = std::minmax(a.y, b.y);
  TQXRect box = OnThumbnail(left, top, right, bottom);
  // Neighbours stay apart where there is room for it.
  if (box.right - box.left > 2 && box.bottom - box.top > 2)
    box = {box.left + 1, box.top + 1, box.right - 1, box.bottom - 1};
  Fill(*FThumbNail, box, color);
}

// False when its texts and pictures are to leave bars instead.
bool TQXPDFDevice::PlayOnThumbnail(std::span<const uint8_t> records, int32_t x, int32_t y, int32_t w,
                                   int32_t h) {
  if (!UseThumbNail || LastXForm || (UseMonoThumbNail && FPDFAMode == vexaaOff)) return false;
  if (!FThumbNail) InitThumbnail();
  double unitX = 72.0 / PageXResolution, unitY = 72.0 / PageYResolution;
  TQXRect area = OnThumbnail(x * unitX, y * unitY, (double(x) + w) * unitX, (double(y) + h) * unitY);
  if (w <= 0 || h <= 0) area = {0, 0, FThumbNail->Width(), FThumbNail->Height()};
  PlayIntoBitmap(records, *FThumbNail, area);
  return true;
}

}  // namespace vexa
