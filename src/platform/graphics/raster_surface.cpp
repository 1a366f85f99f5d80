#include "platform/graphics/raster_surface.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "platform/graphics/device_context.h"
#include "platform/graphics/raster_operations.h"
#include "platform/images/picture_rows.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

constexpr size_t kMaxClipShapes = 8;  // more of them are turned into pixels

CairoPtr<cairo_surface_t> MakeSurface(cairo_format_t format, int32_t width, int32_t height) {
  CairoPtr<cairo_surface_t> surface(cairo_image_surface_create(format, width, height));
  if (cairo_surface_status(surface.get()) == CAIRO_STATUS_NO_MEMORY) throw std::bad_alloc();
  if (cairo_surface_status(surface.get()) != CAIRO_STATUS_SUCCESS)
    throw Error("The picture is too large to draw on");
  return surface;
}

// Other errors come from drawings that are impossible, of which nothing is to be seen.
void RequireMemory(cairo_t* cairo) {
  if (cairo_status(cairo) == CAIRO_STATUS_NO_MEMORY) throw std::bad_alloc();
}

// A clip whose edges are all level or upright is taken as boxes by the drawing library, which ends the
// process when they lie between pixels and a line runs past them. One slanted edge, out of sight, prevents
// that.
void AddSlant(cairo_t* cairo) {
  cairo_move_to(cairo, -2, -2);
  cairo_line_to(cairo, -1, -1);
  cairo_line_to(cairo, -2, -1);
  cairo_close_path(cairo);
}

uint32_t* PixelRow(cairo_surface_t* surface, int32_t y) {
  return reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(surface) +
                                     size_t(y) * cairo_image_surface_get_stride(surface));
}

// The first pixel from x on that a shape covers by half or more, or does not.
int32_t FindCovered(const uint8_t* row, int32_t x, int32_t width, bool covered) {
  constexpr uint64_t kHalves = 0x8080808080808080;
  const uint64_t passed = covered ? 0 : kHalves;
  const auto passes = [&](int32_t at) {
    uint64_t eight;
    std::memcpy(&eight, row + at, sizeof eight);
    return (eight & kHalves) == passed;
  };
  while (x + 8 <= width && passes(x)) x += 8;
  while (x < width && (row[x] >= 128) != covered) ++x;
  return x;
}

uint32_t Multiplied(const uint8_t* p, uint32_t alpha) {
  auto part = [&](int i) { return (p[i] * alpha + 127) / 255; };
  return alpha << 24 | part(2) << 16 | part(1) << 8 | part(0);
}

uint8_t Divided(uint32_t value, uint32_t alpha) {
  return static_cast<uint8_t>(alpha == 0 ? 255 : std::min<uint32_t>(255, (value * 255 + alpha / 2) / alpha));
}

}  // namespace

CairoPtr<cairo_surface_t> PixelBlock::Surface() {
  return CairoPtr<cairo_surface_t>(cairo_image_surface_create_for_data(
      reinterpret_cast<uint8_t*>(pixels.data()), hasAlpha ? CAIRO_FORMAT_ARGB32 : CAIRO_FORMAT_RGB24, width,
      height, width * 4));
}

PixelBlock TakePixels(const TBitmap& bitmap, const TQXRect& part, Colour transparent) {
  PixelBlock block;
  block.width = part.Width();
  block.height = part.Height();
  block.hasAlpha = bitmap.HasAlpha() || transparent != kNoColour;
  block.pixels.resize(size_t(block.width) * block.height);
  const auto shown = [transparent](uint32_t pixel) {
    const bool isHole = transparent != kNoColour &&
                        Rgb(uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel)) == transparent;
    return isHole ? 0 : pixel;
  };
  uint32_t* out = block.pixels.data();
  const int bits = static_cast<int>(bitmap.Format());
  if (bits <= 8) {
    std::array<uint32_t, 256> colours;
    colours.fill(shown(OpaquePixel(0)));
    for (size_t i = 0; i < std::min(bitmap.Palette().size(), colours.size()); ++i)
      colours[i] = shown(OpaquePixel(bitmap.Palette()[i]));
    std::vector<uint8_t> numbers(static_cast<size_t>(part.right));
    for (int32_t y = part.top; y < part.bottom; ++y) {
      SplitNumbers(bitmap.Row(y), bits, part.right, numbers.data());
      for (int32_t x = part.left; x < part.right; ++x) *out++ = colours[numbers[static_cast<size_t>(x)]];
    }
    return block;
  }
  const size_t step = static_cast<size_t>(bits) / 8;
  for (int32_t y = part.top; y < part.bottom; ++y) {
    const uint8_t* p = bitmap.Row(y) + static_cast<size_t>(part.left) * step;
    for (int32_t x = part.left; x < part.right; ++x, p += step)
      *out++ = shown(bitmap.HasAlpha() ? Multiplied(p, p[3]) : 0xFF000000 | p[2] << 16 | p[1] << 8 | p[0]);
  }
  return block;
}

