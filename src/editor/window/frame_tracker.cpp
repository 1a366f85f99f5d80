/*
 * Draws a tracking rectangle in XOR mode, so that a second drawing at the same place removes the
 * first. Start remembers the object's number and the rectangle, Move and Size work out a new
 * rectangle from that beginning, and MoveTo erases the old frame before it draws the new one. All
 * of this depends on rect_ being the rectangle that is on the screen, so it may change only
 * between two calls of Invert or while no frame is active.
 */
#include "editor/window/frame_tracker.h"

#include <algorithm>
#include <cstdlib>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/canvas_tools.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

void TQXDrawFrameVar::Start(const TQXTextObj& object, const TQXRect& rect) {
  // An earlier frame has to go while rect_ still tells where it was drawn.
  Stop();
  workObj_ = object.RunningNr();
  start_ = rect_ = rect;
  Invert();
}

void TQXDrawFrameVar::Stop() {
  // Comes before the number is cleared, because Invert draws nothing once the frame is inactive.
  Invert();
  workObj_ = kNone;
}

bool TQXDrawFrameVar::WorksOn(const TQXTextObj* object) const {
  return object && object->RunningNr() == workObj_;
}

void TQXDrawFrameVar::Move(TQXPoint by) {
  MoveTo({start_.left + by.x, start_.top + by.y, start_.right + by.x, start_.bottom + by.y});
}

void TQXDrawFrameVar::Size(TQXPoint by, TQXPaintSizerRects handle) {
  using Handles = Set<TQXPaintSizerRects>;
  constexpr int kSmallestWithRatio = 5;
  const bool atLeft = Handles{qxSiz_TL, qxSiz_ML, qxSiz_BL}.Has(handle);
  const bool atTop = Handles{qxSiz_TL, qxSiz_TM, qxSiz_TR}.Has(handle);
  const int dx = Handles{qxSiz_TM, qxSiz_BM}.Has(handle) ? 0 : atLeft ? -by.x : by.x;
  const int dy = Handles{qxSiz_ML, qxSiz_MR}.Has(handle) ? 0 : atTop ? -by.y : by.y;
  // From the size at the start, so that the roundings of many small moves do not add up.
  int width = start_.Width() + dx, height = start_.Height() + dy;
  // The axis with the smaller movement leads, and the other follows from the ratio. A start of 100
  // x 50 with dx 20 and dy 4 gives 120 x 54 at first, then width 54 / 0.5 = 108.
  if (IsCorner(handle)) {
    // Under 5 pixels a ratio would be too coarse, so 1 is used, which also avoids dividing by a
    // width of 0.
    const bool tiny = std::min(start_.Width(), start_.Height()) < kSmallestWithRatio;
    const double ratio = tiny ? 1 : double(start_.Height()) / start_.Width();
    if (std::abs(dx) >= std::abs(dy))
      width = Round(height / ratio);
    else
      height = Round(width * ratio);
  }
  width = std::max(width, 1);
  height = std::max(height, 1);
  // The edge opposite the handle stays where it was.
  const int left = atLeft ? start_.right - width : start_.left,
            top = atTop ? start_.bottom - height : start_.top;
  // No movement gives back the exact start, which the ratio and the minimum of 1 could otherwise
  // alter.
  MoveTo(by == TQXPoint{} ? start_ : TQXRect{left, top, left + width, top + height});
}

void TQXDrawFrameVar::MoveTo(const TQXRect& rect) {
  if (rect == rect_) return;
  Invert();
  rect_ = rect;
  Invert();
}

void TQXDrawFrameVar::Invert() const {
  if (Active()) window_.Draw([this](TCanvas& canvas) { DrawAfterPaint(canvas); });
}

void TQXDrawFrameVar::DrawAfterPaint(TCanvas& canvas) const {
  if (!Active()) return;
  const QXKeep pen(canvas.Pen());
  canvas.Pen().SetColour(0xFFFFFF);
  canvas.Pen().SetWidth(1);
  canvas.Pen().SetMode(kDrawXor);
  canvas.Pen().SetStyle(PenStyle::Dot);
  canvas.Brush().SetStyle(TBrushStyle::Clear);
  canvas.Rectangle(rect_);
  canvas.Rectangle(rect_.left - 1, rect_.top - 1, rect_.right + 1, rect_.bottom + 1);
}

}  // namespace vexa
