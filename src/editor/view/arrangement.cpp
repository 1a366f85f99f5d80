// How the pages lie on the desktop, and what is shown of them.
#include <algorithm>
#include <utility>

#include "editor/editor.h"

namespace vexa {
namespace {

// Stores view settings in the engine and asks for just the follow-up work each change needs: a
// repaint, a new arrangement of the pages, or a new layout of the text. Most setters compare with
// the old value first, so setting the same value again costs nothing. Word wrap and the layouts
// with whole pages exclude each other, and the setter of either one switches the other off. Which
// layouts show whole pages depends on the order of TQXLayoutMode: qxlayShrunkenLayout and all that
// come after it.
bool ShowsWholePages(TQXLayoutMode mode) {
  return mode >= qxlayShrunkenLayout;
}

}  // namespace

void EditorView::ViewModeChanged() {
  if (OnChangeViewMode) OnChangeViewMode();
}

// ---- Layout modes ----

void EditorView::SetLayoutMode(TQXLayoutMode mode) {
  if (mode == LayoutMode()) return;
  if (ShowsWholePages(mode) && WordWrap()) {
    // Not through SetWordWrap(false), which would call OnChangeViewMode once more.
    SetEditBoxModes(EditBoxModes() - TQXEditBoxModes{qxemLimitTextWidth});
    ReformatAll();
  }
  Memo()->desktop.layoutMode = mode;
  // Until the values are loaded, the mode is only stored.
  if (!ValuesLoaded()) return;
  if (Memo()->HasData()) RemakePaintPages();
  StartUpdate(QXUPD_PAGES);
  StartUpdate(QXUPD_REPAINT);
  ViewModeChanged();
}

void EditorView::SetWordWrap(bool on) {
  if (on == WordWrap()) return;
  TQXEditBoxModes modes = EditBoxModes();
  modes.Put(qxemLimitTextWidth, on);
  SetEditBoxModes(modes);
  ReformatAll();
  // The wrap flag is already on here, so qxlayNormal has to rank below qxlayShrunkenLayout, or
  // SetLayoutMode would switch it off again.
  if (on && ShowsWholePages(LayoutMode())) SetLayoutMode(qxlayNormal);
  ViewModeChanged();
}

void EditorView::SetEditBoxModes(TQXEditBoxModes modes) {
  Memo()->editBoxModes = modes;
  // Without data there is nothing to lay out, and the modes are just kept.
  if (!Memo()->HasData()) return;
  RTFData()->NeedReformat();
  StartUpdate(QXUPD_REFORMAT);
}

// ---- Pages ----

void EditorView::Rearrange(int& setting, int value) {
  // std::exchange stores the new value and hands back the old one, so storing and comparing are
  // one step.
  if (std::exchange(setting, value) != value) StartUpdate(QXUPD_PAGES);
}

void EditorView::SetPageColumns(int columns) {
  if (columns == Memo()->desktop.pageColumns) return;
  Rearrange(Memo()->desktop.pageColumns, columns);
  StartUpdate(QXUPD_REPAINT);
}

void EditorView::SetPageMinCount(int count) {
  // A new minimum matters only when there are too few pages: 3 with two pages lays out again, with
  // five it does not.
  if (std::exchange(Memo()->pageLimits.pageMinCount, count) != count && PageCount() < count)
    ReformatAll({}, true);
}

void EditorView::SetPageMaxCount(int count) {
  PageCountLimits& limits = Memo()->pageLimits;
  // With pageOverflow set, a changed limit needs a layout even if the pages there are within it.
  if (std::exchange(limits.pageMaxCount, count) != count && (PageCount() > count || limits.pageOverflow))
    ReformatAll({}, true);
}

void EditorView::SetPagenumber(int page) {
  UpdateLayout();
  Memo()->SetPageNumber(std::max(page, 0));
  Invalidate();
  StartUpdate(QXUPD_RESETSCROLLBARS);
}

void EditorView::SetTopOffset(int pixels) {
  if (pixels == TopOffset()) return;
  // The buffer holds the picture at the old offset and must not be used again.
  Memo()->dBufferIsValid = false;
  Memo()->SetTopOffset(pixels);
  Invalidate();
}

void EditorView::SetLeftOffset(int pixels) {
  if (pixels == LeftOffset()) return;
  Memo()->dBufferIsValid = false;
  Memo()->SetLeftOffset(pixels);
  Invalidate();
}

// ---- Colours ----

void EditorView::RemakePaintPages() {
  Memo()->dBufferIsValid = false;
  Memo()->InitializePaintPages();
  Memo()->ReorderPaintPages();
  Invalidate();
}

// Colours set through here need the paint pages built anew; for the text colour below, a repaint
// is enough.
void EditorView::Recolour(Colour& setting, Colour value) {
  if (std::exchange(setting, value) != value) RemakePaintPages();
}

void EditorView::SetDeskGradientHorizontal(bool horizontal) {
  if (std::exchange(Memo()->painting.deskGradientHorizontal, horizontal) != horizontal) RemakePaintPages();
}

void EditorView::SetTextColorDefault(Colour colour) {
  if (std::exchange(Memo()->colors.textColor, colour) == colour) return;
  StartUpdate(QXUPD_REPAINT);
}

// ---- Options ----

void EditorView::SetViewOptions(TQXViewOptions options) {
  if (options == ViewOptions()) return;
  constexpr TQXViewOptions kMovePages{qxShowPageNRinGap, qxCenterPaintPages};
  // Compared before the new options are stored, since ViewOptions() reads them from the engine.
  // Only these two options move pages; the others need no more than a repaint.
  const bool movesPages = (options & kMovePages) != (ViewOptions() & kMovePages);
  Memo()->SetViewOptions(options);
  if (movesPages) StartUpdate(QXUPD_PAGES);
  StartUpdate(QXUPD_REPAINT);
}

void EditorView::SetViewOptionsEx(TQXViewOptionsEx options) {
  if (options == ViewOptionsEx()) return;
  Memo()->SetViewOptionsEx(options);
  StartUpdate(QXUPD_REPAINT);
}

void EditorView::SetViewOptionsEx2(TQXViewOptionsEx2 options) {
  if (options == ViewOptionsEx2()) return;
  Memo()->SetViewOptionsEx2(options);
  StartUpdate(QXUPD_REPAINT);
}

void EditorView::SetShowPagenumber(bool show) {
  TQXViewOptions options = ViewOptions();
  options.Put(qxShowPageNRinGap, show);
  SetViewOptions(options);
}

void EditorView::SetCaretDisabled(bool disabled) {
  TQXEditOptionsEx options = EditOptionsEx();
  options.Put(qxDisableCaret, disabled);
  SetEditOptionsEx(options);
  // Without the focus only the option is stored, and the caret itself is left alone.
  if (!Focused()) return;
  disabled ? Behaviour().HideCaret() : Behaviour().ShowCaret();
  Behaviour().UpdateCaretPos();
}

}  // namespace vexa
