/*
 * Walks the records of an old-style metafile and turns them into calls on a device context. Play
 * cuts the bytes into records, and PlayRecord offers each to the mapping first and then to one
 * group of functions after another until one accepts it. Created objects go into a table, from
 * which selecting and region records fetch them by number. The mapping and the extra character
 * spacing live beside the context, so saving and restoring must keep saved_ in step with the
 * context's own stack.
 */
#include "platform/playback/wmf_player.h"

#include "platform/graphics/device_context.h"
#include "platform/playback/metafile.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr size_t kMostSaved = 1000;  // a damaged file could ask for millions

// Arguments of a function stand in a record from the last to the first.
TQXRect ReversedRect(const RecordView& parameters, uint64_t at) {
  // The words lie as bottom, right, top, left, so the left edge is the last of the four.
  return {parameters.I16(at + 6), parameters.I16(at + 4), parameters.I16(at + 2), parameters.I16(at)};
}
TQXPoint ReversedPoint(const RecordView& parameters, uint64_t at) {
  return {parameters.I16(at + 2), parameters.I16(at)};
}

std::vector<TQXPoint> ReadPoints(const RecordView& parameters, uint64_t at, uint64_t count) {
  std::vector<TQXPoint> points;
  // All points or none: the check also comes before reserve, so that a false count cannot ask for
  // memory the record does not back.
  if (!parameters.Holds(at, count, 4)) return points;
  points.reserve(count);
  for (uint64_t i = 0; i < count; ++i) points.push_back(parameters.Point16(at + 4 * i));
  return points;
}

}  // namespace

void WmfPlayer::Play(std::span<const uint8_t> records) {
  while (records.size() >= 6) {
    const RecordView rest(records);
    // The size counts 16-bit words and includes the header of 6 bytes: 5 means 10 bytes, 4 of them
    // parameters. It is doubled in 64 bits so that a huge value cannot wrap round to a small one.
    const uint64_t size = uint64_t(rest.U32(0)) * 2;
    // A size of 0 would keep the loop on the same record for ever, and one below 6 would cut into
    // the header.
    if (size < 6 || size > records.size() || rest.U16(4) == META_EOF) return;
    PlayRecord(RecordView(records.first(size)));
    records = records.subspan(size);
  }
}

void WmfPlayer::PlayRecord(const RecordView& record) {
  if (mapping_.Read(record)) return;
  // The mapping must reach the context before the record does, as drawing, clipping and saving
  // depend on it.
  mapping_.Apply(context_);
  const uint16_t function = record.U16(4);
  const RecordView parameters(record.Bytes().subspan(6));
  // The first group that answers true ends the chain. A function that none of them knows is passed
  // over.
  PlayState(function, parameters) || PlayObject(function, parameters) || PlayShape(function, parameters) ||
      PlayRegion(function, parameters) || PlayText(function, parameters) || PlayBitmap(function, parameters);
}

bool WmfPlayer::PlayState(uint16_t function, const RecordView& p) {
  switch (function) {
    case META_SAVEDC:
      // Beyond the limit neither stack grows. If only one did, Restore would pair a state of the
      // context with the wrong mapping.
      if (saved_.size() >= kMostSaved) return true;
      context_.Save();
      saved_.push_back({mapping_.Current(), charExtra_});
      return true;
    case META_RESTOREDC: Restore(p.I16(0)); return true;
    case META_SETBKMODE: context_.SetOpaque(p.U16(0) == 2); return true;
    case META_SETROP2: context_.SetRasterMode(p.U16(0)); return true;
    case META_SETPOLYFILLMODE: context_.SetWinding(p.U16(0) == 2); return true;
    case META_SETSTRETCHBLTMODE: context_.SetStretchMode(p.U16(0)); return true;
    case META_SETTEXTCHAREXTRA: charExtra_ = p.I16(0); return true;
    case META_SETTEXTALIGN: context_.SetTextAlign(p.U16(0)); return true;
    case META_SETBKCOLOR: context_.SetBackColour(p.U32(0) & 0xFFFFFF); return true;
    case META_SETTEXTCOLOR: context_.SetTextColour(p.U32(0) & 0xFFFFFF); return true;
    case META_SETTEXTJUSTIFICATION: context_.SetTextJustification(p.I16(2), p.I16(0)); return true;
    default: return false;
  }
}

