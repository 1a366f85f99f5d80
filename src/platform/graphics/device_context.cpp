/*
 * Keeps the state of a drawing device: mapping, clip box, pen, brush, font and a stack of saved
 * states. Points pass through the world transform, the page transform and the base, joined into
 * one matrix that is kept until Put or Remap marks it as outdated. BeginPlay and EndPlay enclose a
 * played picture, whose saves and restores count from a floor in the shared stack. Of a clip only
 * the box around it is held here, in device units.
 */
#include "platform/graphics/device_context.h"

#include <algorithm>

#include "platform/graphics/matrix.h"
#include "platform/graphics/region.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// Levels, each with the clips of all before. A damaged file could ask for millions.
constexpr size_t kMaxSaved = 4000;

// A rectangle of zeros stands for nothing. Taken as a point, it would stretch the result to the
// origin.
TQXRect Around(const TQXRect& a, const TQXRect& b) {
  if (a == TQXRect{}) return b;
  if (b == TQXRect{}) return a;
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
          std::max(a.bottom, b.bottom)};
}

// The smallest upright rectangle around a mapped one.
TQXRect MapBox(const Matrix& matrix, const TQXRect& rect) {
  // Goes by the bounds of the mapped outline, since two opposite corners do not enclose a turned
  // rectangle.
  Path path;
  path.Rectangle(matrix, rect);
  PointF a, b;
  if (!path.Bounds(a, b)) return {};
  return {Round(a.x), Round(a.y), Round(b.x), Round(b.y)};
}

}  // namespace

DeviceContext::DeviceContext(TQXSize size, TQXPoint dotsPerInch) {
  ResetState(size, dotsPerInch);
}

DeviceContext::~DeviceContext() = default;

void DeviceContext::ResetState(TQXSize size, TQXPoint dotsPerInch) {
  size_ = size;
  // A device that does not know its resolution is a screen.
  dotsPerInch_ = {dotsPerInch.x > 0 ? dotsPerInch.x : 96, dotsPerInch.y > 0 ? dotsPerInch.y : 96};
  // The floors are sizes of the saved stack, so both are cleared together.
  saved_.clear();
  playFloors_.clear();
  path_.Clear();
  inPath_ = false;
  DeviceState fresh;
  fresh.clipBox = fresh.clipLimit = {0, 0, size.cx, size.cy};
  fresh.dotsPerInch = {double(dotsPerInch_.x), double(dotsPerInch_.y)};
  Put(std::move(fresh));
}

// Replaces the whole state and drops what was derived from the old one: the matrix and both fonts.
void DeviceContext::Put(DeviceState state) {
  state_ = std::move(state);
  toDeviceKnown_ = false;
  font_.reset();
  outlineFont_.reset();
}

// Has no limit, unlike Save: BeginPlay needs its level in any case, because EndPlay takes one off.
void DeviceContext::PushState() {
  Saving();
  saved_.push_back(state_);
}

// Returns the level counted from the current floor: 2 if the floor is 3 and the stack now holds 5.
// 0 means that nothing was saved.
int32_t DeviceContext::Save() {
  if (saved_.size() >= kMaxSaved) return 0;
  PushState();
  return static_cast<int32_t>(saved_.size() - (playFloors_.empty() ? 0 : playFloors_.back()));
}

// A negative level counts back from the top, a positive one is a number that Save returned. With
// three levels, -1 and 3 both undo one and 1 undoes all three. Levels below the floor are out of
// reach, so a played picture cannot take states of its surroundings.
bool DeviceContext::Restore(int32_t level) {
  size_t floor = playFloors_.empty() ? 0 : playFloors_.back();
  int64_t levels = static_cast<int64_t>(saved_.size() - floor);
  // Widened before the sign is turned, as the lowest 32-bit number has no positive counterpart.
  int64_t gone = level < 0 ? -static_cast<int64_t>(level) : levels - level + 1;
  if (level == 0 || gone < 1 || gone > levels) return false;
  size_t target = saved_.size() - static_cast<size_t>(gone);
  // Taken out before the resize destroys it.
  Put(std::move(saved_[target]));
  saved_.resize(target);
  Restored(static_cast<int32_t>(gone));
  return true;
}

// The state is pushed before the floor is noted, so the floor lies above it. The picture starts
// with a fresh state whose clip limit is the present clip box; resetting the clip inside cannot
// widen it.
void DeviceContext::BeginPlay(const Matrix& ownToDevice, PointF ownDotsPerInch) {
  PushState();
  playFloors_.push_back(saved_.size());
  DeviceState fresh;
  fresh.base = ownToDevice;
  fresh.dotsPerInch = ownDotsPerInch;
  fresh.wholeEdges = true;
  fresh.clipBox = fresh.clipLimit = state_.clipBox;
  Put(std::move(fresh));
  MappingChanged(Mapping::Base);
}

