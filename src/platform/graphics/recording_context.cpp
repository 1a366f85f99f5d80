// How the state of a context becomes records. What is drawn with it is in recording_shapes.cpp and
// recording_contents.cpp.
#include "platform/graphics/recording_context.h"

#include <algorithm>
#include <utility>

#include "platform/graphics/region.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// Objects of one kind that are kept for the next one who asks.
constexpr size_t kKeptObjects = 64;

// An inch is 25.4 mm, so it has 2540 units of 0.01 mm.
constexpr int32_t kMM100PerInch = 2540;

// Neither side comes out below 1, so a page without width or height still gives the context a
// device of one pixel.
TQXSize PixelsOf(int32_t widthMM100, int32_t heightMM100) {
  return {std::max(1, MulDiv(widthMM100, kReferenceDotsPerInch, kMM100PerInch)),
          std::max(1, MulDiv(heightMM100, kReferenceDotsPerInch, kMM100PerInch))};
}

constexpr TQXPoint kDotsPerInch{kReferenceDotsPerInch, kReferenceDotsPerInch};

}  // namespace

// The size goes two ways: in pixels to the base class, which does the mapping, and in 0.01 mm to
// the recorder.
RecordingContext::RecordingContext(int32_t widthMM100, int32_t heightMM100)
    : DeviceContext(PixelsOf(widthMM100, heightMM100), kDotsPerInch) {
  recorder_.Start(widthMM100, heightMM100);
}

// The size is given in the caller's own units. With 1440 units per inch, a width of 2880 is 2
// inches and becomes 5080 units of 0.01 mm.
RecordingContext::RecordingContext(TQXSize size, int32_t unitsPerInch)
    : RecordingContext(MulDiv(size.cx, kMM100PerInch, unitsPerInch),
                       MulDiv(size.cy, kMM100PerInch, unitsPerInch)) {
  // The other constructor has finished by now, so the recorder is started and can take the mapping
  // records. The mode goes first, since in GDI extents can be chosen freely only in this mode.
  SetMapMode(MapMode::Anisotropic);
  // Window and viewport both span one inch, once in the caller's units and once in pixels, so one
  // inch of input stays one inch on the page.
  SetWindowExtent({unitsPerInch, unitsPerInch});
  SetViewportExtent({kReferenceDotsPerInch, kReferenceDotsPerInch});
}

// Handles and settings belong to one recording. The object lists must be emptied together with
// written_, or Select would find a pen whose creating record lies in the former file.
void RecordingContext::Restart(int32_t widthMM100, int32_t heightMM100) {
  lost_ = false;
  written_ = {};
  savedWritten_.clear();
  pens_.clear();
  brushes_.clear();
  fonts_.clear();
  recorder_.Start(widthMM100, heightMM100);
  ResetState(PixelsOf(widthMM100, heightMM100), kDotsPerInch);
}

// A recording with a lost record must not pass for a whole one. The flag is cleared as it is
// reported, so the exception comes once for a loss.
std::span<const uint8_t> RecordingContext::Finish() {
  if (std::exchange(lost_, false)) throw std::bad_alloc();
  return recorder_.Finish();
}

std::vector<uint8_t> RecordingContext::TakeBytes() {
  if (std::exchange(lost_, false)) throw std::bad_alloc();
  return recorder_.TakeBytes();
}

// A reader returns to its settings of this moment when it restores, so what has been written so
// far is kept beside the record.
void RecordingContext::Saving() {
  recorder_.Add(EMR_SAVEDC, {});
  savedWritten_.push_back(written_);
}

// Expects levels from 1 to the number of saved entries. With three entries and two levels, entry 1
// becomes written_ again and one entry is left. The settings go back before the records are added,
// so they are right even if adding fails.
void RecordingContext::Restored(int32_t levels) {
  written_ = savedWritten_[savedWritten_.size() - levels];
  savedWritten_.resize(savedWritten_.size() - levels);
  // A level at a time: some readers undo no more than one by a record.
  try {
    // The value -1 means the state saved last, so two levels make two records.
    for (; levels > 0; --levels) recorder_.Add(EMR_RESTOREDC, {-1});
  } catch (const std::exception&) {
    lost_ = true;  // this happens on the way out of a drawing that failed, where nothing may be thrown
  }
}