void WmfPlayer::Restore(int32_t level) {
  if (!context_.Restore(level)) return;
  // A negative level counts back from the newest state, a positive one from the oldest, beginning
  // at 1. With three saved, -1 gives place 2 and keeps two states, while 1 gives place 0 and keeps
  // none. Level 0 gives -1 and is refused below.
  const int64_t left = level < 0 ? int64_t(saved_.size()) + level : level - 1;
  if (left < 0 || left >= int64_t(saved_.size())) return;
  // Set does not mark the mapping as changed. The context was given the mapping before it saved,
  // and has just restored it with its own state.
  mapping_.Set(saved_[left].mapping);
  charExtra_ = saved_[left].charExtra;
  saved_.resize(left);
}

bool WmfPlayer::PlayObject(uint16_t function, const RecordView& p) {
  switch (function) {
    case META_CREATEPENINDIRECT: objects_.Add(ReadWmfPen(p)); return true;
    case META_CREATEBRUSHINDIRECT: objects_.Add(ReadWmfBrush(p)); return true;
    case META_CREATEFONTINDIRECT: objects_.Add(ReadWmfFont(p)); return true;
    case META_CREATEPALETTE: objects_.Add(ReadWmfPalette(p)); return true;
    case META_CREATEREGION: objects_.Add(ReadWmfRegion(p)); return true;
    case META_CREATEPATTERNBRUSH:
    case META_DIBCREATEPATTERNBRUSH: objects_.Add(ReadPatternBrush(function, p)); return true;
    case META_SELECTOBJECT:
    case META_SELECTPALETTE: Select(p.U16(0)); return true;
    case META_DELETEOBJECT: objects_.Delete(p.U16(0)); return true;
    case META_CREATEBRUSH:
    case META_CREATEBITMAP:
    // These are not drawn with, but must take a place, or the numbers of all objects created after
    // them would be off by one.
    case META_CREATEBITMAPINDIRECT: objects_.Add(WmfUnusable()); return true;
    default: return false;
  }
}

void WmfPlayer::Select(uint32_t index) {
  // An empty place, a number out of range or an unusable object matches none of the types, and
  // what was selected before stays.
  const WmfObject& object = objects_.At(index);
  if (const auto* pen = std::get_if<Pen>(&object)) context_.SelectPen(*pen);
  if (const auto* brush = std::get_if<Brush>(&object)) context_.SelectBrush(*brush);
  if (const auto* font = std::get_if<LogFont>(&object)) context_.SelectFont(*font);
  if (const auto* palette = std::get_if<WmfPalette>(&object)) context_.SelectPalette(*palette);
  if (const auto* region = std::get_if<WmfRegion>(&object); region) SelectClip(*region);
}

bool WmfPlayer::PlayShape(uint16_t function, const RecordView& p) {
  switch (function) {
    case META_MOVETO: context_.MoveTo(p.I16(2), p.I16(0)); return true;
    case META_LINETO: context_.LineTo(p.I16(2), p.I16(0)); return true;
    case META_POLYLINE: context_.Polyline(ReadPoints(p, 2, p.U16(0))); return true;
    case META_POLYGON:
      if (p.U16(0) > 0) context_.Polygon(ReadPoints(p, 2, p.U16(0)));
      return true;
    case META_POLYPOLYGON: DrawPolyPolygon(p); return true;
    case META_RECTANGLE: context_.Rectangle(ReversedRect(p, 0)); return true;
    // The ellipse of the corners comes last among the arguments and so first in the record, height
    // at 0 and width at 2, which moves the rectangle to 4.
    case META_ROUNDRECT: context_.RoundRect(ReversedRect(p, 4), p.I16(2), p.I16(0)); return true;
    case META_ELLIPSE: context_.Ellipse(ReversedRect(p, 0)); return true;
    // Behind the box the function takes the start and then the end of the curve, so the end lies
    // at 0 and the start at 4.
    case META_ARC: context_.Arc(ReversedRect(p, 8), ReversedPoint(p, 4), ReversedPoint(p, 0)); return true;
    case META_PIE: context_.Pie(ReversedRect(p, 8), ReversedPoint(p, 4), ReversedPoint(p, 0)); return true;
    case META_CHORD:
      context_.Chord(ReversedRect(p, 8), ReversedPoint(p, 4), ReversedPoint(p, 0));
      return true;
    case META_SETPIXEL: context_.SetPixel(p.I16(6), p.I16(4), p.U32(0) & 0xFFFFFF); return true;
    default: return false;
  }
}

