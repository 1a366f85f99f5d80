// The desktop of an engine and the window that is moved over it.
#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/document/document.h"
#include "wordproc/engine/base/editor_control.h"
#include "wordproc/engine/edit/desktop_layout.h"
#include "wordproc/engine/edit/engine_edit.h"

namespace vexa {

// Collects what DesktopLayout needs from the engine. A monitor of 144 dots on a screen basis of 96
// gives a factor of 1.5; without the adapting option the factor is 1.
DesktopView TQXRTFEngineEdit::ViewOfDesktop() {
  const int screen = QXScreenPixelsPerInch;
  const TQXPoint monitor = Has(qxAdaptZoomingToMonitorRes) ? MonitorDPI() : TQXPoint{};
  // A limited text width is converted from the engine's resolution to screen pixels: 600 at 120
  // per inch becomes 480 at 96.
  const bool limited = editBoxModes.Has(qxemLimitTextWidth) && textSize.cx > 0;
  return {.options = ViewOptions(),
          .optionsEx = ViewOptionsEx(),
          .blockKind = DisplayedText()->Kind(),
          .xRes = monitor.x != 0 ? monitor.x : screen,
          .yRes = monitor.y != 0 ? monitor.y : screen,
          .zooming = zooming_,
          .monitorFactor = monitor.x > 0 ? double(monitor.x) / screen : 1,
          .limitedTextWidth = limited ? double(textSize.cx) / CurrentXPixelsPerInch() * screen : 0};
}

int TQXRTFEngineEdit::ReorderPaintPages() {
  constexpr double kNoticedZoomStep = 0.001;
  // Scrolling and the events below can lead back here, so a nested call only returns the present
  // height.
  if (inReorderPaintPages_ || !DisplayedText()) return DeskHeight();
  const Restored<bool> reordering(inReorderPaintPages_, true);

  // The constructor settles gaps, columns and zoom, and Place then writes the page rectangles. The
  // settings are passed by reference, so columns and an unset window size come back in them.
  DesktopLayout layout(paintPages_, desktop, ViewOfDesktop());
  paintPagesHeight_ = layout.PagesHeight();
  deskSize_ = layout.Place();
  dBufferIsValid = false;
  const bool zoomChanged = std::abs(CurrentZooming() - layout.Zoom()) > kNoticedZoomStep;
  // The offsets grow with the zoom to keep the same text in view: from zoom 1 to 1.5, an offset of
  // 200 becomes 300.
  const double growth = zoomChanged && CurrentZooming() > 0 ? layout.Zoom() / CurrentZooming() : 1;
  SetCurrentZooming(layout.Zoom());
  // The window keeps its place in the text, and never leaves the desktop.
  if (scroll_.y != 0) SetTopOffset(Round(scroll_.y * growth));
  if (scroll_.x != 0) SetLeftOffset(Round(scroll_.x * growth));

  // Handlers may make the pages anew, so they run when the layout has let go of them.
  if (zoomChanged && OnChangeZooming) OnChangeZooming();
  BroadcastEvent(EngineMessage::PaintPagesReordered);
  if (!RTFData()->state.lockFocusValues) BroadcastEvent(EngineMessage::ScrolledHorizontally);
  return DeskHeight();
}

void TQXRTFEngineEdit::SetMonitorDPI(int x, int y) {
  if (!Has(qxAdaptZoomingToMonitorRes) || MonitorDPI() == TQXPoint{x, y}) return;
  TQXRTFEngineBasis::SetMonitorDPI(x, y);
  ReorderPaintPages();
  if (editBoxModes.Has(qxemLimitTextWidth)) ReformatAll();
}

void TQXRTFEngineEdit::SetDualPageViewAlternate(bool startsLeft) {
  TQXViewOptionsEx options = ViewOptionsEx();
  options.Put(qxDualPageViewStartsLeft, startsLeft);
  SetViewOptionsEx(options);
}

// ---- Scrolling ----

void TQXRTFEngineEdit::SetTopOffset(int value) {
  dBufferIsValid = false;
  if (EditOptions().Has(qxNoVertScrolling) || (singlePageMode_ && desktop.autoZoom == qxAutoZoomFullPage))
    value = 0;
  // An infinite text area has no lower end, so the wanted value is its own limit.
  const int last = Has(qxInfiniteTextArea) ? value : DeskHeight() - desktop.windowHeight;
  scrolledOut_ = value > last || value < 0;
  // The lower bound is applied last: a desktop of 500 in a window of 800 gives a limit of -300,
  // which must end up as 0.
  ScrollTo(false, std::max(std::min(value, last), 0));
}

void TQXRTFEngineEdit::SetLeftOffset(int value) {
  if (EditOptions().Has(qxNoHorzScrolling) || editBoxModes.Has(qxemLimitTextWidth)) value = 0;
  ScrollTo(true, std::max(std::min(value, DeskWidth() - desktop.windowWidth), 0));
}

// The edit box hears the distance before the offset changes, while the handler already sees the
// new offset and can refuse it. The broadcasts go out in both cases.
void TQXRTFEngineEdit::ScrollTo(bool horizontal, int value) {
  int& offset = horizontal ? scroll_.x : scroll_.y;
  const int old = offset;
  if (value == old) return;
  if (GetEditBox())
    GetEditBox()->BeforeChangeTopLeftOffset(horizontal ? 0 : value - old, horizontal ? value - old : 0);
  offset = value;
  bool ignore = false;
  if (OnChangeScrollPosition) OnChangeScrollPosition(horizontal, ignore);
  if (ignore) offset = old;
  BroadcastEvent(EngineMessage::ScrolledVertically);
  BroadcastEvent(EngineMessage::ScrolledHorizontally);
}

// This position does not depend on the zoom: an offset of 300 at 1.5 is position 200, and
// SetScrollPosition multiplies it back.
int TQXRTFEngineEdit::ScrollPosition() const {
  return Round(TopOffset() / CurrentZooming());
}

void TQXRTFEngineEdit::SetScrollPosition(int value) {
  SetTopOffset(Round(value * CurrentZooming()));
}

// ---- The current page ----

bool TQXRTFEngineEdit::IsInWindow(int index) const {
  const TQXRTFEnginePaintPages* page = PaintPage(index);
  // The wider type keeps offset plus window size from overflowing. A page whose right or bottom
  // side just touches the window's start still counts as inside.
  return page && page->right >= LeftOffset() && page->left < int64_t{LeftOffset()} + desktop.windowWidth &&
         page->bottom >= TopOffset() && page->top < int64_t{TopOffset()} + desktop.windowHeight;
}

// The page set last wins as long as any of it is in the window, even if an earlier page is visible
// too. Otherwise it is the first visible one, or -1 if there is none.
int TQXRTFEngineEdit::PageNumber() const {
  if (singlePageMode_ || IsInWindow(lastSetPageNumber)) return lastSetPageNumber;
  for (int index = 0; index < PaintPageCount(); ++index)
    if (IsInWindow(index)) return index;
  return -1;
}

void TQXRTFEngineEdit::SetPageNumber(int index) {
  index = std::max(index, 0);
  // In this mode the number decides which page is made, so the pages are built and placed again
  // and no scrolling is needed.
  if (singlePageMode_) {
    lastSetPageNumber = index;
    InitializePaintPages();
    ReorderPaintPages();
    return Repaint();
  }
  // Without pages the limit is -1, which the next line turns away.
  index = std::min(index, PaintPageCount() - 1);
  if (index < 0 || index == PageNumber()) return;
  lastSetPageNumber = index;
  // With several columns the page may lie beside the window and not just above or below it.
  if (desktop.pageColumns > 1) SetLeftOffset(GetPaintPageLeft(index) - desktop.xOffset);
  SetTopOffset(DeskHeight() >= desktop.windowHeight ? GetPaintPageTop(index) : 0);
  Repaint();
}

// Leaves the gap between pages visible before the page, where SetPageNumber puts the page's top at
// the window's edge.
void TQXRTFEngineEdit::SetViewPage(int index) {
  if (!engineModes.Has(qxNoVScroll)) SetTopOffset(GetPaintPageTop(index) - desktop.yBetween);
  if (!engineModes.Has(qxNoHScroll)) SetLeftOffset(GetPaintPageLeft(index) - desktop.xBetween);
}

void TQXRTFEngineEdit::SetSinglePageMode(bool single) {
  if (std::exchange(singlePageMode_, single) != single) Repaint();
}

void TQXRTFEngineEdit::SetSelectedPage(int index) {
  if (std::exchange(selectedPage_, index) != index) Repaint();
}

}  // namespace vexa