// Outside a played metafile each change is written at once, as its own record. While one is
// played, changes only mark the world transform as outdated, and NeedWorld later writes them all
// as one.
void RecordingContext::MappingChanged(Mapping change) {
  const DeviceState& state = State();
  // The same logical point may now lie elsewhere on the device, so the next line has to write its
  // start again.
  written_.position.reset();
  // From here on a metafile is played into the recording. The origins go to zero because the world
  // transform will carry every shift, and the emptied playedExtent makes NeedWorld write the
  // extents anew.
  if (change == Mapping::Base) {
    written_.playing = true;
    written_.worldKnown = false;
    written_.playedExtent = {};
    recorder_.Add(EMR_SETMAPMODE, {static_cast<int32_t>(MapMode::Anisotropic)});
    recorder_.Add(EMR_SETWINDOWORGEX, {0, 0});
    recorder_.Add(EMR_SETVIEWPORTORGEX, {0, 0});
    return;
  }
  if (written_.playing) {
    written_.worldKnown = false;
    return;
  }
  switch (change) {
    case Mapping::Mode: recorder_.Add(EMR_SETMAPMODE, {static_cast<int32_t>(state.mapMode)}); break;
    case Mapping::WindowOrigin:
      recorder_.Add(EMR_SETWINDOWORGEX, {state.windowOrigin.x, state.windowOrigin.y});
      break;
    case Mapping::WindowExtent:
      recorder_.Add(EMR_SETWINDOWEXTEX, {state.windowExtent.cx, state.windowExtent.cy});
      break;
    case Mapping::ViewportOrigin:
      recorder_.Add(EMR_SETVIEWPORTORGEX, {state.viewportOrigin.x, state.viewportOrigin.y});
      break;
    case Mapping::ViewportExtent:
      recorder_.Add(EMR_SETVIEWPORTEXTEX, {state.viewportExtent.cx, state.viewportExtent.cy});
      break;
    // What is left changes the world transform. It is marked as outdated first, as NeedWorld would
    // otherwise return without a record.
    default: written_.worldKnown = false; NeedWorld();
  }
}

// Every record with logical coordinates depends on this one coming before it. Outside a played
// metafile it writes the world transform as it is; within one it splits the whole mapping into a
// simple page mapping and a world transform that holds the rest.
void RecordingContext::NeedWorld() {
  if (written_.worldKnown) return;
  written_.worldKnown = true;
  Matrix world = Matrix::From(State().world);
  if (written_.playing) {
    // Texts and arcs look at the directions of the page's axes and at their ratio, not at those of the world.
    constexpr int32_t kUnit = 1000;
    // Only signs and ratio of the page mapping are kept. If it scales x by 2 and y by -1, the
    // extent becomes 1000 by -500.
    Matrix page = PageTransform();
    TQXSize extent{page.m11 < 0 ? -kUnit : kUnit, Round(kUnit * page.m22 / std::abs(page.m11))};
    // A very flat ratio rounds to 0, which would make the page mapping collapse and the scale
    // below divide by zero.
    if (extent.cy == 0) extent.cy = 1;
    if (extent != written_.playedExtent) {
      written_.playedExtent = extent;
      recorder_.Add(EMR_SETWINDOWEXTEX, {kUnit, kUnit});
      recorder_.Add(EMR_SETVIEWPORTEXTEX, {extent.cx, extent.cy});
    }
    // Takes back in advance what the page mapping will do. For an extent of 1000 by -500 the scale
    // is 1 and -2; the reader's page mapping then multiplies by 1 and -0.5, and the result is
    // ToDevice() again.
    world = ToDevice().Then(Matrix::Scale(double(kUnit) / extent.cx, double(kUnit) / extent.cy));
  }
  recorder_.Open(EMR_SETWORLDTRANSFORM);
  recorder_.Put(world.ToXForm());
  recorder_.Close();
}

// Moves the reader's position only if it differs from ours. An emptied written_.position equals no
// point, so resetting it forces a record. The world comes first because the point is in logical
// units.
void RecordingContext::NeedPosition() {
  NeedWorld();
  if (written_.position == State().position) return;
  written_.position = State().position;
  recorder_.Add(EMR_MOVETOEX, {State().position.x, State().position.y});
}

// Skips a value the reader already has. The reference leads into written_, so saving and restoring
// cover it too. Fields that start at -1 differ from the colours and modes passed here, so their
// first use is written.
void RecordingContext::Set(uint32_t type, int64_t& written, int64_t value) {
  if (written == value) return;
  written = value;
  recorder_.Add(type, {static_cast<int32_t>(value)});
}

