// Draws on a bitmap.
#pragma once

#include <memory>
#include <optional>

#include "platform/graphics/device_context.h"

struct _cairo;

namespace vexa {

class RasterSurface;
struct PixelBlock;

class RasterContext : public DeviceContext {
 public:
  // The bitmap has all that was drawn once the context is gone, or after Flush. Until then leave it alone.
  explicit RasterContext(TBitmap& bitmap, int32_t dotsPerInch = 96);
  ~RasterContext() override;
  void Flush();
  // Throws when memory was too short for a part of what was drawn. A picture that goes out asks this first.
  void RequireWhole() const;

  void IntersectClipRect(const TQXRect& rect) override;
  void ExcludeClipRect(const TQXRect& rect) override;
  void OffsetClip(int32_t dx, int32_t dy) override;
  void SelectClipRegion(std::span<const TQXRect> rects, ClipMode mode) override;
  void ResetClip() override;
  void LimitClip() override;
  void SelectClipPath(ClipMode mode) override;

  void PatternFill(const TQXRect& rect, uint32_t operation) override;
  void GradientFill(std::span<const GradientVertex> vertices, std::span<const uint32_t> indexes,
                    GradientMode mode) override;
  void SetPixel(int32_t x, int32_t y, Colour colour) override;
  void FloodFill(int32_t x, int32_t y, Colour colour, bool untilColour) override;
  void ExtTextOut(int32_t x, int32_t y, uint32_t options, const TQXRect* box, std::u16string_view text,
                  std::span<const int32_t> advances) override;
  void TransferBitmap(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                      uint32_t operation) override;
  void AlphaBlend(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part, uint8_t alpha) override;
  void TransparentTransfer(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                           Colour transparent) override;

 protected:
  void MappingChanged(Mapping change) override;
  void Saving() override;
  void Restored(int32_t levels) override;
  void Paint(const Path& path, bool stroke, bool fill) override;

 private:
  void Stroke(const Path& path);
  void Fill(const Path& path);
  void PaintBrush(_cairo* cairo) const;
  double ScreenDot() const;
  double PatternScale() const;
  // Where a rectangle lies on the device, on whole pixels when its sides are level and upright.
  Path TargetPath(const TQXRect& target) const;
  void DrawPixels(PixelBlock block, const TQXRect& target, uint8_t table, double alpha);
  // The operator of the drawing library that comes to the same; none when only bits will do.
  std::optional<int> BlendFor(uint8_t table, const TQXRect& target, bool sameSize);

  std::unique_ptr<RasterSurface> surface_;
  TQXRect inverted_;  // the target of a picture that inverted what was there, until another one undoes it
};

}  // namespace vexa
