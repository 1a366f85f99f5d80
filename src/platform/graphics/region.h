// A set of pixels, kept as rectangles.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "platform/runtime/types.h"

struct _cairo_region;

namespace vexa {

enum class ClipMode : int32_t;

// All zeros when they share no pixel.
TQXRect Intersection(const TQXRect& a, const TQXRect& b);

class Region {
 public:
  Region() : Region(std::span<const TQXRect>{}) {}
  explicit Region(const TQXRect& rect) : Region(std::span(&rect, 1)) {}
  explicit Region(std::span<const TQXRect> rects);

  TQXRect Box() const;
  std::vector<TQXRect> Rects() const;  // they do not overlap

  void Combine(const Region& other, ClipMode mode);
  void Offset(int32_t dx, int32_t dy);
  // The part that lies closer to the edge than the given width and height.
  Region Frame(int32_t width, int32_t height) const;

 private:
  _cairo_region* Own();  // for changing: others may share what is there
  std::shared_ptr<_cairo_region> region_;
};

}  // namespace vexa
