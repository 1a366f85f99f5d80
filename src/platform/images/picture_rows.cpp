#include "platform/images/picture_rows.h"

#include <algorithm>

namespace vexa {

uint8_t LightestOf(std::span<const Colour> palette) {
  const auto light = [](Colour colour) { return RedOf(colour) + GreenOf(colour) + BlueOf(colour); };
  return static_cast<uint8_t>(std::ranges::max_element(palette, {}, light) - palette.begin());
}

TBitmap ReadBitmap(PictureRows& rows) {
  constexpr uint8_t kOpaque = 255;
  TBitmap bitmap(rows.width, rows.height, rows.hasAlpha ? PixelFormat::Bit32 : PixelFormat::Bit24);
  bitmap.dotsPerInch = rows.dotsPerInch;
  const size_t width = static_cast<size_t>(rows.width), step = rows.hasAlpha ? 4 : 3;
  std::vector<uint8_t> pixels(width * static_cast<size_t>(rows.channels)), alpha(rows.hasAlpha ? width : 0);
  bool isOpaque = true;
  for (int32_t y = 0; y < rows.height; ++y) {
    rows.Next(pixels.data(), alpha.data());
    uint8_t* to = bitmap.Row(y);
    for (size_t x = 0; x < width; ++x, to += step) {
      Colour colour = 0;
      if (rows.channels == 3)
        colour = Rgb(pixels[3 * x], pixels[3 * x + 1], pixels[3 * x + 2]);
      else
        colour = rows.palette.empty() ? Rgb(pixels[x], pixels[x], pixels[x]) : rows.palette[pixels[x]];
      to[0] = BlueOf(colour);
      to[1] = GreenOf(colour);
      to[2] = RedOf(colour);
      if (rows.hasAlpha) to[3] = alpha[x];
    }
    isOpaque = isOpaque && std::ranges::all_of(alpha, [](uint8_t value) { return value == kOpaque; });
  }
  if (rows.hasAlpha && isOpaque) bitmap.SetFormat(PixelFormat::Bit24);
  bitmap.SetHasAlpha(!isOpaque);
  return bitmap;
}

}  // namespace vexa
