// Clips, fills and lines of a context that draws on a bitmap.
#include "platform/graphics/raster_context.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "platform/graphics/brush_tile.h"
#include "platform/graphics/dashes.h"
#include "platform/graphics/raster_operations.h"
#include "platform/graphics/raster_surface.h"
#include "platform/graphics/snapping.h"
#include "platform/runtime/free_memory.h"
#include "platform/runtime/numbers.h"

namespace vexa {

RasterContext::RasterContext(TBitmap& bitmap, int32_t dotsPerInch)
    : DeviceContext({bitmap.Width(), bitmap.Height()}, {dotsPerInch, dotsPerInch}),
      surface_(std::make_unique<RasterSurface>(bitmap)) {
  constexpr size_t kForOutlines = 1 << 20;
  RequireFreeMemory(kForOutlines);
}

RasterContext::~RasterContext() {
  surface_->Flush();
}

void RasterContext::Flush() {
  surface_->Flush();
}

void RasterContext::RequireWhole() const {
  surface_->RequireWhole();
}

void RasterContext::MappingChanged(Mapping change) {
  if (change == Mapping::Base) surface_->LimitClip();
}

void RasterContext::Saving() {
  surface_->SaveClip();
}

void RasterContext::Restored(int32_t levels) {
  surface_->RestoreClip(levels);
}

void RasterContext::IntersectClipRect(const TQXRect& rect) {
  DeviceContext::IntersectClipRect(rect);
  surface_->CombineClip(TargetPath(rect), true, ClipMode::And);
}

void RasterContext::ExcludeClipRect(const TQXRect& rect) {
  surface_->CombineClip(TargetPath(rect), true, ClipMode::Difference);
}

void RasterContext::OffsetClip(int32_t dx, int32_t dy) {
  DeviceContext::OffsetClip(dx, dy);
  PointF by = ToDevice().MapVector(dx, dy);
  surface_->OffsetClip(Round(by.x), Round(by.y));
}

void RasterContext::SelectClipRegion(std::span<const TQXRect> rects, ClipMode mode) {
  DeviceContext::SelectClipRegion(rects, mode);
  std::vector<TQXRect> mapped;
  mapped.reserve(rects.size());
  for (const TQXRect& rect : rects) mapped.push_back(BaseBox(rect));
  surface_->CombineClip(Region(mapped), mode);
}

void RasterContext::ResetClip() {
  DeviceContext::ResetClip();
  surface_->ResetClip();
}

void RasterContext::LimitClip() {
  DeviceContext::LimitClip();
  surface_->LimitClip();
}

void RasterContext::SelectClipPath(ClipMode mode) {
  surface_->CombineClip(SnapArea(CollectedPath()), State().winding, mode);
  DeviceContext::SelectClipPath(mode);
}

Path RasterContext::TargetPath(const TQXRect& target) const {
  Path path;
  path.Rectangle(ToDevice(), target);
  path = SnapLines(path, 0);
  PointF corner = path.Points()[0], right = path.Points()[1], down = path.Points()[3];
  if ((corner != right && corner != down) || target.left == target.right || target.top == target.bottom)
    return path;
  // What is thinner than a pixel is seen all the same.
  if (corner == right) right.x += 1;
  if (corner == down) down.y += 1;
  path.Clear();
  path.Polygon({}, std::array<PointF, 4>{
                       {corner, right, {right.x + down.x - corner.x, right.y + down.y - corner.y}, down}});
  return path;
}

// A pixel of a screen, 1/96 inch, as it comes out here.
double RasterContext::ScreenDot() const {
  return State().base.MeanScale() * State().dotsPerInch.y / 96;
}

// Hatches and pattern brushes are made of pixels; on a device of more dots they grow, or they would look
// gray.
double RasterContext::PatternScale() const {
  return std::max(1.0, std::round(ScreenDot()));
}

// Paints the brush everywhere.
void RasterContext::PaintBrush(cairo_t* cairo) const {
  const Brush& brush = State().brush;
  if (brush.style == BrushStyle::Solid || (brush.style == BrushStyle::Pattern && !brush.pattern)) {
    SetColour(cairo, brush.colour);
    cairo_paint(cairo);
    return;
  }
  if (brush.style == BrushStyle::Clear) return;
  PixelBlock tile = BrushTile(State());
  if (tile.pixels.empty()) return;
  CairoPtr<cairo_surface_t> surface = tile.Surface();
  CairoPtr<cairo_pattern_t> pattern(cairo_pattern_create_for_surface(surface.get()));
  cairo_pattern_set_extend(pattern.get(), CAIRO_EXTEND_REPEAT);
  cairo_pattern_set_filter(pattern.get(), CAIRO_FILTER_NEAREST);
  double scale = PatternScale();
  PointF origin = State().base.Map(State().brushOrigin.x, State().brushOrigin.y);
  cairo_matrix_t matrix;
  cairo_matrix_init(&matrix, 1 / scale, 0, 0, 1 / scale, -std::round(origin.x) / scale,
                    -std::round(origin.y) / scale);
  cairo_pattern_set_matrix(pattern.get(), &matrix);
  cairo_set_source(cairo, pattern.get());
  cairo_paint(cairo);
  cairo_set_source_rgb(cairo, 0, 0, 0);  // lets go of the pattern, whose pixels end here
}

void RasterContext::Paint(const Path& path, bool stroke, bool fill) {
  if (fill) Fill(path);
  if (stroke) Stroke(path);
}

void RasterContext::Fill(const Path& path) {
  Path snapped = SnapArea(path);
  TQXRect bounds = snapped.PixelBounds();
  auto shape = [&](cairo_t* cairo) {
    if (surface_->Monochrome()) cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
    cairo_set_fill_rule(cairo, State().winding ? CAIRO_FILL_RULE_WINDING : CAIRO_FILL_RULE_EVEN_ODD);
    cairo_new_path(cairo);
    AddPath(cairo, snapped);
  };
  if (State().rasterMode != kDrawCopy) {
    surface_->Combine(bounds, TableOfRasterMode(State().rasterMode),
                      [&](cairo_t* cairo) {
                        shape(cairo);
                        cairo_fill(cairo);
                      },
                      {[&](cairo_t* cairo) { PaintBrush(cairo); }, State().brush.style == BrushStyle::Solid},
                      {});
    return;
  }
  cairo_t* cairo = surface_->Cairo();
  CairoState kept(cairo);
  shape(cairo);
  if (State().brush.style == BrushStyle::Solid) {
    SetColour(cairo, State().brush.colour);
    cairo_fill(cairo);
  } else {
    cairo_clip(cairo);
    PaintBrush(cairo);
  }
}

void RasterContext::Stroke(const Path& path) {
  const Pen& pen = State().pen;
  const Matrix& m = ToDevice();
  double scaleX = std::hypot(m.m11, m.m12), scaleY = std::hypot(m.m21, m.m22);
  // Wider lines cover the whole picture, and their round corners take gigabytes.
  constexpr double kWidestLine = 1e5;
  const double penWidth = std::min<double>(pen.width, kWidestLine / std::max({scaleX, scaleY, 1e-9}));
  double width = penWidth * m.MeanScale();
  // Thin lines get whole pixels, as many for each of the same pen.
  bool thin = width < 8;
  if (thin) width = std::max(1.0, std::round(width));
  bool uneven = !thin && std::abs(scaleX - scaleY) > 0.05 * std::max(scaleX, scaleY);
  double offset = thin && static_cast<int>(width) % 2 == 0 ? 0 : 0.5;

  bool single = width == 1;
  Path lines = SnapLines(path, offset);
  if (single && !State().wholeEdges) lines = WithoutLastPixels(lines);
  TQXRect bounds = lines.PixelBounds(1 + 2 * penWidth * std::max(scaleX, scaleY) + width);

  std::vector<double> dashes;
  if (pen.style == PenStyle::User) {
    for (uint32_t dash : pen.dashes) dashes.push_back(std::max(dash * m.MeanScale(), 0.5));
  } else {
    const int32_t threeDots = Round(3 * ScreenDot() / std::max(m.MeanScale(), 1e-9));
    const auto pattern = DashesOf(pen.style, threeDots, pen.width);
    for (const int32_t dash : pattern.All()) dashes.push_back(std::max(dash * m.MeanScale(), 0.5));
  }
  // Lines may lead far out of the picture; nobody sees more dashes than that.
  constexpr double kMostDashes = 1e5;
  if (!dashes.empty() && lines.Length() > kMostDashes * std::accumulate(dashes.begin(), dashes.end(), 0.0))
    dashes.clear();

  auto stroke = [&](cairo_t* cairo, const Path& line) {
    if (surface_->Monochrome()) cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
    cairo_new_path(cairo);
    AddPath(cairo, line);
    constexpr cairo_line_cap_t kCaps[] = {CAIRO_LINE_CAP_ROUND, CAIRO_LINE_CAP_SQUARE, CAIRO_LINE_CAP_BUTT};
    constexpr cairo_line_join_t kJoins[] = {CAIRO_LINE_JOIN_ROUND, CAIRO_LINE_JOIN_MITER,
                                            CAIRO_LINE_JOIN_BEVEL};
    // Single pixels have square ends, and round ends would fill the gaps of dashes.
    cairo_set_line_cap(cairo, !dashes.empty() ? CAIRO_LINE_CAP_BUTT
                              : single        ? CAIRO_LINE_CAP_SQUARE
                                              : kCaps[static_cast<int>(pen.cap)]);
    cairo_set_line_join(cairo, single ? CAIRO_LINE_JOIN_MITER : kJoins[static_cast<int>(pen.join)]);
    cairo_set_miter_limit(cairo, State().miterLimit);
    cairo_set_dash(cairo, dashes.data(), static_cast<int>(dashes.size()), 0);
    if (uneven && m.Invertible()) {
      // The pen itself is stretched.
      cairo_matrix_t linear;
      cairo_matrix_init(&linear, m.m11, m.m12, m.m21, m.m22, 0, 0);
      cairo_transform(cairo, &linear);
      cairo_set_line_width(cairo, penWidth);
      for (double& dash : dashes) dash /= m.MeanScale();
      cairo_set_dash(cairo, dashes.data(), static_cast<int>(dashes.size()), 0);
    } else {
      cairo_set_line_width(cairo, width);
    }
    cairo_stroke(cairo);
  };
  if (State().rasterMode != kDrawCopy) {
    surface_->Combine(bounds, TableOfRasterMode(State().rasterMode),
                      [&](cairo_t* cairo) { stroke(cairo, lines); },
                      {[&](cairo_t* cairo) {
                         SetColour(cairo, pen.colour);
                         cairo_paint(cairo);
                       },
                       true},
                      {});
    return;
  }
  cairo_t* cairo = surface_->Cairo();
  CairoState kept(cairo);
  SetColour(cairo, pen.colour);
  // The outline of a long line crosses itself so often that it takes far less time in parts.
  constexpr size_t kLong = 1000, kPart = 200;
  if (lines.Points().size() > kLong && dashes.empty()) {
    for (const Path& part : lines.Parts(kPart)) stroke(cairo, part);
  } else {
    stroke(cairo, lines);
  }
}

}  // namespace vexa