void DeviceContext::EndPlay() {
  if (playFloors_.empty()) return;
  size_t target = playFloors_.back() - 1;
  // The floor goes first, or Restore would refuse to pass it. Saves that the picture left open go
  // as well: with floor 3 and 5 states the level is 2 - 5 = -3, and 2 states remain.
  playFloors_.pop_back();
  Restore(static_cast<int32_t>(static_cast<int64_t>(target) - static_cast<int64_t>(saved_.size())));
}

void DeviceContext::SelectPen(const Pen& pen) {
  state_.pen = pen;
  // System colours are resolved on selection, so the state holds plain RGB.
  state_.pen.colour = ColourToRgb(pen.colour);
}

void DeviceContext::SelectBrush(const Brush& brush) {
  state_.brush = brush;
  state_.brush.colour = ColourToRgb(brush.colour);
}

void DeviceContext::SelectFont(const LogFont& request) {
  // Requests come from files and hosts as well, with whatever numbers they hold.
  constexpr int32_t kMost = 1 << 24;
  LogFont font = request;
  font.lfHeight = std::clamp(font.lfHeight, -kMost, kMost);
  font.lfWidth = std::clamp(font.lfWidth, -kMost, kMost);
  font.lfWeight = std::clamp(font.lfWeight, 0, 1000);
  // The remainder keeps its sign: -4500 becomes -900.
  font.lfEscapement %= 3600;
  font.lfOrientation %= 3600;
  // Compared after the clamping. An equal request keeps the fonts already made.
  if (state_.font == font) return;
  state_.font = font;
  font_.reset();
  outlineFont_.reset();
}

void DeviceContext::SetTextJustification(int32_t extra, int32_t blanks) {
  state_.breakExtra = extra;
  state_.breakCount = blanks;
}

// The setters change the state first and call this last, so MappingChanged finds the new values
// and the old matrix no longer marked as known.
void DeviceContext::Remap(Mapping change) {
  toDeviceKnown_ = false;
  if (state_.font.lfHeight == 0) font_.reset();  // its size hangs on the logical unit
  MappingChanged(change);
}

void DeviceContext::SetMapMode(MapMode mode) {
  if (mode < MapMode::Text || mode > MapMode::Anisotropic) return;
  state_.mapMode = mode;
  if (mode == MapMode::Text) {
    state_.windowExtent = state_.viewportExtent = {1, 1};
  } else if (mode != MapMode::Anisotropic) {
    // The isotropic mode starts with tenths of a millimetre; the fixed ones hand their extents on to the
    // last.
    int32_t units = FixedUnitsPerInch(mode == MapMode::Isotropic ? MapMode::LoMetric : mode);
    state_.windowExtent = {units, units};
    // The minus lets y grow upwards; at least 1 keeps the scale from becoming zero.
    state_.viewportExtent = {std::max(1, Round(state_.dotsPerInch.x)),
                             -std::max(1, Round(state_.dotsPerInch.y))};
  }
  Remap(Mapping::Mode);
}

void DeviceContext::SetWindowOrigin(TQXPoint origin) {
  state_.windowOrigin = origin;
  Remap(Mapping::WindowOrigin);
}

void DeviceContext::SetViewportOrigin(TQXPoint origin) {
  state_.viewportOrigin = origin;
  Remap(Mapping::ViewportOrigin);
}

void DeviceContext::SetWindowExtent(TQXSize extent) {
  // Relies on the two modes with free extents being last in the enumeration. A zero is refused
  // because PageTransform divides by the window's extent, and a zero viewport would leave no
  // inverse.
  if (state_.mapMode < MapMode::Isotropic || extent.cx == 0 || extent.cy == 0) return;
  state_.windowExtent = extent;
  Remap(Mapping::WindowExtent);
}

void DeviceContext::SetViewportExtent(TQXSize extent) {
  if (state_.mapMode < MapMode::Isotropic || extent.cx == 0 || extent.cy == 0) return;
  state_.viewportExtent = extent;
  Remap(Mapping::ViewportExtent);
}

namespace {

// The product is formed in 64 bits and the quotient cut towards zero. An extent of 1 scaled by 1/2
// becomes 0, which the setters then ignore. Callers rule out a zero denominator.
int32_t Scaled(int32_t value, int32_t numerator, int32_t denominator) {
  int64_t product = static_cast<int64_t>(value) * numerator / denominator;
  return static_cast<int32_t>(std::clamp<int64_t>(product, INT32_MIN, INT32_MAX));
}

}  // namespace

void DeviceContext::ScaleWindowExtent(int32_t xNumerator, int32_t xDenominator, int32_t yNumerator,
                                      int32_t yDenominator) {
  if (xDenominator == 0 || yDenominator == 0) return;
  SetWindowExtent({Scaled(state_.windowExtent.cx, xNumerator, xDenominator),
                   Scaled(state_.windowExtent.cy, yNumerator, yDenominator)});
}

void DeviceContext::ScaleViewportExtent(int32_t xNumerator, int32_t xDenominator, int32_t yNumerator,
                                        int32_t yDenominator) {
  if (xDenominator == 0 || yDenominator == 0) return;
  SetViewportExtent({Scaled(state_.viewportExtent.cx, xNumerator, xDenominator),
                     Scaled(state_.viewportExtent.cy, yNumerator, yDenominator)});
}

