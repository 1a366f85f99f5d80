// Lines, shapes and paths as records.
//   lines and polygons: 8 bounds (16)  24 count  28 points, of 32 or, in records of their own, 16 bits
//   several of them:    8 bounds (16)  24 parts  28 all points  32 count of each part ...  points
#include <algorithm>

#include "platform/graphics/recording_context.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// The short form of a record that holds points: its number lies a fixed step higher.
constexpr uint32_t kToShort = EMR_POLYGON16 - EMR_POLYGON;
// Polygon has number 3 and its short form 86, so the step is 83. PolyDraw doesn't follow it (56
// and 92) and chooses its number itself.
static_assert(EMR_POLYPOLYGON + kToShort == EMR_POLYPOLYGON16 &&
              EMR_POLYBEZIERTO + kToShort == EMR_POLYBEZIERTO16);

// One coordinate outside -32768 to 32767 is enough to make the whole record use 32 bits.
bool FitShort(std::span<const TQXPoint> points) {
  return std::all_of(points.begin(), points.end(),
                     [](TQXPoint p) { return p.x == int16_t(p.x) && p.y == int16_t(p.y); });
}

// A point takes 4 bytes in the short form and 8 in the long one. The caller must have opened the
// record with the type that matches asShort.
void PutAll(MetafileRecorder& out, std::span<const TQXPoint> points, bool asShort) {
  if (!asShort) return out.PutBytes(points.data(), points.size_bytes());
  for (TQXPoint p : points) {
    out.Put(static_cast<int16_t>(p.x));
    out.Put(static_cast<int16_t>(p.y));
  }
}

}  // namespace

// Writes neither pen, brush nor transform; callers see to that first. ExcludeClipRect relies on
// this to put bare outlines into a path. The type must be one that kToShort holds for.
void RecordingContext::PutPoints(uint32_t type, std::span<const TQXPoint> points) {
  bool asShort = FitShort(points);
  recorder_.Open(asShort ? type + kToShort : type);
  recorder_.Put(recorder_.Bounds());
  recorder_.Put(static_cast<uint32_t>(points.size()));
  PutAll(recorder_, points, asShort);
  recorder_.Close();
}

void RecordingContext::PutParts(uint32_t type, std::span<const TQXPoint> points,
                                std::span<const uint32_t> counts) {
  // Summed in 64 bits, so that large counts can't wrap around to a small total.
  uint64_t all = 0;
  for (uint32_t count : counts) all += count;
  // Counts that ask for more points than there are give no record at all. With counts of 3 and 4,
  // six points write nothing, while nine are cut to the first seven.
  if (all > points.size() || all == 0) return;
  points = points.first(all);
  bool asShort = FitShort(points);
  recorder_.Open(asShort ? type + kToShort : type);
  recorder_.Put(recorder_.Bounds());
  recorder_.Put(static_cast<uint32_t>(counts.size()));
  recorder_.Put(static_cast<uint32_t>(all));
  // The counts keep 32 bits in the short form too; only the points shrink.
  recorder_.PutBytes(counts.data(), counts.size_bytes());
  PutAll(recorder_, points, asShort);
  recorder_.Close();
}

void RecordingContext::MoveTo(int32_t x, int32_t y) {
  state_.position = {x, y};
  if (!inPath_) return;  // written with the line that starts here
  // In a path a move starts a new figure, even to the point where the position is already, so it
  // must be written each time.
  written_.position.reset();
  NeedPosition();
}

void RecordingContext::LineTo(int32_t x, int32_t y) {
  NeedPen();
  NeedPosition();
  recorder_.Add(EMR_LINETO, {x, y});
  state_.position = TQXPoint{x, y};
  // The reader stands at the end of the line now. A move and two joined lines thus need one
  // position record, not two.
  written_.position = state_.position;
}

void RecordingContext::PolylineTo(std::span<const TQXPoint> points) {
  if (points.empty()) return;
  NeedPen();
  NeedPosition();
  PutPoints(EMR_POLYLINETO, points);
  state_.position = points.back();
  written_.position = state_.position;
}

void RecordingContext::PolyBezierTo(std::span<const TQXPoint> points) {
  // Each curve takes three more points; of eight, six are used and the last two dropped.
  points = points.first(points.size() / 3 * 3);
  if (points.empty()) return;
  NeedPen();
  NeedPosition();
  PutPoints(EMR_POLYBEZIERTO, points);
  state_.position = points.back();
  written_.position = state_.position;
}

void RecordingContext::Polyline(std::span<const TQXPoint> points) {
  // The current position is neither used nor changed here, unlike in PolylineTo.
  if (points.size() < 2) return;
  NeedPen();
  PutPoints(EMR_POLYLINE, points);
}

void RecordingContext::PolyPolyline(std::span<const TQXPoint> points, std::span<const uint32_t> counts) {
  NeedPen();
  PutParts(EMR_POLYPOLYLINE, points, counts);
}

void RecordingContext::PolyBezier(std::span<const TQXPoint> points) {
  if (points.size() < 4) return;
  NeedPen();
  // One start point and three for each curve: of nine points, (9 - 1) % 3 = 2 are too many, and
  // seven are written.
  PutPoints(EMR_POLYBEZIER, points.first(points.size() - (points.size() - 1) % 3));
}

void RecordingContext::PolyDraw(std::span<const TQXPoint> points, std::span<const uint8_t> types) {
  // A point without a type, or a type without a point, is left out.
  size_t count = std::min(points.size(), types.size());
  if (count == 0) return;
  NeedPen();
  NeedPosition();
  bool asShort = FitShort(points.first(count));
  recorder_.Open(asShort ? EMR_POLYDRAW16 : EMR_POLYDRAW);
  recorder_.Put(recorder_.Bounds());
  recorder_.Put(static_cast<uint32_t>(count));
  PutAll(recorder_, points.first(count), asShort);
  // The types follow behind all points, one byte each, which is why PutPoints can't write this
  // record.
  recorder_.PutBytes(types.data(), count);
  recorder_.Close();
  state_.position = points[count - 1];
  written_.position = state_.position;
}