void AddPath(cairo_t* cairo, const Path& path) {
  // Beyond some millions, coordinates overflow in the drawing library; nothing can be seen out there.
  static constexpr double kFar = 4e6;
  auto near = [](double value) { return std::isfinite(value) ? std::clamp(value, -kFar, kFar) : 0; };
  const PointF* p = path.Points().data();
  for (Path::Step step : path.Steps()) {
    switch (step) {
      case Path::Step::Move:
        cairo_move_to(cairo, near(p->x), near(p->y));
        ++p;
        break;
      case Path::Step::Line:
        cairo_line_to(cairo, near(p->x), near(p->y));
        ++p;
        break;
      case Path::Step::Curve:
        cairo_curve_to(cairo, near(p[0].x), near(p[0].y), near(p[1].x), near(p[1].y), near(p[2].x),
                       near(p[2].y));
        p += 3;
        break;
      case Path::Step::Close: cairo_close_path(cairo); break;
    }
  }
}

RasterSurface::RasterSurface(TBitmap& bitmap) : bitmap_(bitmap) {
  int32_t width = bitmap.Width(), height = bitmap.Height();
  if (bitmap.Empty()) throw Error("There are no pixels to draw on");
  if (bitmap.Format() == PixelFormat::Bit32 && !bitmap.HasAlpha()) {
    surface_.reset(cairo_image_surface_create_for_data(bitmap.Row(0), CAIRO_FORMAT_RGB24, width, height,
                                                       bitmap.Stride()));
  } else {
    PixelBlock block = TakePixels(bitmap, Bounds());
    surface_ = block.Surface();
    pixels_ = std::move(block.pixels);
  }
  if (cairo_surface_status(surface_.get()) != CAIRO_STATUS_SUCCESS)
    throw Error("The picture is too large to draw on");
  cairo_.reset(cairo_create(surface_.get()));
  limit_.region = clip_.region = Region(Bounds());
}

void RasterSurface::RequireWhole() const {
  if (lacksDrawing_) throw std::bad_alloc();
  RequireMemory(cairo_.get());
}

void RasterSurface::Flush() {
  cairo_surface_flush(surface_.get());
  if (pixels_.empty()) return;
  const uint32_t* p = pixels_.data();
  for (int32_t y = 0; y < bitmap_.Height(); ++y) {
    uint8_t* row = bitmap_.Row(y);
    if (bitmap_.Format() == PixelFormat::Bit24) {
      for (int32_t x = 0; x < bitmap_.Width(); ++x, ++p, row += 3) {
        row[0] = static_cast<uint8_t>(*p);
        row[1] = static_cast<uint8_t>(*p >> 8);
        row[2] = static_cast<uint8_t>(*p >> 16);
      }
    } else if (bitmap_.Format() == PixelFormat::Bit32) {
      for (int32_t x = 0; x < bitmap_.Width(); ++x, ++p, row += 4) {
        uint32_t alpha = *p >> 24;
        for (int i = 0; i < 3; ++i) row[i] = Divided(*p >> 8 * i & 255, alpha);
        row[3] = static_cast<uint8_t>(alpha);
      }
    } else {
      for (int32_t x = 0; x < bitmap_.Width(); ++x, ++p) {
        Colour colour = Rgb(uint8_t(*p >> 16), uint8_t(*p >> 8), uint8_t(*p));
        // Looking for the nearest colour of a palette takes long; most pixels have not changed.
        if (bitmap_.Pixel(x, y) != colour) bitmap_.SetPixel(x, y, colour);
      }
    }
  }
}

