/*
 * Translates scroll bar events, wheel turns and timed steps into a new offset or page number, then
 * reads back what the editor accepted. Bars normally measure the desktop in scaled pixels, but the
 * vertical bar of a preview in single page mode counts pages. BarOverDesktop stores the scale that
 * ProcessScrollEvent later needs to turn a thumb position back into pixels, so the bar has to be
 * set before its positions mean anything.
 */
#include "editor/window/scrolling.h"

#include <algorithm>
#include <climits>

#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/basics/units.h"

namespace vexa {

// ---- Scroll bars ----

// A preview that shows one page, or one row of pages, at a time.
bool Scroller::ScrollsByPages() const {
  const TQXLayoutMode layout = editor_.LayoutMode();
  return editor_.AttachedEditBox() && engine_.SinglePageMode() &&
         (layout == qxlayLayout || layout == qxlayFullLayout);
}

ScrollBarState Scroller::BarOverDesktop(bool horizontal) {
  constexpr double kLargestRange = 20000;  // thumb positions travel in 16 bits
  if (horizontal && editor_.WordWrap()) return {};
  int length = horizontal ? engine_.DeskWidth() : engine_.DeskHeight();
  // In these layouts the offset on both sides is left out of the width: 720 twips at 96 pixels per
  // inch takes off 96 pixels.
  if (horizontal && editor_.LayoutMode() <= qxlayPageGap)
    length -= MulDiv(2 * engine_.desktop.xOffset, engine_.screenPixelsPerInch, kTwipsPerInch);
  // A desktop of 50000 pixels gives a scale of 0.4, so an offset of 25000 becomes position 10000.
  // Short desktops keep the scale 1, and a length below 1 is never divided by.
  const double scale = length < 1 ? 1 : std::min(kLargestRange / length, 1.0);
  (horizontal ? horizontalScale_ : verticalScale_) = scale;
  return {Round(length * scale),
          Trunc((horizontal ? engine_.desktop.windowWidth : engine_.desktop.windowHeight) * scale),
          Trunc((horizontal ? engine_.LeftOffset() : engine_.TopOffset()) * scale)};
}

void Scroller::SetScrollBarSize(bool horizontal) {
  constexpr int kNoPositionOnPages = 65535;
  if (!window_.Visible()) return;
  if (!horizontal && ScrollsByPages()) locatePosition_ = kNoPositionOnPages;
  // Page numbers start at 0, so ten pages give a range of 9.
  ScrollBarState bar = !horizontal && ScrollsByPages() && editor_.DisplayedText()
                           ? ScrollBarState{editor_.DisplayedText()->PageCount() - 1,
                                            engine_.desktop.pageColumns, editor_.Pagenumber()}
                           : BarOverDesktop(horizontal);
  // When everything fits, as with a range of 800 and a page of 900, both become 0.
  if (bar.range < bar.page) bar.range = bar.page = 0;
  bar.page = std::max(bar.page, 0);
  const TScrollStyle which = horizontal ? ssHorizontal : ssVertical;
  // The event gets the bar even if the window itself doesn't show one in this direction.
  Fire(events_.OnUpdateExternScrollbar, which, bar);
  if (editor_.ScrollBars() == which || editor_.ScrollBars() == ssBoth) window_.SetScrollBar(horizontal, bar);
}

// A quick layout has made only the pages near the cursor.
void Scroller::CompleteLayout() {
  if (engine_.HasData() && editor_.RTFData()->state.lastReformatWasSpeedReformat) editor_.ReformatAll();
}

void Scroller::TurnPages(ScrollCode code, int position) {
  using enum ScrollCode;
  switch (code) {
    case LineBack:
    // No limits are applied here: from page 0 this asks for -1, and End asks for INT_MAX, so
    // bounding the number is left to SetPagenumber.
    case PageBack: editor_.SetPagenumber(editor_.Pagenumber() - 1); break;
    case LineForward:
    case PageForward: editor_.SetPagenumber(editor_.Pagenumber() + 1); break;
    case ThumbPosition:
    case ThumbTrack: editor_.SetPagenumber(position); break;
    case Start: editor_.SetPagenumber(0); break;
    case End: editor_.SetPagenumber(INT_MAX); break;
    case EndScroll: break;
  }
}

void Scroller::ProcessScrollEvent(bool horizontal, ScrollCode code, int position) {
  using enum ScrollCode;
  constexpr int kColumnStep = 72, kLineStep = 18;  // pixels
  // Dragging the vertical thumb sets the mode and the end of scrolling clears it; other codes
  // leave it as it is.
  if (!horizontal && (code == ThumbTrack || code == EndScroll))
    editor_.inScrollTrackMode = code == ThumbTrack;
  if (!horizontal && ScrollsByPages()) {
    TurnPages(code, position);
  } else {
    if (!horizontal) CompleteLayout();
    const int line = horizontal ? kColumnStep : kLineStep;
    const int page = horizontal ? engine_.desktop.windowWidth : engine_.desktop.windowHeight;
    int offset = horizontal ? engine_.LeftOffset() : engine_.TopOffset();
    switch (code) {
      case LineBack: offset -= line; break;
      case LineForward: offset += line; break;
      case PageBack: offset -= page; break;
      case PageForward: offset += page; break;
      case ThumbPosition:
      // Undoes the scale of the bar: position 10000 at 0.4 is offset 25000.
      case ThumbTrack: offset = Trunc(position / (horizontal ? horizontalScale_ : verticalScale_)); break;
      case Start: offset = 0; break;
      case End: offset = horizontal ? engine_.DeskWidth() : engine_.DeskHeight(); break;
      case EndScroll: break;
    }
    horizontal ? engine_.SetLeftOffset(offset) : engine_.SetTopOffset(offset);
  }
  // Sets the bar from the offset or page that was really reached, which may differ from the one
  // asked for.
  SetScrollBarSize(horizontal);
  editor_.Invalidate();
}

// ---- The wheel ----

void Scroller::ZoomByWheel(bool down) {
  if (editor_.AutoZoom() == qxAutoZoomWidth || editor_.AutoZoom() == qxAutoZoomFullPage)
    editor_.SetAutoZoom(qxAutoZoomOff);
  constexpr int kLargestZoom = 1000;
  // Small zooms change by 2, larger ones by a twentieth: 200 goes to 210 or 190.
  const int zoom = editor_.Zooming(), step = zoom < 100 ? 2 : zoom / 20;
  // The outer max keeps a zoom already above the limit from shrinking when zooming in: 1200 stays
  // 1200, while 990 stops at 1000.
  editor_.SetZooming(down ? zoom - step : std::max(std::min(zoom + step, kLargestZoom), zoom));
  editor_.ShowCursor();
}

void Scroller::ScrollByWheel(bool down, bool fast) {
  constexpr int kStepAtFullSize = 72;  // pixels
  // The step grows as the text shrinks: 144 pixels at a zoom of 50, 36 at 200. The lower bound of
  // 1 prevents a division by zero.
  const int step = Round((fast ? 2 : 1) * kStepAtFullSize * 100.0 / std::max(editor_.CurrentZooming(), 1));
  CompleteLayout();
  const int before = editor_.TopOffset();
  editor_.SetTopOffset(down ? before + step : before - step);
  // An unchanged offset means the end was reached, and the engine message reports that instead.
  if (editor_.TopOffset() != before) return;
  EngineMessage atEnd = down ? EngineMessage::WheelAtBottom : EngineMessage::WheelAtTop;
  editor_.DoEngineNotification(atEnd, {});
}

void Scroller::Wheel(bool down, TShiftState shift) {
  constexpr uint32_t kShortestPause = 10;  // milliseconds
  bool handled = false;
  Fire(events_.OnMouseWheel, down, shift, handled);
  // The handler sees each turn, even one that comes too soon after the last. Turns dropped here
  // don't restart the pause.
  if (handled || engine_.pointer.mouseDown || TimeSince(lastWheel_) < kShortestPause) return;
  lastWheel_ = window_.Ticks();
  // Only Ctrl alone zooms; Ctrl with Shift scrolls at double speed.
  if (Has(qxZoomWithMouseWheel) && shift == TShiftState{ssCtrl})
    ZoomByWheel(down);
  else if (!Has(qxNoVertScrolling))
    ScrollByWheel(down, shift.Has(ssShift));
  SetScrollBarSize(false);
}

// ---- By itself ----

// A selection that is being made follows to the edge of the window.
void Scroller::DragCursorAlong(bool up) {
  constexpr int kInsideEdge = 4;
  if (editor_.autoScroll.byMiddleButton) return Cursor().SetSelectText(false);
  const TQXPoint edge{editor_.mousePlace.client.x, up ? kInsideEdge : window_.Size().cy - kInsideEdge - 1};
  // Moving by a line is the fallback for when the point just inside the edge gives no place for
  // the cursor.
  if (!Cursor().SelectText() || editor_.CPMoveTo(edge, true)) return;
  up ? editor_.CPMoveUpLine() : editor_.CPMoveDownLine();
}

void Scroller::AutoScrollStep(int kind) {
  constexpr int kStepTime = 16;  // milliseconds
  const AutoScrollState& state = editor_.autoScroll;
  if (!state.active) return;
  const TQXPoint before{editor_.LeftOffset(), editor_.TopOffset()};
  const int step = kind == QXUPD_SCROLLUP || kind == QXUPD_SCROLLLEFT ? -state.speed : state.speed;
  if (kind == QXUPD_SCROLLUP || kind == QXUPD_SCROLLDOWN) {
    editor_.SetTopOffset(before.y + step);
    DragCursorAlong(kind == QXUPD_SCROLLUP);
  } else {
    editor_.SetLeftOffset(before.x + step);
  }
  // Each step posts the next, so the chain ends by itself once neither offset changes any more.
  if (before != TQXPoint{editor_.LeftOffset(), editor_.TopOffset()}) window_.PostAfter(kStepTime, kind);
}

}  // namespace vexa
