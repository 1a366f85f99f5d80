// The records of a metafile that draw lines and shapes, paths and clips.
//   a shape in a box: 8 left, top, right, bottom   24 corner, or the points where its arc starts and ends
//   points: 8 bounds   24 their number   28 the points, 8 bytes each or 4
//   points in parts: 8 bounds   24 parts   28 points   32 the points of each part   then all points
#include <cstring>

#include "pdf/device/metafiles/metafile_play.h"
#include "platform/graphics/device_context.h"
#include "platform/graphics/region.h"
#include "platform/runtime/restored.h"

namespace vexa {
namespace {

constexpr uint64_t PointSize(bool asShort) {
  return asShort ? 4 : 8;
}

}  // namespace

std::span<const TQXPoint> MetafilePlay::Points(const RecordView& record, uint64_t at, uint64_t count,
                                               bool asShort) {
  if (!record.Holds(at, count, PointSize(asShort))) return {};
  points_.resize(count);
  const uint8_t* bytes = record.Span(at, count * PointSize(asShort)).data();
  if (!asShort) {
    if (count > 0) std::memcpy(points_.data(), bytes, count * sizeof(TQXPoint));
    return points_;
  }
  for (TQXPoint& point : points_) {
    TQXsPoint from;
    std::memcpy(&from, bytes, sizeof from);
    point = {from.x, from.y};
    bytes += sizeof from;
  }
  return points_;
}

void MetafilePlay::PlayTypedPoints(const RecordView& record, bool asShort) {
  uint64_t count = record.U32(24);
  std::span<const TQXPoint> points = Points(record, 28, count, asShort);
  uint64_t typesAt = 28 + count * PointSize(asShort);
  if (record.Holds(typesAt, count, 1)) device_.PolyDraw(points, record.Span(typesAt, count));
}

void MetafilePlay::PlayParts(const RecordView& record, bool asShort, bool closed) {
  uint64_t parts = record.U32(24), pointsAt = 32 + parts * 4;
  if (!record.Holds(32, parts, 4)) return;
  uint64_t count = 0;
  numbers_.clear();
  for (uint64_t i = 0; i < parts; ++i) {
    uint32_t length = record.U32(32 + 4 * i);
    count += length;
    if (length > 0) numbers_.push_back(static_cast<int32_t>(length));
  }
  std::span<const TQXPoint> points = Points(record, pointsAt, count, asShort);
  if (points.empty()) return;
  if (closed)
    device_.PolyPolygon(points, numbers_);
  else
    device_.PolyPolyline(points, numbers_);
}

void MetafilePlay::PlayShape(const RecordView& record) {
  uint32_t type = record.Type();
  switch (type) {
    case EMR_MOVETOEX: device_.MoveToEx(record.I32(8), record.I32(12)); return;
    case EMR_LINETO: device_.LineTo(record.I32(8), record.I32(12)); return;
    case EMR_SETPIXELV: device_.SetPixelV(record.I32(8), record.I32(12), record.U32(16)); return;
    case EMR_ANGLEARC:
      device_.AngleArc(record.I32(8), record.I32(12), record.U32(16), record.F32(20), record.F32(24));
      return;
    case EMR_POLYPOLYLINE:
    case EMR_POLYPOLYLINE16: return PlayParts(record, type == EMR_POLYPOLYLINE16, false);
    case EMR_POLYPOLYGON:
    case EMR_POLYPOLYGON16: return PlayParts(record, type == EMR_POLYPOLYGON16, true);
    case EMR_POLYDRAW:
    case EMR_POLYDRAW16: return PlayTypedPoints(record, type == EMR_POLYDRAW16);
    case EMR_ELLIPSE:
    case EMR_RECTANGLE:
    case EMR_ROUNDRECT:
    case EMR_ARC:
    case EMR_ARCTO:
    case EMR_CHORD:
    case EMR_PIE: return PlayBox(record);
    default: break;
  }

  bool asShort = type >= EMR_POLYBEZIER16 && type <= EMR_POLYLINETO16;
  if (!asShort && (type < EMR_POLYBEZIER || type > EMR_POLYLINETO)) return PlayText(record);
  std::span<const TQXPoint> points = Points(record, 28, record.U32(24), asShort);
  if (points.empty()) return;
  switch (asShort ? type - EMR_POLYBEZIER16 + EMR_POLYBEZIER : type) {
    case EMR_POLYBEZIER: return device_.PolyBezier(points, false);
    case EMR_POLYBEZIERTO: return device_.PolyBezier(points, true);
    case EMR_POLYGON: return device_.Polygon(points);
    case EMR_POLYLINE: return device_.Polyline(points, false, true, true);
    default: return device_.Polyline(points, true, true, true);
  }
}

void MetafilePlay::PlayBox(const RecordView& record) {
  TQXRect box = record.Rect(8);
  TQXPoint start = record.Point(24), end = record.Point(32);
  switch (record.Type()) {
    case EMR_ELLIPSE: return device_.Ellipse(box.left, box.top, box.right, box.bottom, true);
    case EMR_RECTANGLE: return device_.Rectangle(box.left, box.top, box.right, box.bottom);
    case EMR_ROUNDRECT: return device_.RoundRect(box.left, box.top, box.right, box.bottom, start.x, start.y);
    case EMR_CHORD:
      return device_.Chord(box.left, box.top, box.right, box.bottom, start.x, start.y, end.x, end.y);
    case EMR_PIE:
      return device_.Pie(box.left, box.top, box.right, box.bottom, start.x, start.y, end.x, end.y);
    default: break;
  }
  bool connected = record.Type() == EMR_ARCTO;
  if (!connected && start == TQXPoint() && end == TQXPoint())
    device_.Ellipse(box.left, box.top, box.right, box.bottom, false);
  else
    device_.Arc(box.left, box.top, box.right, box.bottom, start.x, start.y, end.x, end.y, connected);
}

void MetafilePlay::PlayPath(const RecordView& record) {
  switch (record.Type()) {
    case EMR_SAVEDC: device_.SaveDC(); break;
    case EMR_RESTOREDC: device_.RestoreDC(record.I32(8)); break;
    case EMR_BEGINPATH: device_.BeginPath(qxsStrokeAndFill); break;
    case EMR_ENDPATH: device_.EndPath(); break;
    case EMR_CLOSEFIGURE: device_.CloseFigure(); break;
    case EMR_ABORTPATH: device_.AbortPath(); break;
    case EMR_FILLPATH: device_.StrokeAndFillPath(false, true); break;
    case EMR_STROKEANDFILLPATH: device_.StrokeAndFillPath(true, true); break;
    case EMR_STROKEPATH: device_.StrokeAndFillPath(true, false); break;
    case EMR_SELECTCLIPPATH: device_.SelectClipPath(record.I32(8)); break;
    case EMR_INTERSECTCLIPRECT:
      if (device_.FDeviceModes.Has(qxClipRectSupport))
        device_.IntersectClipRect(record.I32(8), record.I32(12), record.I32(16), record.I32(20));
      break;
    case EMR_EXCLUDECLIPRECT:
      if (device_.FDeviceModes.Has(qxClipRectSupport))
        device_.ExcludeClipRect(record.I32(8), record.I32(12), record.I32(16), record.I32(20));
      break;
    case EMR_OFFSETCLIPRGN: device_.OffsetClip(record.I32(8), record.I32(12)); break;
    case EMR_SETMETARGN: device_.DCData().fOuterClip = device_.DCData().fClip; break;
    case EMR_EXTSELECTCLIPRGN:
      if (device_.FDeviceModes.Has(qxClipRectSupport)) PlayClipRegion(record);
      break;
    case EMR_FILLRGN:
    case EMR_FRAMERGN:
    case EMR_INVERTRGN:
    case EMR_PAINTRGN: PlayRegion(record); break;
    default: PlayPicture(record);
  }
}

// 24 size of the region  28 brush, but for those that paint with the selected one or invert  32 width and
// 36 height of a frame  then the region
void MetafilePlay::PlayRegion(const RecordView& record) {
  const uint32_t type = record.Type();
  const bool isFrame = type == EMR_FRAMERGN, hasBrush = isFrame || type == EMR_FILLRGN;
  const uint64_t at = isFrame ? 40 : hasBrush ? 32 : 28, count = record.U32(at + 8);
  if (!record.Holds(at + 32, count, sizeof(TQXRect))) return;
  rects_.resize(count);
  for (uint64_t i = 0; i < count; ++i) rects_[i] = record.Rect(at + 32 + sizeof(TQXRect) * i);
  if (isFrame) rects_ = Region(rects_).Frame(record.I32(32), record.I32(36)).Rects();
  Restored selected(device_.DCData().fBrushData);
  if (const auto* brush =
          hasBrush ? dynamic_cast<const TQXDvBrush*>(device_.ObjectOf(Handle(record.U32(28)))) : nullptr)
    device_.DCData().fBrushData = brush->Data;
  for (const TQXRect& rect : rects_)
    device_.BitBlt(rect.left, rect.top, rect.Width(), rect.Height(),
                   type == EMR_INVERTRGN ? kRasterFlip : kRasterBrush);
}

// 8 size of the region  12 how it joins the clip  16 the region: 24 rectangles  32 its box  48 the rectangles
void MetafilePlay::PlayClipRegion(const RecordView& record) {
  if (record.U32(8) == 0) return device_.PSReleaseClip();
  uint64_t count = record.U32(24);
  TQXRect box = record.Rect(32);
  if (record.Bad() || !record.Holds(48, count, sizeof(TQXRect))) return;
  rects_.resize(count);
  for (uint64_t i = 0; i < count; ++i) rects_[i] = record.Rect(48 + sizeof(TQXRect) * i);
  device_.SelectClipRGN(record.I32(12), box.left, box.top, box.right, box.bottom, rects_);
}

}  // namespace vexa