void DeviceContext::SetWorldTransform(const TQXXFORM& form) {
  ModifyWorldTransform(form, kInPlaceOfWhatIsSet);
}

void DeviceContext::ModifyWorldTransform(const TQXXFORM& form, uint32_t mode) {
  Matrix given = Matrix::From(form), set = Matrix::From(state_.world);
  switch (mode) {
    case kResetWorld: given = {}; break;
    // The transform on the left is applied to a point first.
    case kBeforeWhatIsSet: given = given.Then(set); break;
    case kAfterWhatIsSet: given = set.Then(given); break;
    case kInPlaceOfWhatIsSet: break;
    default: return;
  }
  // A transform without an inverse would hide everything and divide by zero later.
  if (!given.Finite() || given.Determinant() == 0) return;
  state_.world = given.ToXForm();
  Remap(Mapping::World);
}

const Matrix& DeviceContext::ToDevice() const {
  if (!toDeviceKnown_) {
    toDevice_ = Matrix::From(state_.world).Then(PageTransform()).Then(state_.base);
    toDeviceKnown_ = true;
  }
  return toDevice_;
}

Matrix DeviceContext::PageTransform() const {
  double x = static_cast<double>(state_.viewportExtent.cx) / state_.windowExtent.cx;
  double y = static_cast<double>(state_.viewportExtent.cy) / state_.windowExtent.cy;
  if (int32_t units = FixedUnitsPerInch(state_.mapMode)) {
    x = state_.dotsPerInch.x / units;
    y = -state_.dotsPerInch.y / units;
  }
  if (state_.mapMode == MapMode::Isotropic) {
    double both = std::min(std::abs(x), std::abs(y));
    x = std::copysign(both, x);
    y = std::copysign(both, y);
  }
  return {x,
          0,
          0,
          y,
          state_.viewportOrigin.x - x * state_.windowOrigin.x,
          state_.viewportOrigin.y - y * state_.windowOrigin.y};
}

TQXPoint DeviceContext::LogicalToDevice(TQXPoint point) const {
  PointF p = ToDevice().Map(point.x, point.y);
  return {Round(p.x), Round(p.y)};
}

TQXPoint DeviceContext::DeviceToLogical(TQXPoint point) const {
  PointF p = ToDevice().Inverse().Map(point.x, point.y);
  return {Round(p.x), Round(p.y)};
}

TQXRect DeviceContext::DeviceBox(const TQXRect& rect) const {
  return MapBox(ToDevice(), rect);
}

// Leaves out the world and page transforms; SelectClipRegion takes its rectangles this way.
TQXRect DeviceContext::BaseBox(const TQXRect& rect) const {
  return MapBox(state_.base, rect);
}

void DeviceContext::IntersectClipRect(const TQXRect& rect) {
  state_.clipBox = Intersection(state_.clipBox, DeviceBox(rect));
}

void DeviceContext::ExcludeClipRect(const TQXRect&) {}  // what is left has the same box, or a smaller one

void DeviceContext::OffsetClip(int32_t dx, int32_t dy) {
  // A distance is mapped without the offset of the matrix. What moves past the limit is cut off,
  // and moving back does not return it.
  PointF by = ToDevice().MapVector(dx, dy);
  // In doubles, since a clip may already lie at the edge of what a coordinate can be.
  const TQXRect& box = state_.clipBox;
  state_.clipBox = Intersection(
      {Round(box.left + by.x), Round(box.top + by.y), Round(box.right + by.x), Round(box.bottom + by.y)},
      state_.clipLimit);
}

void DeviceContext::SelectClipRegion(std::span<const TQXRect> rects, ClipMode mode) {
  TQXRect box;
  for (const TQXRect& rect : rects) box = Around(box, BaseBox(rect));
  LimitClipBox(box, mode);
}

// The box may be larger than the true clip but should not be smaller. Or and Xor therefore take
// the box around both, and Difference changes nothing, since what remains reaches no further.
void DeviceContext::LimitClipBox(const TQXRect& box, ClipMode mode) {
  switch (mode) {
    case ClipMode::And: state_.clipBox = Intersection(state_.clipBox, box); break;
    case ClipMode::Copy: state_.clipBox = Intersection(state_.clipLimit, box); break;
    case ClipMode::Or:
    case ClipMode::Xor: state_.clipBox = Intersection(state_.clipLimit, Around(state_.clipBox, box)); break;
    case ClipMode::Difference: break;
  }
}

// From here on neither Copy nor ResetClip gets back beyond the present box.
void DeviceContext::LimitClip() {
  state_.clipLimit = state_.clipBox;
}

void DeviceContext::ResetClip() {
  state_.clipBox = state_.clipLimit;
}

TQXRect DeviceContext::ClipBox() const {
  // An empty box stays all zeros; mapped, it could become a point somewhere else and no longer
  // compare as empty.
  return state_.clipBox == TQXRect{} ? TQXRect{} : MapBox(ToDevice().Inverse(), state_.clipBox);
}

}  // namespace vexa
