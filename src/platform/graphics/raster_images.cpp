// Pictures, pixels and colour runs on a bitmap.
#include <algorithm>
#include <cmath>

#include "platform/graphics/raster_context.h"
#include "platform/graphics/raster_operations.h"
#include "platform/graphics/raster_surface.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr uint8_t kCopyTable = TableOf(kRasterCopy);

// The part that lies on the bitmap, and the share of the target that belongs to it.
bool Fit(const TBitmap& bitmap, TQXRect& part, TQXRect& target) {
  if (part.left >= part.right || part.top >= part.bottom) return false;
  TQXRect whole = part;
  part = {std::max(part.left, 0), std::max(part.top, 0), std::min(part.right, bitmap.Width()),
          std::min(part.bottom, bitmap.Height())};
  if (part.left >= part.right || part.top >= part.bottom) return false;
  if (part == whole) return true;
  double x = (double(target.right) - target.left) / (double(whole.right) - whole.left);
  double y = (double(target.bottom) - target.top) / (double(whole.bottom) - whole.top);
  target = {Round(target.left + x * (double(part.left) - whole.left)),
            Round(target.top + y * (double(part.top) - whole.top)),
            Round(target.right - x * (double(whole.right) - part.right)),
            Round(target.bottom - y * (double(whole.bottom) - part.bottom))};
  return true;
}

}  // namespace

void RasterContext::DrawPixels(PixelBlock block, const TQXRect& target, uint8_t table, double alpha) {
  if (target.left == target.right || target.top == target.bottom) return;
  Path area = TargetPath(target);
  PointF corner = area.Points()[0], right = area.Points()[1], down = area.Points()[3];
  cairo_matrix_t toDevice;
  cairo_matrix_init(&toDevice, (right.x - corner.x) / block.width, (right.y - corner.y) / block.width,
                    (down.x - corner.x) / block.height, (down.y - corner.y) / block.height, corner.x,
                    corner.y);
  cairo_matrix_t toPicture = toDevice;
  if (cairo_matrix_invert(&toPicture) != CAIRO_STATUS_SUCCESS) return;

  TQXRect bounds = area.PixelBounds();
  if (bounds == TQXRect{}) return;
  double scaleX = std::hypot(toDevice.xx, toDevice.yx), scaleY = std::hypot(toDevice.xy, toDevice.yy);
  bool sameSize = (std::abs(toDevice.xx) == 1 && std::abs(toDevice.yy) == 1) || surface_->Monochrome();
  std::optional<int> blend = BlendFor(table, target, sameSize);
  // Much enlarged pixels keep their edges, as barcodes and drawings want it.
  bool smooth = blend && !sameSize && !(scaleX >= 2 && scaleY >= 2);

  CairoPtr<cairo_surface_t> surface = block.Surface();
  CairoPtr<cairo_pattern_t> picture(cairo_pattern_create_for_surface(surface.get()));
  cairo_pattern_set_extend(picture.get(), CAIRO_EXTEND_PAD);
  cairo_pattern_set_filter(picture.get(), smooth ? CAIRO_FILTER_GOOD : CAIRO_FILTER_NEAREST);
  cairo_pattern_set_matrix(picture.get(), &toPicture);
  auto shape = [&](cairo_t* cairo) {
    if (ToDevice().AxisAligned()) cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
    cairo_new_path(cairo);
    AddPath(cairo, area);
  };
  if (!blend) {
    surface_->Combine(
        bounds, table,
        [&](cairo_t* cairo) {
          shape(cairo);
          cairo_fill(cairo);
        },
        {[&](cairo_t* cairo) { PaintBrush(cairo); }, State().brush.style == BrushStyle::Solid},
        [&](cairo_t* cairo) {
          cairo_set_source(cairo, picture.get());
          cairo_paint(cairo);
        });
    return;
  }
  cairo_t* cairo = surface_->Cairo();
  CairoState kept(cairo);
  shape(cairo);
  cairo_clip(cairo);
  cairo_set_source(cairo, picture.get());
  cairo_set_operator(cairo, static_cast<cairo_operator_t>(*blend));
  cairo_paint_with_alpha(cairo, alpha);
}

// Operations on bits need the very bits of the picture. Two of them are mostly used to draw through a mask,
// though, and mean shades as well: when the picture is stretched, they keep soft edges. Not so between two
// inversions, which must undo each other to the bit.
std::optional<int> RasterContext::BlendFor(uint8_t table, const TQXRect& target, bool sameSize) {
  if (table == kCopyTable) return CAIRO_OPERATOR_OVER;
  bool between = inverted_ == target;
  if (table == TableOf(kRasterInvert)) inverted_ = between ? TQXRect{} : target;
  if (sameSize || between) return std::nullopt;
  if (table == TableOf(kRasterAnd)) return CAIRO_OPERATOR_MULTIPLY;
  if (table == TableOf(kRasterPaint)) return CAIRO_OPERATOR_SCREEN;
  return std::nullopt;
}

void RasterContext::TransferBitmap(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                                   uint32_t operation) {
  TQXRect from = part, to = target;
  if (Fit(bitmap, from, to)) DrawPixels(TakePixels(bitmap, from), to, TableOf(operation), 1);
}

void RasterContext::AlphaBlend(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                               uint8_t alpha) {
  TQXRect from = part, to = target;
  if (Fit(bitmap, from, to)) DrawPixels(TakePixels(bitmap, from), to, kCopyTable, alpha / 255.0);
}

