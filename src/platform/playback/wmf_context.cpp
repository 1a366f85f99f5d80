#include "platform/playback/wmf_context.h"

#include <algorithm>
#include <utility>

#include "platform/graphics/raster_operations.h"
#include "platform/images/formats.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

constexpr size_t kMostPoints = 0xFFFF;  // of a polygon or a line

// Keeps the shape of what has too many points for a record.
void Thin(std::vector<TQXPoint>& points) {
  if (points.size() <= kMostPoints) return;
  const size_t step = points.size() / kMostPoints + 1;
  size_t kept = 0;
  for (size_t i = 0; i < points.size(); i += step) points[kept++] = points[i];
  points.resize(kept);
}

}  // namespace

WmfContext::WmfContext(TQXSize size, int32_t unitsPerInch)
    : DeviceContext(size, {unitsPerInch, unitsPerInch}),
      out_(size.cx, size.cy, unitsPerInch),
      clip_{0, 0, size.cx, size.cy} {
  out_.Add(META_SETMAPMODE, {static_cast<int32_t>(MapMode::Anisotropic)});
  out_.Add(META_SETWINDOWORG, {0, 0});
  out_.Add(META_SETWINDOWEXT, {size.cy, size.cx});
}

void WmfContext::Set(WmfFunction function, int64_t& written, int64_t value) {
  if (written == value) return;
  written = value;
  out_.Add(function, {static_cast<int32_t>(value)});
}

void WmfContext::SetColour(WmfFunction function, int64_t& written, Colour colour) {
  if (written == (colour & 0xFFFFFF)) return;
  written = colour & 0xFFFFFF;
  out_.Open(function);
  out_.Put(colour & 0xFFFFFF);
  out_.Close();
}

template <class Value, class Write>
void WmfContext::Select(Selected<Value> Written::*selected, const Value& value, Write write) {
  if (written_.*selected && (written_.*selected)->first == value) return;
  write();
  const uint16_t object = out_.NewObject();
  out_.Add(META_SELECTOBJECT, {object});
  Delete(selected);
  (written_.*selected).emplace(value, object);
}

// The object that is selected no longer, unless the saved state has it.
template <class Value>
void WmfContext::Delete(Selected<Value> Written::*selected) {
  const Selected<Value>& old = written_.*selected;
  if (!old) return;
  const bool kept = outside_ && (*outside_).*selected && ((*outside_).*selected)->second == old->second;
  if (!kept) out_.DeleteObject(old->second);
}

bool WmfContext::NeedClip() {
  const TQXRect& box = state_.clipBox;
  if (box.left >= box.right || box.top >= box.bottom) return false;
  if (box == clip_) return true;
  clip_ = box;
  if (outside_) {
    out_.Add(META_RESTOREDC, {-1});
    Delete(&Written::pen);
    Delete(&Written::brush);
    Delete(&Written::font);
    written_ = *std::exchange(outside_, std::nullopt);
  }
  if (box != TQXRect{0, 0, Size().cx, Size().cy}) {
    outside_ = written_;
    out_.Add(META_SAVEDC, {});
    out_.Add(META_INTERSECTCLIPRECT, {box.bottom, box.right, box.top, box.left});
  }
  return true;
}

void WmfContext::NeedPen(const Pen& pen) {
  Pen scaled = pen;
  scaled.width = Round(pen.width * ToDevice().MeanScale());
  scaled.dashes.clear();
  if (pen.style == PenStyle::User) {
    const bool isShort = !pen.dashes.empty() && pen.dashes[0] <= 2 * uint64_t(std::max(pen.width, 1));
    scaled.style = pen.dashes.size() > 2 ? PenStyle::DashDot : isShort ? PenStyle::Dot : PenStyle::Dash;
  }
  if (pen.style == PenStyle::InsideFrame) scaled.style = PenStyle::Solid;  // the path is inside already
  Select(&Written::pen, scaled, [&] {
    out_.Open(META_CREATEPENINDIRECT);
    out_.PutWord(static_cast<int32_t>(scaled.style) | scaled.CapAndJoinBits());
    out_.PutWord(scaled.width);
    out_.PutWord(0);
    out_.Put(scaled.colour & 0xFFFFFF);
    out_.Close();
  });
  Set(META_SETROP2, written_.rasterMode, state_.rasterMode);
  if (scaled.style != PenStyle::Solid) NeedBackground();
}

