// The pixels that a RasterContext draws on, their clip, and how colours meet there.
#pragma once

#include <cairo.h>

#include <functional>
#include <memory>
#include <vector>

#include "platform/graphics/device_state.h"
#include "platform/graphics/path.h"
#include "platform/graphics/region.h"

namespace vexa {

struct CairoDeleter {
  void operator()(cairo_t* p) const { cairo_destroy(p); }
  void operator()(cairo_surface_t* p) const { cairo_surface_destroy(p); }
  void operator()(cairo_pattern_t* p) const { cairo_pattern_destroy(p); }
};
template <class T>
using CairoPtr = std::unique_ptr<T, CairoDeleter>;

// Brings back, at its end, the settings that a drawing context has now.
class CairoState {
 public:
  explicit CairoState(cairo_t* cairo) : cairo_(cairo) { cairo_save(cairo); }
  ~CairoState() { cairo_restore(cairo_); }
  CairoState(const CairoState&) = delete;
  CairoState& operator=(const CairoState&) = delete;

 private:
  cairo_t* cairo_;
};

// Pixels of a bitmap as the drawing library takes them: blue, green, red, alpha, multiplied with their alpha.
struct PixelBlock {
  int32_t width = 0, height = 0;
  bool hasAlpha = false;
  std::vector<uint32_t> pixels;
  CairoPtr<cairo_surface_t> Surface();  // it looks at the pixels, so they stay longer
};
constexpr uint32_t OpaquePixel(Colour colour) {
  return 0xFF000000 | RedOf(colour) << 16 | GreenOf(colour) << 8 | BlueOf(colour);
}

// A transparent colour becomes a hole.
PixelBlock TakePixels(const TBitmap& bitmap, const TQXRect& part, Colour transparent = kNoColour);

class RasterSurface {
 public:
  explicit RasterSurface(TBitmap& bitmap);
  void Flush();
  // Throws when memory was too short for a part of what was drawn.
  void RequireWhole() const;

  // With the clip in place.
  cairo_t* Cairo();
  TQXRect Bounds() const { return {0, 0, bitmap_.Width(), bitmap_.Height()}; }
  bool Monochrome() const { return bitmap_.Format() == PixelFormat::Bit1; }

  // The clip is a region, and paths whose smooth edges are kept.
  struct Clip {
    Region region;
    struct Shape {
      std::shared_ptr<const Path> path;
      bool winding;
    };
    std::vector<Shape> shapes;
  };
  TQXRect ClipBounds() const { return clip_.region.Box(); }
  void CombineClip(const Region& region, ClipMode mode);
  void CombineClip(const Path& path, bool winding, ClipMode mode);
  void OffsetClip(int32_t dx, int32_t dy);
  void ResetClip() { SetClip(limit_); }
  void LimitClip() { limit_ = clip_; }  // from here on, no clip reaches further
  void SaveClip() { saved_.push_back({clip_, limit_}); }
  void RestoreClip(int32_t levels);

  // Every painter is called with a context whose origin is that of this surface. The operation has three
  // operands: what pattern and source paint, and what is there; it holds where shape paints.
  using Painter = std::function<void(cairo_t*)>;
  struct Pattern {
    Painter paint;
    bool plain = false;  // one colour everywhere
  };
  void Combine(const TQXRect& bounds, uint8_t operation, const Painter& shape, const Pattern& pattern,
               const Painter& source);

  // The pixels that hang together with the start and have the colour, or reach until the colour comes.
  Region Flood(TQXPoint start, Colour colour, bool untilColour);

 private:
  struct Kept {
    Clip clip, limit;
  };
  void SetClip(Clip clip);
  void ApplyClip(cairo_t* cairo);
  Region Rasterize(const TQXRect& bounds, const Painter& shape);
  void Settle();  // turns the shapes of the clip into pixels

  TBitmap& bitmap_;
  std::vector<uint32_t> pixels_;  // unless the bitmap's own can be drawn on
  CairoPtr<cairo_surface_t> surface_;
  CairoPtr<cairo_t> cairo_;
  Clip clip_, limit_;
  std::vector<Kept> saved_;
  bool clipApplied_ = false;
  bool lacksDrawing_ = false;  // for want of memory
};

// Adds a path to a drawing context.
void AddPath(cairo_t* cairo, const Path& path);
inline void SetColour(cairo_t* cairo, Colour colour) {
  cairo_set_source_rgb(cairo, RedOf(colour) / 255.0, GreenOf(colour) / 255.0, BlueOf(colour) / 255.0);
}

}  // namespace vexa
