// The zoom, and the commands of menus that choose a zoom together with a layout.
#include <algorithm>

#include "editor/editor.h"
#include "platform/runtime/numbers.h"

namespace vexa {

// Formats at once if updateAfterZoom is set. Otherwise wrapped text is formatted later, as its
// line breaks depend on the zoom, and unwrapped text only has its pages updated.
void EditorView::SetZooming(int percent) {
  if (percent == Zooming()) return;
  Memo()->SetZooming(percent);
  if (updateAfterZoom)
    Memo()->ReformatAll({.spellcheckAll = true});
  else if (Memo()->HasData() && WordWrap())
    DelayedReformat(false);
  else
    StartUpdate(QXUPD_PAGES);
  StartUpdate(QXUPD_ATTRIBUTES);
  ViewModeChanged();
}

// The engine keeps a factor, so 0.75 is returned as 75.
int EditorView::CurrentZooming() const {
  return Round(Memo()->CurrentZooming() * 100);
}

void EditorView::SetResizing(int percent) {
  if (percent == Resizing()) return;
  Memo()->SetResizing(percent);
  StartUpdate(QXUPD_REFORMAT);
}

void EditorView::SetAutoZoom(TQXAutoZoom mode) {
  if (mode == AutoZoom()) return;
  // The number of columns chosen for the old mode would otherwise outlast it.
  if (AutoZoom() == qxAutoZoomAdjustColumnCount) Memo()->desktop.pageColumns = 1;
  Memo()->desktop.autoZoom = mode;
  StartUpdate(QXUPD_PAGES);
  StartUpdate(QXUPD_REPAINT);
  ViewModeChanged();
}

void EditorView::SetZoom(std::u16string_view percent) {
  // Takes what stands before the percent sign, or the whole text if there is none: "150%" gives
  // 150. Text that is no number becomes 0, and only values above 0 are applied.
  if (const int value = StrToIntDef(percent.substr(0, percent.find(u'%')), 0); value > 0) SetZooming(value);
}

// The shared path of the commands that show pages. Callers ask for full size only together with
// qxAutoZoomOff, since an automatic mode chooses the zoom itself.
void EditorView::ShowUnwrapped(TQXAutoZoom zoom, TQXLayoutMode layout, bool atFullSize) {
  SetWordWrap(false);
  Memo()->desktop.pageColumns = 1;
  SetAutoZoom(zoom);
  if (atFullSize) SetZooming(100);
  SetLayoutMode(layout);
}

// To the next round value; the steps grow with the zoom.
void EditorView::StepZoom(bool in) {
  constexpr int kSmallest = 10, kLargest = 1000;
  // Automatic columns go with a chosen zoom and stay on. Other automatic modes are switched off,
  // as they would set the zoom themselves.
  if (AutoZoom() != qxAutoZoomAdjustColumnCount) SetAutoZoom(qxAutoZoomOff);
  const int zoom = Zooming();
  const int step = zoom > 200 ? 50 : zoom >= 100 ? 20 : 10;
  // Whole division finds the next multiple of the step: 100 becomes 120. The added 1 makes 119
  // count as 120, so it goes on to 140 and not by a single percent. From 999 on the largest zoom
  // is taken.
  if (in)
    SetZooming(zoom < kLargest - 1 ? (zoom + step + 1) / step * step : kLargest);
  else
    SetZooming(std::max((zoom - step) / step * step, kSmallest));
}

// A positive number is a zoom in percent, and anything else is looked up as a command. Unknown
// commands do nothing.
void EditorView::SetZoomMode(int percentOrCommand) {
  constexpr int kLargestZoomWithColumns = 50;
  constexpr bool kAtFullSize = true;
  if (percentOrCommand > 0) {
    const bool severalPages = LayoutMode() == qxDualPageView || LayoutMode() == qxThumbNailView;
    // Several columns are allowed only for unwrapped pages of at most 50 percent, and only if they
    // are the preferred mode. At 51 the automatic zoom is switched off.
    const bool columns = !WordWrap() && percentOrCommand <= kLargestZoomWithColumns &&
                         LayoutMode() >= qxlayShrunkenLayout && !severalPages &&
                         preferredAutoZoom_ == qxAutoZoomAdjustColumnCount;
    SetAutoZoom(columns ? qxAutoZoomAdjustColumnCount : qxAutoZoomOff);
    SetZooming(percentOrCommand);
    // A zoom in percent leaves the views of two pages and of thumbnails, which were noted before
    // the zoom was changed.
    if (severalPages) SetLayoutMode(qxlayFullLayout);
    return;
  }
  switch (percentOrCommand) {
    case kZoomResetDefaults:
    case kZoomAutomaticColumns:
      preferredAutoZoom_ = qxAutoZoomAdjustColumnCount;
      preferredPageLayout_ = qxlayFullLayout;
      // Both commands reset the preferences, but only this one also applies the columns now.
      if (percentOrCommand == kZoomAutomaticColumns) SetAutoZoom(qxAutoZoomAdjustColumnCount);
      break;
    // This and the next three only store a preference. It takes effect with a later zoom in
    // percent or a later command for a page view.
    case kZoomPreferColumns: preferredAutoZoom_ = qxAutoZoomAdjustColumnCount; break;
    case kZoomPreferFixed: preferredAutoZoom_ = qxAutoZoomOff; break;
    case kZoomPreferFullLayout: preferredPageLayout_ = qxlayFullLayout; break;
    case kZoomPreferShrunkenLayout: preferredPageLayout_ = qxlayShrunkenLayout; break;
    case kZoomPageBreakView: ShowUnwrapped(qxAutoZoomOff, qxlayShowManualPageBreaks, kAtFullSize); break;
    case kZoomPageGapView: ShowUnwrapped(qxAutoZoomOff, qxlayExtendedPageGap, kAtFullSize); break;
    case kZoomPageView: ShowUnwrapped(qxAutoZoomOff, preferredPageLayout_, kAtFullSize); break;
    case kZoomPageWidth: ShowUnwrapped(qxAutoZoomWidth, preferredPageLayout_); break;
    case kZoomWholePage: ShowUnwrapped(qxAutoZoomFullPage, preferredPageLayout_); break;
    case kZoomTwoWholePagesUnlessWidth:
      // The current mode is read before ShowUnwrapped replaces it, so a view fitted to the width
      // stays so and others show whole pages. The next command does the reverse.
      ShowUnwrapped(AutoZoom() == qxAutoZoomWidth ? qxAutoZoomWidth : qxAutoZoomFullPage, qxDualPageView);
      break;
    case kZoomTwoPagesWidthUnlessWhole:
      ShowUnwrapped(AutoZoom() == qxAutoZoomFullPage ? qxAutoZoomFullPage : qxAutoZoomWidth, qxDualPageView);
      break;
    case kZoomWrappedPageView:
    case kZoomWrappedText:
      Memo()->desktop.pageColumns = 1;
      SetZooming(100);
      SetAutoZoom(qxAutoZoomOff);
      SetWordWrap(true);
      SetLayoutMode(percentOrCommand == kZoomWrappedText ? qxlayShowManualPageBreaks : preferredPageLayout_);
      break;
    case kZoomThumbnails: ShowUnwrapped(qxAutoZoomOff, qxThumbNailView); break;
    case kZoomTwoPages:
    case kZoomTwoPagesWidth: ShowUnwrapped(qxAutoZoomWidth, qxDualPageView); break;
    case kZoomTwoWholePages: ShowUnwrapped(qxAutoZoomFullPage, qxDualPageView); break;
    case kZoomFullLayoutWidth: ShowUnwrapped(qxAutoZoomWidth, qxlayFullLayout); break;
    case kZoomFullLayoutWholePage: ShowUnwrapped(qxAutoZoomFullPage, qxlayFullLayout); break;
    case kZoomIn:
    case kZoomOut: StepZoom(percentOrCommand == kZoomIn); break;
    default: break;
  }
}

}  // namespace vexa