void RecordingContext::PutArc(uint32_t type, const TQXRect& box, TQXPoint start, TQXPoint end) {
  // The same two points describe either part of the ellipse, depending on the direction: 2 is
  // clockwise, 1 counter-clockwise.
  Set(EMR_SETARCDIRECTION, written_.arcDirection, State().arcClockwise ? 2 : 1);
  recorder_.Add(type, {box.left, box.top, box.right, box.bottom, start.x, start.y, end.x, end.y});
}

void RecordingContext::Arc(const TQXRect& box, TQXPoint start, TQXPoint end) {
  NeedPen();
  PutArc(EMR_ARC, box, start, end);
}

void RecordingContext::ArcTo(const TQXRect& box, TQXPoint start, TQXPoint end) {
  NeedPen();
  NeedPosition();
  PutArc(EMR_ARCTO, box, start, end);
  Path unused;
  // The arc ends on the ellipse, which need not be at the given end point, so it is computed into
  // a path that is thrown away.
  state_.position = AppendArc(unused, box, start, end, false);
  // Readers work out the end of the arc for themselves and may round otherwise, so the next line
  // states its start again.
  written_.position.reset();
}

void RecordingContext::AngleArc(TQXPoint centre, uint32_t radius, float startAngle, float sweepAngle) {
  NeedPen();
  NeedPosition();
  recorder_.Open(EMR_ANGLEARC);
  recorder_.Put(centre);
  recorder_.Put(radius);
  recorder_.Put(startAngle);
  recorder_.Put(sweepAngle);
  recorder_.Close();
  Path unused;
  // The record has only centre, radius and angles; the end point has to be computed, as in ArcTo,
  // and is written again before the next line.
  state_.position = AppendAngleArc(unused, centre, radius, startAngle, sweepAngle);
  written_.position.reset();
}

void RecordingContext::Polygon(std::span<const TQXPoint> points) {
  if (points.size() < 2) return;
  NeedShape();
  PutPoints(EMR_POLYGON, points);
}

void RecordingContext::PolyPolygon(std::span<const TQXPoint> points, std::span<const uint32_t> counts) {
  NeedShape();
  PutParts(EMR_POLYPOLYGON, points, counts);
}

void RecordingContext::Rectangle(const TQXRect& rect) {
  NeedShape();
  recorder_.Add(EMR_RECTANGLE, {rect.left, rect.top, rect.right, rect.bottom});
}

void RecordingContext::RoundRect(const TQXRect& rect, int32_t cornerWidth, int32_t cornerHeight) {
  NeedShape();
  recorder_.Add(EMR_ROUNDRECT, {rect.left, rect.top, rect.right, rect.bottom, cornerWidth, cornerHeight});
}

void RecordingContext::Ellipse(const TQXRect& box) {
  NeedShape();
  recorder_.Add(EMR_ELLIPSE, {box.left, box.top, box.right, box.bottom});
}

void RecordingContext::Chord(const TQXRect& box, TQXPoint start, TQXPoint end) {
  // Pen, brush and fill mode go first; PutArc then adds the direction if it has changed.
  NeedShape();
  PutArc(EMR_CHORD, box, start, end);
}

void RecordingContext::Pie(const TQXRect& box, TQXPoint start, TQXPoint end) {
  NeedShape();
  PutArc(EMR_PIE, box, start, end);
}

// The path lies in the records, not here.
void RecordingContext::BeginPath() {
  recorder_.Add(EMR_BEGINPATH, {});
  // The first line in the path shall write its own start. From here until the path ends, MoveTo
  // writes at once.
  written_.position.reset();
  inPath_ = true;
}

void RecordingContext::EndPath() {
  // Does nothing without an open path, so PaintPath and SelectClipPath can call it whether or not
  // the caller has ended the path.
  if (inPath_) recorder_.Add(EMR_ENDPATH, {});
  inPath_ = false;
}

void RecordingContext::AbortPath() {
  // Written without asking for an open path, since a path that has ended but isn't used yet can be
  // dropped as well.
  recorder_.Add(EMR_ABORTPATH, {});
  inPath_ = false;
}

void RecordingContext::CloseFigure() {
  recorder_.Add(EMR_CLOSEFIGURE, {});
  // What follows a closed figure begins a new one, so its start is written again.
  written_.position.reset();
}

void RecordingContext::FlattenPath() {
  recorder_.Add(EMR_FLATTENPATH, {});
}

void RecordingContext::PaintPath(bool stroke, bool fill) {
  // A path can be painted only after it has ended.
  EndPath();
  // Filling needs brush and fill mode, which NeedShape writes along with the pen; a mere outline
  // needs the pen alone.
  if (fill)
    NeedShape();
  else
    NeedPen();
  // With neither flag set, the path is stroked.
  recorder_.Open(stroke && fill ? EMR_STROKEANDFILLPATH : fill ? EMR_FILLPATH : EMR_STROKEPATH);
  recorder_.Put(recorder_.Bounds());
  recorder_.Close();
}

void RecordingContext::SelectClipPath(ClipMode mode) {
  EndPath();
  // The fill mode decides which parts of a path that crosses itself belong to the clip, so it has
  // to be right before the record.
  Set(EMR_SETPOLYFILLMODE, written_.fillMode, State().winding ? 2 : 1);
  recorder_.Add(EMR_SELECTCLIPPATH, {static_cast<int32_t>(mode)});
}

}  // namespace vexa
