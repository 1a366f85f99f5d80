// Objects, lines, shapes, paths and regions of enhanced records. RecordingContext writes the same layouts.
#include <algorithm>

#include "platform/playback/player.h"

namespace vexa {
namespace {

// Plays the enhanced records that make and select objects, draw lines and shapes, build paths and
// set the clip region, all on the drawing context dc_. Create records put pens, brushes, fonts and
// palettes into objects_ under a number from the file, and Select later hands them to dc_, so an
// object must be made before it is selected. PlayObject, PlayShape, PlayPath and PlayRegion each
// return false for types that are not theirs. Lists of points pass through the shared buffer
// points_, and widened_ carries a request from one path record to the later fill.
constexpr uint32_t kStock = 0x80000000;
// Numbers come from the file, so this bounds how far one record can make objects_ grow.
constexpr uint32_t kMaxObjects = 0x10000;

Pen PenOf(uint32_t style, int32_t width, Colour colour) {
  Pen pen;
  // The low four bits are the line style, and 8 to 15 are brought down to 7 to stay within the
  // enumeration. Caps, joins and the geometric flag are read from other bits of the same number.
  pen.style = static_cast<PenStyle>(std::min<uint32_t>(style & 15, 7));
  pen.width = std::max(width, 0);
  // The highest byte is not part of the colour: 0x020000FF leaves 0x0000FF, red.
  pen.colour = colour & 0xFFFFFF;
  pen.SetCapAndJoin(style);
  pen.geometric = (style & Pen::kGeometric) != 0;
  return pen;
}

Brush BrushOf(uint32_t style, Colour colour, uint32_t hatch) {
  Brush brush;
  brush.colour = colour & 0xFFFFFF;
  if (style == 1) brush.style = BrushStyle::Clear;
  if (style == 2) {
    // Beyond the six hatches lie ones that mean a solid colour.
    brush.style = hatch <= 5 ? BrushStyle::Hatched : BrushStyle::Solid;
    if (hatch <= 5) brush.hatch = static_cast<Hatch>(hatch);
  }
  return brush;
}

}  // namespace

void RecordPlayer::Keep(uint32_t index, Object object) {
  // Files exist whose header promises fewer objects than they make.
  if (index == 0 || index >= kMaxObjects) return;
  // With 10 slots, number 40 makes 41 of them, and the ones between stay empty. An object that
  // already has the number is replaced below.
  if (index >= objects_.size()) objects_.resize(index + 1);
  objects_[index] = std::move(object);
}

void RecordPlayer::Select(uint32_t index) {
  // The highest bit marks a stock object, which needs no create record: 0x80000005 is number 5,
  // the brush that paints nothing.
  if (index & kStock) {
    constexpr Colour kGrays[] = {0xFFFFFF, 0xC0C0C0, 0x808080, 0x404040, 0x000000};
    uint32_t stock = index & ~kStock;
    if (stock <= 4) dc_.SelectBrush(BrushOf(0, kGrays[stock], 0));
    if (stock == 5) dc_.SelectBrush(BrushOf(1, 0xFFFFFF, 0));
    // 6 is the white pen, 7 the black one and 8 the pen that draws nothing, whose style is 5.
    if (stock >= 6 && stock <= 8) dc_.SelectPen(PenOf(stock == 8 ? 5 : 0, 0, stock == 6 ? 0xFFFFFF : 0));
    if ((stock >= 10 && stock <= 14) || stock == 16 || stock == 17) {
      bool fixed = stock == 10 || stock == 11 || stock == 16;
      LogFont font;
      // A negative height asks for characters of 13 units, not for lines of that height.
      font.lfHeight = -13;
      font.SetFaceName(fixed ? u"Courier New" : u"Arial");
      dc_.SelectFont(font);
    }
    return;
  }
  // A number that was never given leaves the present selection as it is.
  if (index >= objects_.size()) return;
  // An object is of one kind, so at most one of these tests succeeds, and an emptied slot passes
  // none.
  const Object& object = objects_[index];
  if (auto* pen = std::get_if<Pen>(&object)) dc_.SelectPen(*pen);
  if (auto* brush = std::get_if<Brush>(&object)) dc_.SelectBrush(*brush);
  if (auto* font = std::get_if<LogFont>(&object)) dc_.SelectFont(*font);
  if (auto* palette = std::get_if<Palette>(&object)) dc_.SelectPalette(*palette);
}

void RecordPlayer::CreateExtendedPen(const RecordView& record) {
  Pen pen = PenOf(record.U32(28), record.I32(32), record.U32(40));
  uint32_t entries = record.U32(48);
  if (pen.style == PenStyle::User) {
    // With more than 16 lengths, or lengths beyond the end of the record, the list stays empty.
    // The test below holds for an empty list too, so the line becomes solid.
    if (entries > 0 && entries <= 16 && record.Holds(52, entries, 4))
      for (uint32_t i = 0; i < entries; ++i) pen.dashes.push_back(record.U32(52 + 4 * i));
    // Without any length the line would have no end of dashes.
    if (std::all_of(pen.dashes.begin(), pen.dashes.end(), [](uint32_t dash) { return dash == 0; })) {
      pen.style = PenStyle::Solid;
      pen.dashes.clear();
    }
  }
  // This comes last because a pen without a brush draws nothing, whatever its line style is.
  if (record.U32(36) == 1) pen.style = PenStyle::Clear;  // its brush is none
  Keep(record.U32(8), pen);
}

void RecordPlayer::CreatePatternBrush(const RecordView& record, bool takesTextColours) {
  std::optional<TBitmap> bitmap = Bitmap(record, 16, record.U32(12));
  Brush brush;
  if (bitmap) {
    brush.style = BrushStyle::Pattern;
    // The format must be read before the next line moves the bitmap away. Only a bitmap with one
    // bit for each pixel can take the text colours.
    brush.takesTextColours = takesTextColours && bitmap->Format() == PixelFormat::Bit1;
    brush.pattern = std::make_shared<TBitmap>(std::move(*bitmap));
  }
  // If the bitmap could not be read, a default brush is stored, so that the number does not go on
  // meaning an older object.
  Keep(record.U32(8), brush);
}

void RecordPlayer::ChangePalette(const RecordView& record) {
  uint32_t index = record.U32(8);
  bool creates = record.Type() == EMR_CREATEPALETTE;
  std::vector<Colour> colours;
  if (!creates) {
    auto* there = index < objects_.size() ? std::get_if<Palette>(&objects_[index]) : nullptr;
    // Changing or resizing needs a palette that exists. Only the create record may start from
    // nothing.
    if (!there || !*there) return;
    // Stored palettes are shared and constant, so the change is made to a copy, which then takes
    // the place of the old one.
    colours = **there;
  }
  if (record.Type() == EMR_RESIZEPALETTE) {
    colours.resize(std::min<uint32_t>(record.U32(12), 0x10000));
  } else {
    // A create record has a 16-bit count at 14 and its colours at 16. A change has the first place
    // at 12, a 32-bit count at 16 and the colours at 20.
    uint32_t first = creates ? 0 : record.U32(12), count = creates ? record.U16(14) : record.U32(16);
    uint64_t at = creates ? 16 : 20;
    // The sum is made in 64 bits so that it cannot wrap. After this check, first + count is at
    // most 65536 and fits the 32-bit sums below.
    if (!record.Holds(at, count, 4) || uint64_t{first} + count > 0x10000) return;
    // A change may reach past the end: 10 colours from place 250 make a palette of 256 grow to
    // 260.
    if (colours.size() < first + count) colours.resize(first + count);
    for (uint32_t i = 0; i < count; ++i) colours[first + i] = record.U32(at + 4 * i) & 0xFFFFFF;
  }
  Keep(index, std::make_shared<const std::vector<Colour>>(std::move(colours)));
}

bool RecordPlayer::PlayObject(const RecordView& record) {
  uint32_t index = record.U32(8);
  switch (record.Type()) {
    case EMR_SELECTOBJECT:
    case EMR_SELECTPALETTE: Select(index); return true;
    case EMR_DELETEOBJECT:
      // The slot is emptied but not removed, since the other objects are known by their places.
      if (index < objects_.size()) objects_[index] = {};
      return true;
    case EMR_CREATEPEN: Keep(index, PenOf(record.U32(12), record.I32(16), record.U32(24))); return true;
    case EMR_EXTCREATEPEN: CreateExtendedPen(record); return true;
    case EMR_CREATEBRUSHINDIRECT:
      Keep(index, BrushOf(record.U32(12), record.U32(16), record.U32(20)));
      return true;
    case EMR_CREATEMONOBRUSH: CreatePatternBrush(record, true); return true;
    case EMR_CREATEDIBPATTERNBRUSHPT: CreatePatternBrush(record, false); return true;
    case EMR_EXTCREATEFONTINDIRECTW: Keep(index, record.At<LogFont>(12)); return true;
    case EMR_CREATEPALETTE:
    case EMR_SETPALETTEENTRIES:
    case EMR_RESIZEPALETTE: ChangePalette(record); return true;
    default: return false;
  }
}

std::span<const TQXPoint> RecordPlayer::Points(const RecordView& record, uint64_t at, uint64_t count,
                                               bool asShort) {
  uint64_t size = asShort ? 4 : 8;
  if (at >= record.Size()) return {};
  // A count that is too large is cut, not refused: if 40 bytes are left and a point takes 8, then
  // 5 points are read. The check above keeps the subtraction from wrapping.
  count = std::min<uint64_t>(count, (record.Size() - at) / size);
  points_.resize(count);
  for (uint64_t i = 0; i < count; ++i)
    points_[i] = asShort ? record.Point16(at + i * size) : record.Point(at + i * size);
  // The result looks into points_, so it holds only until the next call.
  return points_;
}

void RecordPlayer::PlayParts(const RecordView& record, bool asShort, bool closed) {
  uint32_t parts = record.U32(24);
  if (!record.Holds(32, parts, 4)) return;
  std::vector<uint32_t> counts(parts);
  for (uint32_t i = 0; i < parts; ++i) counts[i] = record.U32(32 + 4 * uint64_t{i});
  // The points follow the counts of all parts: with 3 parts they start at 32 + 12 = 44.
  std::span<const TQXPoint> points = Points(record, 32 + 4 * uint64_t{parts}, record.U32(28), asShort);
  if (closed)
    dc_.PolyPolygon(points, counts);
  else
    dc_.PolyPolyline(points, counts);
}

bool RecordPlayer::PlayShape(const RecordView& record) {
  uint32_t type = record.Type();
  TQXRect box = record.Rect(8);
  TQXPoint start = record.Point(24), end = record.Point(32);
  // The types with 16-bit coordinates are numbered in one run, so two comparisons find them.
  bool asShort = type >= EMR_POLYBEZIER16 && type <= EMR_POLYDRAW16;
  // This is a function so that points are read only for the types that have them.
  auto points = [&] { return Points(record, 28, record.U32(24), asShort); };
  switch (type) {
    case EMR_POLYBEZIER:
    case EMR_POLYBEZIER16: dc_.PolyBezier(points()); return true;
    case EMR_POLYGON:
    case EMR_POLYGON16: dc_.Polygon(points()); return true;
    case EMR_POLYLINE:
    case EMR_POLYLINE16: dc_.Polyline(points()); return true;
    case EMR_POLYBEZIERTO:
    case EMR_POLYBEZIERTO16: dc_.PolyBezierTo(points()); return true;
    case EMR_POLYLINETO:
    case EMR_POLYLINETO16: dc_.PolylineTo(points()); return true;
    case EMR_POLYPOLYLINE:
    case EMR_POLYPOLYLINE16: PlayParts(record, asShort, false); return true;
    case EMR_POLYPOLYGON:
    case EMR_POLYPOLYGON16: PlayParts(record, asShort, true); return true;
    case EMR_POLYDRAW:
    case EMR_POLYDRAW16: {
      // One byte for each point follows the points: 10 short points put them at 28 + 40 = 68.
      uint64_t count = record.U32(24), typesAt = 28 + count * (asShort ? 4 : 8);
      // If the types fit in the record, so do the points before them, so Points cuts nothing and
      // both lists have the same length.
      if (record.Holds(typesAt, count, 1)) dc_.PolyDraw(points(), record.Span(typesAt, count));
      return true;
    }
    case EMR_MOVETOEX: dc_.MoveTo(box.left, box.top); return true;
    case EMR_LINETO: dc_.LineTo(box.left, box.top); return true;
    case EMR_SETPIXELV: dc_.SetPixel(box.left, box.top, record.U32(16) & 0xFFFFFF); return true;
    case EMR_EXTFLOODFILL:
      // Kind 0 fills up to a border of the given colour, and other kinds fill the area that has
      // this colour.
      dc_.FloodFill(box.left, box.top, record.U32(16) & 0xFFFFFF, record.U32(20) == 0);
      return true;
    case EMR_ANGLEARC:
      dc_.AngleArc({box.left, box.top}, record.U32(16), record.F32(20), record.F32(24));
      return true;
    case EMR_ELLIPSE: dc_.Ellipse(box); return true;
    case EMR_RECTANGLE: dc_.Rectangle(box); return true;
    case EMR_ROUNDRECT: dc_.RoundRect(box, start.x, start.y); return true;
    case EMR_ARC: dc_.Arc(box, start, end); return true;
    case EMR_CHORD: dc_.Chord(box, start, end); return true;
    case EMR_PIE: dc_.Pie(box, start, end); return true;
    case EMR_ARCTO: dc_.ArcTo(box, start, end); return true;
    default: return false;
  }
}

void RecordPlayer::FillPath() {
  if (!widened_) return dc_.PaintPath(false, true);
  // The path has become the outline of its own lines, so lines in the colour of the brush fill it.
  Pen kept = dc_.State().pen;
  // Only the colour changes. The width and style of the pen stay, since they give the lines their
  // shape.
  Pen pen = kept;
  pen.colour = dc_.State().brush.colour;
  dc_.SelectPen(pen);
  dc_.PaintPath(true, false);
  // The file did not select the borrowed pen, so later lines must find the former one.
  dc_.SelectPen(kept);
}

bool RecordPlayer::PlayPath(const RecordView& record) {
  switch (record.Type()) {
    case EMR_BEGINPATH:
      // Without this a path that was never widened would be filled as lines because an earlier one
      // was.
      widened_ = false;
      dc_.BeginPath();
      return true;
    case EMR_ENDPATH: dc_.EndPath(); return true;
    case EMR_CLOSEFIGURE: dc_.CloseFigure(); return true;
    case EMR_ABORTPATH: dc_.AbortPath(); return true;
    case EMR_FLATTENPATH: dc_.FlattenPath(); return true;
    // The path itself is not changed here. The request is remembered until FillPath draws the
    // lines in its place.
    case EMR_WIDENPATH: widened_ = true; return true;
    case EMR_FILLPATH: FillPath(); return true;
    case EMR_STROKEPATH: dc_.PaintPath(true, false); return true;
    case EMR_STROKEANDFILLPATH: dc_.PaintPath(true, true); return true;
    case EMR_SELECTCLIPPATH:
      // The mode comes from the file and is held within 1 to 5, the range of the clip modes.
      dc_.SelectClipPath(static_cast<ClipMode>(std::clamp(record.I32(8), 1, 5)));
      return true;
    default: return false;
  }
}

// A region: 0 header size (32)  4 kind  8 rectangles  12 their bytes  16 box (16)  32 rectangles
std::vector<TQXRect> RecordPlayer::RegionRects(const RecordView& record, uint64_t at) const {
  std::vector<TQXRect> rects;
  // The header states its own size, and a smaller value than 32 is raised to 32, so that its
  // fields are not read as rectangles. A region at 28 has its first rectangle at 60.
  uint64_t first = at + std::max<uint32_t>(record.U32(at), 32);
  uint32_t count = record.U32(at + 8);
  // If the rectangles do not all fit, the region is empty. Memory is set aside only after this
  // check.
  if (!record.Holds(first, count, 16)) return rects;
  rects.reserve(count);
  for (uint32_t i = 0; i < count; ++i) rects.push_back(record.Rect(first + 16 * uint64_t{i}));
  return rects;
}

bool RecordPlayer::PlayRegion(const RecordView& record) {
  switch (record.Type()) {
    case EMR_OFFSETCLIPRGN: dc_.OffsetClip(record.I32(8), record.I32(12)); return true;
    case EMR_SETMETARGN: dc_.LimitClip(); return true;
    case EMR_EXCLUDECLIPRECT: dc_.ExcludeClipRect(record.Rect(8)); return true;
    case EMR_INTERSECTCLIPRECT: dc_.IntersectClipRect(record.Rect(8)); return true;
    case EMR_EXTSELECTCLIPRGN:
      // With no region data the clip is reset. That differs from a region without rectangles,
      // which goes to SelectClipRegion as an empty list.
      if (record.U32(8) == 0)
        dc_.ResetClip();
      else
        dc_.SelectClipRegion(RegionRects(record, 16),
                             static_cast<ClipMode>(std::clamp(record.I32(12), 1, 5)));
      return true;
    case EMR_FILLRGN:
    case EMR_FRAMERGN: {
      // The brush is named in the record and selected for this one fill.
      Brush kept = dc_.State().brush;
      // The number may also name a stock brush, since Select handles both kinds.
      Select(record.U32(28));
      // The region of a frame starts 8 bytes later, after the width and height of the frame.
      if (record.Type() == EMR_FILLRGN)
        dc_.FillRegion(RegionRects(record, 32));
      else
        dc_.FrameRegion(RegionRects(record, 40), record.I32(32), record.I32(36));
      dc_.SelectBrush(kept);
      return true;
    }
    case EMR_INVERTRGN: dc_.InvertRegion(RegionRects(record, 28)); return true;
    // This record names no brush, so the one now selected in dc_ is used.
    case EMR_PAINTRGN: dc_.FillRegion(RegionRects(record, 28)); return true;
    default: return false;
  }
}

}  // namespace vexa