cairo_t* RasterSurface::Cairo() {
  // A context that was given something impossible, such as a matrix without an inverse, draws no more.
  if (const cairo_status_t status = cairo_status(cairo_.get()); status != CAIRO_STATUS_SUCCESS) {
    lacksDrawing_ = lacksDrawing_ || status == CAIRO_STATUS_NO_MEMORY;
    cairo_.reset(cairo_create(surface_.get()));
    clipApplied_ = false;
  }
  if (!clipApplied_) {
    cairo_reset_clip(cairo_.get());
    ApplyClip(cairo_.get());
    clipApplied_ = true;
  }
  return cairo_.get();
}

void RasterSurface::ApplyClip(cairo_t* cairo) {
  cairo_antialias_t kept = cairo_get_antialias(cairo);
  cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
  cairo_new_path(cairo);
  for (const TQXRect& rect : clip_.region.Rects())
    cairo_rectangle(cairo, rect.left, rect.top, rect.Width(), rect.Height());
  cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_WINDING);
  cairo_clip(cairo);
  cairo_set_antialias(cairo, kept);
  for (const Clip::Shape& shape : clip_.shapes) {
    AddPath(cairo, *shape.path);
    AddSlant(cairo);
    cairo_set_fill_rule(cairo, shape.winding ? CAIRO_FILL_RULE_WINDING : CAIRO_FILL_RULE_EVEN_ODD);
    cairo_clip(cairo);
  }
}

void RasterSurface::SetClip(Clip clip) {
  clipApplied_ = false;
  clip_ = std::move(clip);
}

void RasterSurface::RestoreClip(int32_t levels) {
  Kept kept = std::move(saved_[saved_.size() - levels]);
  saved_.resize(saved_.size() - levels);
  limit_ = std::move(kept.limit);
  SetClip(std::move(kept.clip));
}

void RasterSurface::CombineClip(const Region& region, ClipMode mode) {
  clipApplied_ = false;
  if (mode == ClipMode::Copy) {
    ResetClip();
    mode = ClipMode::And;
  }
  if (mode == ClipMode::Or || mode == ClipMode::Xor) Settle();
  clip_.region.Combine(region, mode);
  if (mode == ClipMode::Or || mode == ClipMode::Xor) clip_.region.Combine(limit_.region, ClipMode::And);
}

void RasterSurface::CombineClip(const Path& path, bool winding, ClipMode mode) {
  PointF a, b;
  if (path.IsRectangle(a, b)) {
    auto pixel = [](double value) { return static_cast<int32_t>(std::clamp(std::round(value), -1e8, 1e8)); };
    return CombineClip(Region({pixel(a.x), pixel(a.y), pixel(b.x), pixel(b.y)}), mode);
  }
  if (mode == ClipMode::And || mode == ClipMode::Copy) {
    clipApplied_ = false;
    if (mode == ClipMode::Copy) clip_ = limit_;
    if (clip_.shapes.size() >= kMaxClipShapes) Settle();
    clip_.shapes.push_back({std::make_shared<Path>(path), winding});
    return;
  }
  Region shape = Rasterize(Bounds(), [&](cairo_t* cairo) {
    AddPath(cairo, path);
    cairo_set_fill_rule(cairo, winding ? CAIRO_FILL_RULE_WINDING : CAIRO_FILL_RULE_EVEN_ODD);
    cairo_fill(cairo);
  });
  CombineClip(shape, mode);
}

void RasterSurface::OffsetClip(int32_t dx, int32_t dy) {
  clipApplied_ = false;
  Settle();
  clip_.region.Offset(dx, dy);
  clip_.region.Combine(limit_.region, ClipMode::And);
}

void RasterSurface::Settle() {
  if (clip_.shapes.empty()) return;
  clip_.region = Rasterize(ClipBounds(), [&](cairo_t* cairo) {
    ApplyClip(cairo);
    cairo_paint(cairo);
  });
  clip_.shapes.clear();
}