// Selects an equal object that is there, or makes one in the place of the oldest that nobody has selected.
template <class Value, class Create>
void RecordingContext::Select(std::vector<Made<Value>>& made, uint32_t Written::*selected, const Value& value,
                              Create create) {
  // The one asked for is mostly the last one.
  auto found =
      std::find_if(made.rbegin(), made.rend(), [&](const auto& entry) { return entry.value == value; });
  // Nothing is written if the object is selected already; otherwise a select record is enough.
  if (found != made.rend()) {
    if (written_.*selected == found->handle) return;
  } else {
    if (made.size() >= kKeptObjects) {
      // A handle selected at a saved level counts as used, since restoring that level selects it
      // again without a new record from here.
      auto used = [&](const auto& entry) {
        return written_.*selected == entry.handle ||
               std::any_of(savedWritten_.begin(), savedWritten_.end(),
                           [&](const Written& saved) { return saved.*selected == entry.handle; });
      };
      // The list is in the order of creation and reuse doesn't move an entry, so the oldest is the
      // one made first. If all are in use, none is deleted and the list grows beyond the limit.
      auto oldest = std::find_if_not(made.begin(), made.end(), used);
      if (oldest != made.end()) {
        // The delete record has to be in the file before the handle is given back, as the number
        // may then stand for another object.
        recorder_.Add(EMR_DELETEOBJECT, {static_cast<int32_t>(oldest->handle)});
        recorder_.ReleaseHandle(oldest->handle);
        made.erase(oldest);
      }
    }
    uint32_t handle = recorder_.NewHandle();
    // The object enters the list only after its record is written, so a failure in between leaves
    // no entry without an object.
    create(handle);
    made.push_back({value, handle});
    // Adding or erasing makes the earlier iterator invalid, so it is set anew to the last entry.
    found = made.rbegin();
  }
  written_.*selected = found->handle;
  recorder_.Add(EMR_SELECTOBJECT, {static_cast<int32_t>(found->handle)});
}

void RecordingContext::CreatePen(uint32_t handle, const Pen& pen) {
  // Plain pens have round ends and joins, and their dashes are as long as those of a thin line.
  bool plain = !pen.geometric && pen.cap == LineCap::Round && pen.join == LineJoin::Round &&
               pen.dashes.empty() &&
               (pen.width <= 1 || pen.style == PenStyle::Solid || pen.style >= PenStyle::Clear);
  auto style = static_cast<int32_t>(pen.style);
  // The short record has no room for dash lengths, ends or joins, so pens with dashes of their own
  // take the long one below.
  if (plain && pen.style != PenStyle::User) {
    recorder_.Add(EMR_CREATEPEN, {static_cast<int32_t>(handle), style, pen.width, 0,
                                  static_cast<int32_t>(pen.colour & 0xFFFFFF)});
    return;
  }
  style |= Pen::kGeometric | pen.CapAndJoinBits();
  recorder_.Open(EMR_EXTCREATEPEN);
  recorder_.Put(handle);
  recorder_.PutZeros(16);  // no bitmap
  for (int32_t field : {style, pen.width, 0, static_cast<int32_t>(pen.colour & 0xFFFFFF), 0})
    recorder_.Put(field);
  // Dash lengths count only for the user style; with other styles the list is left out even if it
  // is filled.
  size_t dashes = pen.style == PenStyle::User ? pen.dashes.size() : 0;
  recorder_.Put(static_cast<uint32_t>(dashes));
  recorder_.PutBytes(pen.dashes.data(), dashes * 4);
  // The published structure ends in an array of at least one entry, so a pen without dashes still
  // gets four bytes for it.
  if (dashes == 0) recorder_.PutZeros(4);
  recorder_.Close();
}