void WmfContext::NeedBrush(const Brush& brush) {
  if (brush.takesTextColours) SetColour(META_SETTEXTCOLOR, written_.textColour, state_.textColour);
  if (brush.style >= BrushStyle::Hatched) NeedBackground();
  Select(&Written::brush, brush, [&] {
    if (brush.style == BrushStyle::Pattern && brush.pattern && !brush.pattern->Empty()) {
      // Style 3 is a pattern of the device, 5 a bitmap with colours of its own; the file header stays away.
      const std::vector<uint8_t> file = WriteBmp(*brush.pattern);
      out_.Open(META_DIBCREATEPATTERNBRUSH);
      out_.PutWord(brush.takesTextColours ? 3 : 5);
      out_.PutWord(0);
      out_.PutBytes(file.data() + 14, file.size() - 14);
    } else {
      out_.Open(META_CREATEBRUSHINDIRECT);
      out_.PutWord(brush.style == BrushStyle::Pattern ? 0 : static_cast<int32_t>(brush.style));
      out_.Put(brush.colour & 0xFFFFFF);
      out_.PutWord(static_cast<int32_t>(brush.hatch));
    }
    out_.Close();
  });
}

void WmfContext::NeedFont(const LogFont& font) {
  Select(&Written::font, font, [&] {
    out_.Open(META_CREATEFONTINDIRECT);
    for (const int32_t value :
         {font.lfHeight, font.lfWidth, font.lfEscapement, font.lfOrientation, font.lfWeight})
      out_.PutWord(value);
    out_.PutBytes(&font.lfItalic, 8);
    std::string name = EncodeText(font.FaceName(), CharsetToCodePageNumber(font.lfCharSet));
    name.resize(std::min<size_t>(name.size(), 31));
    out_.PutBytes(name.c_str(), name.size() + 1);
    out_.Close();
  });
}

void WmfContext::NeedBackground() {
  Set(META_SETBKMODE, written_.backMode, state_.opaque ? 2 : 1);
  SetColour(META_SETBKCOLOR, written_.backColour, state_.backColour);
}

std::vector<WmfContext::Figure> WmfContext::Figures(const Path& path) {
  const Path flat = path.Flattened();
  std::vector<Figure> figures;
  auto point = flat.Points().begin();
  for (const Path::Step step : flat.Steps()) {
    if (step == Path::Step::Close) {
      if (!figures.empty()) figures.back().closed = true;
      continue;
    }
    if (step == Path::Step::Move || figures.empty()) figures.emplace_back();
    if (figures.back().closed) {
      // A line behind a closed figure goes on from its start.
      const TQXPoint start = figures.back().points.front();
      figures.emplace_back().points.push_back(start);
    }
    const TQXPoint next{Round(point->x), Round(point->y)};
    ++point;
    auto& points = figures.back().points;
    if (points.empty() || points.back() != next || points.size() == 1) points.push_back(next);
  }
  std::erase_if(figures, [](const Figure& figure) { return figure.points.size() < 2; });
  for (Figure& figure : figures) Thin(figure.points);
  return figures;
}

void WmfContext::WritePolygons(const std::vector<Figure>& figures) {
  Set(META_SETPOLYFILLMODE, written_.fillMode, state_.winding ? 2 : 1);
  for (size_t from = 0; from < figures.size(); from += kMostPoints) {
    const size_t count = std::min(figures.size() - from, kMostPoints);
    const std::span<const Figure> some(figures.data() + from, count);
    out_.Open(count == 1 ? META_POLYGON : META_POLYPOLYGON);
    if (count > 1) out_.Put(static_cast<uint16_t>(count));
    for (const Figure& figure : some) out_.Put(static_cast<uint16_t>(figure.points.size()));
    for (const Figure& figure : some) {
      for (const TQXPoint& point : figure.points) {
        out_.PutWord(point.x);
        out_.PutWord(point.y);
      }
    }
    out_.Close();
  }
}

void WmfContext::WritePolyline(const Figure& figure) {
  std::vector<TQXPoint> points = figure.points;
  if (figure.closed) points.push_back(points.front());
  Thin(points);
  out_.Open(META_POLYLINE);
  out_.Put(static_cast<uint16_t>(points.size()));
  for (const TQXPoint& point : points) {
    out_.PutWord(point.x);
    out_.PutWord(point.y);
  }
  out_.Close();
}

