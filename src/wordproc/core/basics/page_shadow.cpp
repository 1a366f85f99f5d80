#include "wordproc/core/basics/page_shadow.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "wordproc/core/basics/canvas_tools.h"

namespace vexa {
namespace {

constexpr int32_t kTile = 14;
constexpr Colour kDesktop = 0xE6E1DC;

// The page's edges run through the middle of the outer tiles; light comes from above.
TBitmap MakeShadow(Colour shade, double strength) {
  constexpr double kReach = 5.5;
  constexpr double kLeft = kTile / 2, kRight = 3 * kTile - kTile / 2, kShift = 1;
  TBitmap bitmap(3 * kTile, 3 * kTile);
  for (int32_t y = 0; y < bitmap.Height(); ++y)
    for (int32_t x = 0; x < bitmap.Width(); ++x) {
      const double centreX = x + 0.5, centreY = y + 0.5 - kShift;
      const double distance = std::hypot(std::max({kLeft - centreX, centreX - kRight, 0.0}),
                                         std::max({kLeft - centreY, centreY - kRight, 0.0}));
      const double light = std::min(distance / kReach, 1.0);
      const double part = strength * (1 - light) * (1 - light);
      auto mix = [&](uint8_t desktop, uint8_t dark) {
        return static_cast<uint8_t>(std::lround(desktop + (dark - desktop) * part));
      };
      bitmap.SetPixel(x, y,
                      Rgb(mix(RedOf(kDesktop), RedOf(shade)), mix(GreenOf(kDesktop), GreenOf(shade)),
                          mix(BlueOf(kDesktop), BlueOf(shade))));
    }
  return bitmap;
}

const TBitmap& BuiltInShadow(bool selected) {
  static const TBitmap& normal = *new TBitmap(MakeShadow(0x404040, 0.8));
  static const TBitmap& marked = *new TBitmap(MakeShadow(0xC06000, 1));
  return selected ? marked : normal;
}

class ShadowPainter {
 public:
  ShadowPainter(TCanvas& canvas, const TBitmap& bitmap, bool secondHalf) : canvas_(canvas), bitmap_(bitmap) {
    const bool twoGrids = int64_t{bitmap.Width()} >= int64_t{bitmap.Height()} * 2 - 1;
    width_ = bitmap.Width() / (twoGrids ? 6 : 3);
    height_ = bitmap.Height() / 3;
    if (twoGrids && secondHalf) offset_ = bitmap.Height();
  }

  void Paint(const TQXRect& page) {
    if (width_ < 1 || height_ < 1 || width_ / 2 >= page.Width() || height_ / 2 >= page.Height()) return;
    const int32_t left = page.left - width_ / 2, right = page.right - width_ / 2;
    const int32_t top = page.top - height_ / 2, bottom = page.bottom - height_ / 2;
    for (int32_t column : {0, 2})
      for (int64_t y = page.top; y < bottom; y += height_)
        Tile(column == 0 ? left : right, static_cast<int32_t>(y), column, 1);
    for (int32_t row : {0, 2})
      for (int64_t x = page.left; x < right; x += width_)
        Tile(static_cast<int32_t>(x), row == 0 ? top : bottom, 1, row);
    Tile(left, top, 0, 0);
    Tile(right, top, 2, 0);
    Tile(left, bottom, 0, 2);
    Tile(right, bottom, 2, 2);
  }

 private:
  // Every second tile of an edge is mirrored along it, so that their ends meet.
  void Tile(int32_t x, int32_t y, int32_t column, int32_t row) {
    TQXRect part{offset_ + column * width_, row * height_, offset_ + (column + 1) * width_,
                 (row + 1) * height_};
    if ((column == 1 || row == 1) && std::exchange(mirrored_, !mirrored_)) {
      if (column == 1)
        std::swap(part.left, part.right);
      else
        std::swap(part.top, part.bottom);
    }
    canvas_.CopyRect({x, y, x + width_, y + height_}, bitmap_, part);
  }

  TCanvas& canvas_;
  const TBitmap& bitmap_;
  int32_t width_ = 0, height_ = 0, offset_ = 0;
  bool mirrored_ = false;
};

}  // namespace

Colour QXPaintPageShadow(TCanvas* canvas, TQXRect page, bool fill, bool selected, const TBitmap* bitmap) {
  if (!bitmap || bitmap->Empty()) bitmap = &BuiltInShadow(selected);
  const Colour desktop = bitmap->Pixel(0, 0);
  if (!canvas) return desktop;

  QXKeep brush(canvas->Brush());
  if (fill) {
    canvas->Brush().SetStyle(TBrushStyle::Solid);
    canvas->Brush().SetColour(desktop);
    canvas->FillRect(canvas->ClipRect());
  }
  if (page.left > page.right) std::swap(page.left, page.right);
  if (page.top > page.bottom) std::swap(page.top, page.bottom);

  DeviceContext& dc = canvas->Context();
  dc.Save();
  dc.ExcludeClipRect(page);
  ShadowPainter(*canvas, *bitmap, selected).Paint(page);
  dc.Restore();

  if (canvas->Pen().Style() != PenStyle::Clear) {
    canvas->Pen().SetWidth(0);
    canvas->Brush().SetStyle(TBrushStyle::Clear);
    canvas->Rectangle(page);
  }
  return desktop;
}

}  // namespace vexa