void RecordingContext::CreateBrush(uint32_t handle, const Brush& brush) {
  if (brush.style == BrushStyle::Pattern && brush.pattern && !brush.pattern->Empty()) {
    // A brush that takes the text colours is written as a monochrome one, which readers paint in
    // the current text and background colours. NeedBrush writes those beforehand.
    recorder_.Open(brush.takesTextColours ? EMR_CREATEMONOBRUSH : EMR_CREATEDIBPATTERNBRUSHPT);
    recorder_.Put(handle);
    // These zeros cover the colour use at 12 and the four fields from 16 to 31, which PutBitmap
    // fills in once it knows where the bitmap lies.
    recorder_.PutZeros(20);
    PutBitmap(*brush.pattern, 16);
    recorder_.Close();
    return;
  }
  // A pattern brush without a picture falls back to a solid one in its own colour.
  BrushStyle style = brush.style == BrushStyle::Pattern ? BrushStyle::Solid : brush.style;
  recorder_.Add(EMR_CREATEBRUSHINDIRECT,
                {static_cast<int32_t>(handle), static_cast<int32_t>(style),
                 static_cast<int32_t>(brush.colour & 0xFFFFFF), static_cast<int32_t>(brush.hatch)});
}

void RecordingContext::NeedPen() {
  NeedWorld();
  const Pen& pen = State().pen;
  Select(pens_, &Written::pen, pen, [&](uint32_t handle) { CreatePen(handle, pen); });
  Set(EMR_SETROP2, written_.rasterMode, State().rasterMode);
  // The limit matters to mitred joins only, so other pens don't cause a record.
  if (pen.join == LineJoin::Miter) Set(EMR_SETMITERLIMIT, written_.miterLimit, Round(State().miterLimit));
  // Only the gaps of a pen that isn't solid show the background. Mode 2 fills them, mode 1 leaves
  // them open.
  if (pen.style != PenStyle::Solid) {
    Set(EMR_SETBKMODE, written_.backMode, State().opaque ? 2 : 1);
    Set(EMR_SETBKCOLOR, written_.backColour, State().backColour & 0xFFFFFF);
  }
}

void RecordingContext::NeedBrush() {
  NeedWorld();
  const Brush& brush = State().brush;
  // Solid and clear brushes depend on none of these settings, so changing them costs no record
  // until a hatch or pattern is used.
  if (brush.style == BrushStyle::Hatched || brush.style == BrushStyle::Pattern) {
    if (brush.takesTextColours) Set(EMR_SETTEXTCOLOR, written_.textColour, State().textColour & 0xFFFFFF);
    Set(EMR_SETBKMODE, written_.backMode, State().opaque ? 2 : 1);
    Set(EMR_SETBKCOLOR, written_.backColour, State().backColour & 0xFFFFFF);
    if (written_.brushOrigin != State().brushOrigin) {
      written_.brushOrigin = State().brushOrigin;
      recorder_.Add(EMR_SETBRUSHORGEX, {written_.brushOrigin.x, written_.brushOrigin.y});
    }
  }
  Select(brushes_, &Written::brush, brush, [&](uint32_t handle) { CreateBrush(handle, brush); });
}

void RecordingContext::NeedShape() {
  NeedPen();
  NeedBrush();
  // Mode 2 fills by winding number, mode 1 by alternating inside and outside.
  Set(EMR_SETPOLYFILLMODE, written_.fillMode, State().winding ? 2 : 1);
}

void RecordingContext::NeedText() {
  NeedWorld();
  // Fonts are compared by what was requested, so two equal requests share one object.
  Select(fonts_, &Written::font, SelectedFont().Request(), [&](uint32_t handle) {
    recorder_.Open(EMR_EXTCREATEFONTINDIRECTW);
    recorder_.Put(handle);
    recorder_.Put(SelectedFont().Request());
    // Full name, style and the rest of the published structure; nobody needs them.
    recorder_.PutZeros(320 - sizeof(LogFont));
    recorder_.Close();
  });
  Set(EMR_SETTEXTCOLOR, written_.textColour, State().textColour & 0xFFFFFF);
  Set(EMR_SETBKMODE, written_.backMode, State().opaque ? 2 : 1);
  Set(EMR_SETBKCOLOR, written_.backColour, State().backColour & 0xFFFFFF);
  Set(EMR_SETTEXTALIGN, written_.textAlign, State().textAlign);
  // With this flag readers ignore the point in the text record and start at the current position,
  // which must therefore be right.
  if (State().textAlign & kUpdatePosition) NeedPosition();
}

