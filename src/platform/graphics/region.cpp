#include "platform/graphics/region.h"

#include <cairo.h>

#include <algorithm>

#include "platform/graphics/device_context.h"

namespace vexa {
namespace {

// Far outside of every picture, and far from where sums of coordinates overflow.
constexpr int32_t kFar = 1 << 28;

std::shared_ptr<cairo_region_t> Keep(cairo_region_t* region) {
  if (cairo_region_status(region) != CAIRO_STATUS_SUCCESS) throw std::bad_alloc();
  return {region, cairo_region_destroy};
}

}  // namespace

TQXRect Intersection(const TQXRect& a, const TQXRect& b) {
  const TQXRect both{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                     std::min(a.bottom, b.bottom)};
  return both.left < both.right && both.top < both.bottom ? both : TQXRect{};
}

Region::Region(std::span<const TQXRect> rects) {
  std::vector<cairo_rectangle_int_t> boxes;
  boxes.reserve(rects.size());
  for (const TQXRect& rect : rects) {
    auto near = [](int32_t value) { return std::clamp(value, -kFar, kFar); };
    int32_t left = near(std::min(rect.left, rect.right)), right = near(std::max(rect.left, rect.right));
    int32_t top = near(std::min(rect.top, rect.bottom)), bottom = near(std::max(rect.top, rect.bottom));
    if (left < right && top < bottom) boxes.push_back({left, top, right - left, bottom - top});
  }
  region_ = Keep(cairo_region_create_rectangles(boxes.data(), static_cast<int>(boxes.size())));
}

TQXRect Region::Box() const {
  cairo_rectangle_int_t box;
  cairo_region_get_extents(region_.get(), &box);
  return {box.x, box.y, box.x + box.width, box.y + box.height};
}

std::vector<TQXRect> Region::Rects() const {
  std::vector<TQXRect> rects(cairo_region_num_rectangles(region_.get()));
  for (size_t i = 0; i < rects.size(); ++i) {
    cairo_rectangle_int_t box;
    cairo_region_get_rectangle(region_.get(), static_cast<int>(i), &box);
    rects[i] = {box.x, box.y, box.x + box.width, box.y + box.height};
  }
  return rects;
}

cairo_region_t* Region::Own() {
  if (region_.use_count() > 1) region_ = Keep(cairo_region_copy(region_.get()));
  return region_.get();
}

void Region::Combine(const Region& other, ClipMode mode) {
  switch (mode) {
    case ClipMode::And: cairo_region_intersect(Own(), other.region_.get()); break;
    case ClipMode::Or: cairo_region_union(Own(), other.region_.get()); break;
    case ClipMode::Xor: cairo_region_xor(Own(), other.region_.get()); break;
    case ClipMode::Difference: cairo_region_subtract(Own(), other.region_.get()); break;
    case ClipMode::Copy: region_ = other.region_; break;
  }
}

void Region::Offset(int32_t dx, int32_t dy) {
  cairo_region_translate(Own(), std::clamp(dx, -kFar, kFar), std::clamp(dy, -kFar, kFar));
}

Region Region::Frame(int32_t width, int32_t height) const {
  width = std::clamp(width, -kFar, kFar);
  height = std::clamp(height, -kFar, kFar);
  Region inner = *this;
  for (TQXPoint by : {TQXPoint{width, 0}, {-width, 0}, {0, height}, {0, -height}}) {
    Region moved = *this;
    moved.Offset(by.x, by.y);
    inner.Combine(moved, ClipMode::And);
  }
  Region frame = *this;
  frame.Combine(inner, ClipMode::Difference);
  return frame;
}

}  // namespace vexa