// The pixels that a painter covers by half or more.
Region RasterSurface::Rasterize(const TQXRect& bounds, const Painter& shape) {
  if (bounds == TQXRect{}) return {};
  CairoPtr<cairo_surface_t> mask = MakeSurface(CAIRO_FORMAT_A8, bounds.Width(), bounds.Height());
  CairoPtr<cairo_t> cairo(cairo_create(mask.get()));
  cairo_translate(cairo.get(), -bounds.left, -bounds.top);
  shape(cairo.get());
  RequireMemory(cairo.get());
  cairo_surface_flush(mask.get());
  const uint8_t* row = cairo_image_surface_get_data(mask.get());
  std::vector<TQXRect> rects;
  size_t previous = 0;  // where the rectangles of the row above start
  for (int32_t y = bounds.top; y < bounds.bottom; ++y, row += cairo_image_surface_get_stride(mask.get())) {
    size_t first = rects.size();
    for (int32_t x = 0; x < bounds.Width();) {
      if (row[x] < 128) {
        ++x;
        continue;
      }
      int32_t start = x;
      while (x < bounds.Width() && row[x] >= 128) ++x;
      rects.push_back({bounds.left + start, y, bounds.left + x, y + 1});
    }
    // A row like the one above makes its rectangles higher.
    size_t count = rects.size() - first;
    bool same = count > 0 && count == first - previous;
    for (size_t i = 0; same && i < count; ++i) {
      const TQXRect &above = rects[previous + i], &here = rects[first + i];
      same = above.bottom == y && above.left == here.left && above.right == here.right;
    }
    if (same) {
      for (size_t i = 0; i < count; ++i) rects[previous + i].bottom = y + 1;
      rects.resize(first);
    } else {
      previous = first;
    }
  }
  return Region(rects);
}

void RasterSurface::Combine(const TQXRect& wanted, uint8_t operation, const Painter& shape,
                            const Pattern& pattern, const Painter& source) {
  TQXRect bounds = Intersection(wanted, ClipBounds());
  if (bounds == TQXRect{}) return;
  int32_t width = bounds.Width(), height = bounds.Height();
  auto layer = [&](cairo_format_t format, int32_t rows, const Painter& painter, bool clipped) {
    CairoPtr<cairo_surface_t> surface = MakeSurface(format, width, rows);
    CairoPtr<cairo_t> cairo(cairo_create(surface.get()));
    cairo_translate(cairo.get(), -bounds.left, -bounds.top);
    if (clipped) ApplyClip(cairo.get());
    if (painter) painter(cairo.get());
    RequireMemory(cairo.get());
    cairo_surface_flush(surface.get());
    return surface;
  };
  CairoPtr<cairo_surface_t> mask = layer(CAIRO_FORMAT_A8, height, shape, true);
  CairoPtr<cairo_surface_t> patterns, sources;
  if (UsesPattern(operation))
    patterns = layer(CAIRO_FORMAT_RGB24, pattern.plain ? 1 : height, pattern.paint, false);
  if (UsesSource(operation)) sources = layer(CAIRO_FORMAT_RGB24, height, source, false);

  cairo_surface_flush(surface_.get());
  const auto rowOf = [](const CairoPtr<cairo_surface_t>& surface, int32_t y, int32_t x) {
    return surface ? PixelRow(surface.get(), y) + x : nullptr;
  };
  for (int32_t y = 0; y < height; ++y) {
    uint32_t* there = PixelRow(surface_.get(), bounds.top + y) + bounds.left;
    const uint8_t* covered =
        cairo_image_surface_get_data(mask.get()) + size_t(y) * cairo_image_surface_get_stride(mask.get());
    // Lines cover few of the pixels between their ends.
    for (int32_t x = FindCovered(covered, 0, width, true); x < width;) {
      const int32_t end = FindCovered(covered, x, width, false);
      const std::span<uint32_t> pixels(there + x, end - x);
      CombineRow(operation, rowOf(patterns, pattern.plain ? 0 : y, x), rowOf(sources, y, x), pixels.data(),
                 pixels);
      for (uint32_t& pixel : pixels) pixel |= 0xFF000000;
      x = FindCovered(covered, end, width, true);
    }
  }
  cairo_surface_mark_dirty(surface_.get());
}

}  // namespace vexa