// The rectangles are taken as device units, without any mapping. An empty list still makes a
// record, with an empty region and an empty box.
void RecordingContext::PutRegion(std::span<const TQXRect> rects, ClipMode mode) {
  TQXRect box;
  for (size_t i = 0; i < rects.size(); ++i) {
    const TQXRect& r = rects[i];
    // The first rectangle is taken as it is; joining it with the empty box would stretch the
    // result to the origin.
    box = i == 0 ? r
                 : TQXRect{std::min(box.left, r.left), std::min(box.top, r.top), std::max(box.right, r.right),
                           std::max(box.bottom, r.bottom)};
  }
  auto bytes = static_cast<uint32_t>(rects.size() * sizeof(TQXRect));
  recorder_.Open(EMR_EXTSELECTCLIPRGN);
  // The size of the data, the mode, then the 32 bytes of the region's header, of which the box is
  // the last part. Two rectangles take 32 bytes, so the data size is 64.
  for (uint32_t field :
       {32 + bytes, static_cast<uint32_t>(mode), 32u, 1u, static_cast<uint32_t>(rects.size()), bytes})
    recorder_.Put(field);
  recorder_.Put(box);
  recorder_.PutBytes(rects.data(), bytes);
  recorder_.Close();
}

void RecordingContext::IntersectClipRect(const TQXRect& rect) {
  DeviceContext::IntersectClipRect(rect);
  NeedWorld();
  recorder_.Add(EMR_INTERSECTCLIPRECT, {rect.left, rect.top, rect.right, rect.bottom});
}

// There is a record for it, but few readers, and not the PDF device, do what it says. All of them know a path
// as a clip: what can be seen now, with the rectangle as its hole.
void RecordingContext::ExcludeClipRect(const TQXRect& rect) {
  TQXRect seen = ClipBox();
  // Within a path, the path made below would destroy the one being recorded; and where nothing is
  // seen, there is nothing to cut out.
  if (inPath_ || seen == TQXRect{}) return;
  // Some readers stumble over edges that lie on those of the clip that is there.
  double across = seen.Width() / 8 + 1, down = seen.Height() / 8 + 1;
  // Pushes the outer edges out by an eighth and one unit. A box from 0 to 800 becomes -101 to 901.
  seen = {Trunc(seen.left - across), Trunc(seen.top - down), Trunc(seen.right + across),
          Trunc(seen.bottom + down)};
  NeedWorld();
  BeginPath();
  for (const TQXRect& r : {seen, rect})
    PutPoints(EMR_POLYGON, std::array<TQXPoint, 4>{
                               {{r.left, r.top}, {r.right, r.top}, {r.right, r.bottom}, {r.left, r.bottom}}});
  EndPath();
  // With the alternating mode the inner rectangle is a hole whichever way the two run, whatever
  // fill mode the context has.
  Set(EMR_SETPOLYFILLMODE, written_.fillMode, 1);
  recorder_.Add(EMR_SELECTCLIPPATH, {static_cast<int32_t>(ClipMode::And)});
}

void RecordingContext::OffsetClip(int32_t dx, int32_t dy) {
  DeviceContext::OffsetClip(dx, dy);
  NeedWorld();
  recorder_.Add(EMR_OFFSETCLIPRGN, {dx, dy});
  // The moved clip could reach beyond the area that the played metafile may use, so it is cut to
  // it again.
  if (written_.playing) PutRegion({&State().clipLimit, 1}, ClipMode::And);
}

void RecordingContext::SelectClipRegion(std::span<const TQXRect> rects, ClipMode mode) {
  DeviceContext::SelectClipRegion(rects, mode);
  if (!written_.playing) return PutRegion(rects, mode);
  // The region of a metafile that is being played lies on its own device, and ends where the clip of who
  // plays it does.
  std::vector<TQXRect> seen;
  for (const TQXRect& rect : rects) {
    // Brings each rectangle to the recording's own device before it is cut. Parts that vanish are
    // dropped, but the record is written even if none is left, so that the clip becomes empty and
    // not unlimited.
    const TQXRect part = Intersection(BaseBox(rect), State().clipLimit);
    if (part != TQXRect()) seen.push_back(part);
  }
  PutRegion(seen, mode);
}

void RecordingContext::ResetClip() {
  DeviceContext::ResetClip();
  // A played metafile may only go back to the limit it was given. Otherwise a data size of 0 with
  // the copy mode tells readers to drop the clip altogether, unlike a region without rectangles,
  // which hides everything.
  if (written_.playing)
    PutRegion({&State().clipLimit, 1}, ClipMode::Copy);
  else
    recorder_.Add(EMR_EXTSELECTCLIPRGN, {0, static_cast<int32_t>(ClipMode::Copy)});
}

}  // namespace vexa
