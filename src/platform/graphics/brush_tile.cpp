/*
 * Makes the pixels that a brush repeats: those of its bitmap for a pattern, an 8 by 8 square
 * worked out from x and y for a hatch. A pattern brush without a bitmap, or with an empty one,
 * ends like the remaining styles with a block that nothing was put in.
 */
#include "platform/graphics/brush_tile.h"

namespace vexa {
namespace {

constexpr int32_t kHatchSize = 8;

bool OnHatch(Hatch hatch, int32_t x, int32_t y) {
  constexpr int32_t kMiddle = 3;
  switch (hatch) {
    case Hatch::Horizontal: return y == kMiddle;
    case Hatch::Vertical: return x == kMiddle;
    case Hatch::ForwardDiagonal: return x == y;
    case Hatch::BackwardDiagonal: return x + y == kHatchSize - 1;
    case Hatch::Cross: return x == kMiddle || y == kMiddle;
    case Hatch::DiagonalCross: return x == y || x + y == kHatchSize - 1;
  }
  return true;
}

}  // namespace

PixelBlock BrushTile(const DeviceState& state) {
  const Brush& brush = state.brush;
  if (brush.style == BrushStyle::Pattern && brush.pattern && !brush.pattern->Empty()) {
    const TBitmap& bitmap = *brush.pattern;
    PixelBlock block = TakePixels(bitmap, bitmap.Bounds());
    // A 1 takes the background colour and a 0 the text colour. The highest bit is the leftmost
    // pixel: x = 10 reads byte 1, shifted down by 5.
    if (brush.takesTextColours && bitmap.Format() == PixelFormat::Bit1) {
      uint32_t* out = block.pixels.data();
      for (int32_t y = 0; y < block.height; ++y)
        for (int32_t x = 0; x < block.width; ++x)
          *out++ = OpaquePixel(bitmap.Row(y)[x / 8] >> (7 - x % 8) & 1 ? state.backColour : state.textColour);
    }
    return block;
  }
  PixelBlock block;
  if (brush.style != BrushStyle::Hatched) return block;
  block.width = block.height = kHatchSize;
  // Between the lines of a hatch the pixels are 0 unless the state is opaque, so the alpha has to
  // count.
  block.hasAlpha = true;
  for (int32_t y = 0; y < kHatchSize; ++y)
    for (int32_t x = 0; x < kHatchSize; ++x)
      block.pixels.push_back(OnHatch(brush.hatch, x, y) ? OpaquePixel(brush.colour)
                             : state.opaque             ? OpaquePixel(state.backColour)
                                                        : 0);
  return block;
}

}  // namespace vexa