void RasterContext::TransparentTransfer(const TQXRect& target, const TBitmap& bitmap, const TQXRect& part,
                                        Colour transparent) {
  TQXRect from = part, to = target;
  if (Fit(bitmap, from, to)) DrawPixels(TakePixels(bitmap, from, transparent & 0xFFFFFF), to, kCopyTable, 1);
}

void RasterContext::PatternFill(const TQXRect& rect, uint32_t operation) {
  uint8_t table = TableOf(operation);
  Path area = TargetPath(rect);
  TQXRect bounds = area.PixelBounds();
  if (bounds == TQXRect{}) return;
  if (UsesPattern(table) && State().brush.style == BrushStyle::Clear) return;
  auto fill = [&](cairo_t* cairo) {
    if (ToDevice().AxisAligned()) cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
    cairo_new_path(cairo);
    AddPath(cairo, area);
    cairo_clip(cairo);
  };
  bool plain = table == 0 || table == 0xFF || table == TableOf(kRasterBrush);
  if (!plain) {
    surface_->Combine(bounds, table,
                      [&](cairo_t* cairo) {
                        fill(cairo);
                        cairo_paint(cairo);
                      },
                      {[&](cairo_t* cairo) { PaintBrush(cairo); }, State().brush.style == BrushStyle::Solid},
                      {});
    return;
  }
  cairo_t* cairo = surface_->Cairo();
  CairoState kept(cairo);
  fill(cairo);
  if (table == TableOf(kRasterBrush)) {
    PaintBrush(cairo);
  } else {
    SetColour(cairo, table ? 0xFFFFFF : 0);
    cairo_paint(cairo);
  }
}

void RasterContext::SetPixel(int32_t x, int32_t y, Colour colour) {
  // As large as a pixel of the device that the point was meant for, and a whole one here at least.
  double size = std::max(1.0, std::round(State().base.MeanScale()));
  PointF at = ToDevice().Map(x, y);
  cairo_t* cairo = surface_->Cairo();
  CairoState kept(cairo);
  cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
  cairo_new_path(cairo);
  cairo_rectangle(cairo, std::clamp(std::round(at.x), -1e6, 1e6), std::clamp(std::round(at.y), -1e6, 1e6),
                  size, size);
  SetColour(cairo, colour);
  cairo_fill(cairo);
}

void RasterContext::GradientFill(std::span<const GradientVertex> vertices, std::span<const uint32_t> indexes,
                                 GradientMode mode) {
  size_t corners = mode == GradientMode::Triangles ? 3 : 2;
  auto at = [&](const GradientVertex& vertex) { return ToDevice().Map(vertex.point.x, vertex.point.y); };
  auto part = [](uint8_t value) { return value / 255.0; };
  for (; indexes.size() >= corners; indexes = indexes.subspan(corners)) {
    if (std::any_of(indexes.begin(), indexes.begin() + corners,
                    [&](uint32_t i) { return i >= vertices.size(); }))
      continue;
    const GradientVertex &first = vertices[indexes[0]], &second = vertices[indexes[1]];
    CairoPtr<cairo_pattern_t> pattern;
    Path area;
    if (mode == GradientMode::Triangles) {
      pattern.reset(cairo_pattern_create_mesh());
      cairo_mesh_pattern_begin_patch(pattern.get());
      for (unsigned i = 0; i < 3; ++i) {
        PointF p = at(vertices[indexes[i]]);
        if (i == 0) {
          cairo_mesh_pattern_move_to(pattern.get(), p.x, p.y);
          area.MoveTo(p);
        } else {
          cairo_mesh_pattern_line_to(pattern.get(), p.x, p.y);
          area.LineTo(p);
        }
      }
      area.Close();
      for (unsigned i = 0; i < 3; ++i) {
        Colour c = vertices[indexes[i]].colour;
        cairo_mesh_pattern_set_corner_color_rgb(pattern.get(), i, part(RedOf(c)), part(GreenOf(c)),
                                                part(BlueOf(c)));
      }
      cairo_mesh_pattern_end_patch(pattern.get());
    } else {
      TQXRect box{first.point.x, first.point.y, second.point.x, second.point.y};
      area = TargetPath(box);
      PointF from = area.Points()[0], to = area.Points()[mode == GradientMode::Horizontal ? 1 : 3];
      pattern.reset(cairo_pattern_create_linear(from.x, from.y, to.x, to.y));
      for (const GradientVertex* vertex : {&first, &second}) {
        Colour c = vertex->colour;
        cairo_pattern_add_color_stop_rgb(pattern.get(), vertex == &second, part(RedOf(c)), part(GreenOf(c)),
                                         part(BlueOf(c)));
      }
    }
    PointF a, b;
    if (!area.Bounds(a, b)) continue;
    // A mesh takes time by its whole extent, however little of it can be seen.
    constexpr double kLargestMesh = 32768;
    if (mode == GradientMode::Triangles && std::max(b.x - a.x, b.y - a.y) > kLargestMesh) continue;
    cairo_t* cairo = surface_->Cairo();
    CairoState kept(cairo);
    cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
    cairo_new_path(cairo);
    AddPath(cairo, area);
    cairo_set_source(cairo, pattern.get());
    cairo_fill(cairo);
  }
}

}  // namespace vexa