// Number of polygons (u16), points of each (u16), all points.
void WmfPlayer::DrawPolyPolygon(const RecordView& p) {
  const uint16_t parts = p.U16(0);
  if (!p.Holds(2, parts, 2)) return;
  std::vector<uint32_t> counts;
  uint64_t all = 0;
  for (int i = 0; i < parts; ++i) {
    const uint16_t count = p.U16(2 + 2 * i);
    // Empty polygons are dropped from the counts. They add no points, so the others still match
    // theirs.
    if (count > 0) counts.push_back(count);
    all += count;
  }
  // The points follow the counts: two polygons of 3 and 4 points have their 7 points from 6 on. If
  // the record is too short for them, nothing is drawn.
  const auto points = ReadPoints(p, 2 + 2 * uint64_t(parts), all);
  if (!points.empty()) context_.PolyPolygon(points, counts);
}

bool WmfPlayer::PlayRegion(uint16_t function, const RecordView& p) {
  const auto region = [&](uint64_t at) -> std::span<const TQXRect> {
    // The span looks into the table and copies nothing, so it must not outlive a change of the
    // table.
    const auto* found = std::get_if<WmfRegion>(&objects_.At(p.U16(at)));
    return found ? *found : std::span<const TQXRect>();
  };
  const auto withBrush = [&](uint64_t at, const auto& draw) {
    const auto* brush = std::get_if<Brush>(&objects_.At(p.U16(at)));
    // A copy, because selecting the other brush replaces the one in the state. A number that names
    // no brush draws with the current one.
    const Brush kept = context_.State().brush;
    if (brush) context_.SelectBrush(*brush);
    draw();
    context_.SelectBrush(kept);
  };
  switch (function) {
    case META_INTERSECTCLIPRECT: context_.IntersectClipRect(ReversedRect(p, 0)); return true;
    case META_EXCLUDECLIPRECT: context_.ExcludeClipRect(ReversedRect(p, 0)); return true;
    case META_OFFSETCLIPRGN: context_.OffsetClip(p.I16(2), p.I16(0)); return true;
    case META_SELECTCLIPREGION: SelectClip(region(0)); return true;
    case META_PAINTREGION: context_.FillRegion(region(0)); return true;
    case META_INVERTREGION: context_.InvertRegion(region(0)); return true;
    case META_FILLREGION: withBrush(2, [&] { context_.FillRegion(region(0)); }); return true;
    case META_FRAMEREGION:
      withBrush(2, [&] { context_.FrameRegion(region(0), std::abs(p.I16(6)), std::abs(p.I16(4))); });
      return true;
    default: return false;
  }
}

// A clip region counts in units of a device that is not ours. Its rectangles are read as logical ones, which
// is what programs that record for a picture write. No region takes the clip away.
void WmfPlayer::SelectClip(std::span<const TQXRect> region) {
  if (region.empty()) {
    context_.ResetClip();
    return;
  }
  std::vector<TQXRect> rects;
  for (const TQXRect& rect : region) {
    // The mapping may turn an axis round, so the corners are sorted after the conversion: (10, 90)
    // and (60, 20) become 10, 20, 60, 90.
    const TQXPoint a = context_.LogicalToDevice({rect.left, rect.top}),
                   b = context_.LogicalToDevice({rect.right, rect.bottom});
    rects.push_back({std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)});
  }
  context_.SelectClipRegion(rects, ClipMode::Copy);
}

}  // namespace vexa
