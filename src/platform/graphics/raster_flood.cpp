// Fills an area that ends where the colour of the pixels changes.
#include <cstring>

#include "platform/graphics/raster_context.h"
#include "platform/graphics/raster_surface.h"

namespace vexa {

Region RasterSurface::Flood(TQXPoint start, Colour colour, bool untilColour) {
  TQXRect clip = ClipBounds();
  if (start.x < clip.left || start.y < clip.top || start.x >= clip.right || start.y >= clip.bottom) return {};
  int32_t width = clip.Width(), height = clip.Height();
  cairo_surface_flush(surface_.get());
  const uint8_t* pixels = cairo_image_surface_get_data(surface_.get());
  size_t stride = cairo_image_surface_get_stride(surface_.get());
  uint32_t wanted = RedOf(colour) << 16 | GreenOf(colour) << 8 | BlueOf(colour);
  std::vector<bool> seen(size_t(width) * height);
  auto open = [&](int32_t x, int32_t y) {
    if (x < 0 || y < 0 || x >= width || y >= height || seen[size_t(y) * width + x]) return false;
    uint32_t pixel;
    std::memcpy(&pixel, pixels + (size_t(y) + clip.top) * stride + (size_t(x) + clip.left) * 4, 4);
    return ((pixel & 0xFFFFFF) == wanted) != untilColour;
  };

  std::vector<TQXRect> runs;
  std::vector<TQXPoint> next{{start.x - clip.left, start.y - clip.top}};
  while (!next.empty()) {
    auto [x, y] = next.back();
    next.pop_back();
    if (!open(x, y)) continue;
    int32_t left = x, right = x + 1;
    while (open(left - 1, y)) --left;
    while (open(right, y)) ++right;
    for (int32_t i = left; i < right; ++i) seen[size_t(y) * width + i] = true;
    runs.push_back({clip.left + left, clip.top + y, clip.left + right, clip.top + y + 1});
    // One point for each run of the rows above and below is enough.
    for (int32_t row : {y - 1, y + 1})
      for (int32_t i = left; i < right; ++i)
        if (open(i, row) && (i == left || !open(i - 1, row))) next.push_back({i, row});
  }
  return Region(runs);
}

void RasterContext::FloodFill(int32_t x, int32_t y, Colour colour, bool untilColour) {
  TQXPoint start = LogicalToDevice({x, y});
  if (State().brush.style == BrushStyle::Clear) return;
  Region area = surface_->Flood(start, colour, untilColour);
  cairo_t* cairo = surface_->Cairo();
  CairoState kept(cairo);
  cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
  cairo_new_path(cairo);
  for (const TQXRect& rect : area.Rects())
    cairo_rectangle(cairo, rect.left, rect.top, rect.Width(), rect.Height());
  cairo_clip(cairo);
  PaintBrush(cairo);
}

}  // namespace vexa