void WmfContext::Paint(const Path& path, bool stroke, bool fill) {
  const std::vector<Figure> figures = Figures(path);
  if (figures.empty() || !NeedClip()) return;
  // The pen of a polygon runs all around it, so an open line needs a record of its own.
  const bool together = stroke && std::all_of(figures.begin(), figures.end(),
                                              [](const Figure& figure) { return figure.closed; });
  if (fill) {
    Pen clear;
    clear.style = PenStyle::Clear;
    NeedPen(together ? state_.pen : clear);
    NeedBrush(state_.brush);
    WritePolygons(figures);
  }
  if (stroke && !(fill && together)) {
    NeedPen(state_.pen);
    for (const Figure& figure : figures) WritePolyline(figure);
  }
}

void WmfContext::PatternFill(const TQXRect& rect, uint32_t operation) {
  // Some readers take the operation that changes nothing for a white fill.
  constexpr uint32_t kChangesNothing = 0x00AA0029;
  if (operation == kChangesNothing || (operation == kRasterBrush && state_.brush.style == BrushStyle::Clear))
    return;
  if (!ToDevice().AxisAligned()) return FillTurned(rect, operation);
  if (!NeedClip()) return;
  NeedBrush(state_.brush);
  const TQXRect box = DeviceBox(rect);
  out_.Open(META_PATBLT);
  out_.Put(operation);
  for (const int32_t value : {box.Height(), box.Width(), box.top, box.left}) out_.PutWord(value);
  out_.Close();
}

// A polygon, for which the brush meets what is there in the same way.
void WmfContext::FillTurned(const TQXRect& rect, uint32_t operation) {
  Path path;
  path.Rectangle(ToDevice(), rect);
  const uint8_t table = TableOf(operation);
  const int32_t mode = state_.rasterMode;
  state_.rasterMode = 1 + (table & 3) + (table >> 2 & 12);
  Paint(path, false, true);
  state_.rasterMode = mode;
}

// As bands of one colour each; a triangle has the mean of its corners.
void WmfContext::GradientFill(std::span<const GradientVertex> vertices, std::span<const uint32_t> indexes,
                              GradientMode mode) {
  constexpr int kBands = 64;
  const size_t corners = mode == GradientMode::Triangles ? 3 : 2;
  for (; indexes.size() >= corners; indexes = indexes.subspan(corners)) {
    if (std::any_of(indexes.begin(), indexes.begin() + corners,
                    [&](uint32_t i) { return i >= vertices.size(); }))
      continue;
    const GradientVertex &a = vertices[indexes[0]], &b = vertices[indexes[1]];
    if (mode == GradientMode::Triangles) {
      const GradientVertex& c = vertices[indexes[2]];
      const auto mean = [&](auto channel) {
        return static_cast<uint8_t>((channel(a.colour) + channel(b.colour) + channel(c.colour)) / 3);
      };
      Path path;
      path.Polygon(ToDevice(), std::array<PointF, 3>{{{double(a.point.x), double(a.point.y)},
                                                      {double(b.point.x), double(b.point.y)},
                                                      {double(c.point.x), double(c.point.y)}}});
      FillOutline(path, Rgb(mean(RedOf), mean(GreenOf), mean(BlueOf)));
      continue;
    }
    const bool level = mode == GradientMode::Horizontal;
    const auto between = [](double from, double to, double part) { return Round(from + (to - from) * part); };
    for (int band = 0; band < kBands; ++band) {
      const double start = double(band) / kBands, end = double(band + 1) / kBands,
                   colour = double(band) / (kBands - 1);
      TQXRect rect{a.point.x, a.point.y, b.point.x, b.point.y};
      (level ? rect.left : rect.top) =
          level ? between(a.point.x, b.point.x, start) : between(a.point.y, b.point.y, start);
      (level ? rect.right : rect.bottom) =
          level ? between(a.point.x, b.point.x, end) : between(a.point.y, b.point.y, end);
      const auto mixed = [&](auto channel) {
        return static_cast<uint8_t>(between(channel(a.colour), channel(b.colour), colour));
      };
      FillRect(rect, Rgb(mixed(RedOf), mixed(GreenOf), mixed(BlueOf)));
    }
  }
}

void WmfContext::FillOutline(const Path& path, Colour colour) {
  const Brush brush = std::exchange(state_.brush, Brush{BrushStyle::Solid, colour, {}, {}, false});
  const bool winding = std::exchange(state_.winding, true);
  Paint(path, false, true);
  state_.brush = brush;
  state_.winding = winding;
}

void WmfContext::SetPixel(int32_t x, int32_t y, Colour colour) {
  if (!NeedClip()) return;
  const TQXPoint at = LogicalToDevice({x, y});
  out_.Open(META_SETPIXEL);
  out_.Put(colour & 0xFFFFFF);
  out_.PutWord(at.y);
  out_.PutWord(at.x);
  out_.Close();
}

}  // namespace vexa
