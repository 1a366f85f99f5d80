// Keeping the picture and the size of the window in step with the text.
#include <algorithm>
#include <cmath>
#include <utility>

#include "editor/editor.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/runtime/scope_exit.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/units.h"

namespace vexa {
namespace {

// Pixels.
constexpr int kScrollBarWidth = 16;
// A lower bound for both directions, applied after the handlers for the width and the height had
// their say, since these may change the size.
constexpr int kSmallestEditBox = 10;
constexpr int kSmallestTextWidth = 20;
// A difference counts as a change only above this value: with a height of 300, a wanted 302 leaves
// the window alone and 303 resizes it.
constexpr int kIgnoredSizeChange = 2;

// Multiplies before it divides, as the ratio alone would be cut to 0 in whole numbers. The
// fraction of the result is dropped.
int ScreenPixelsOf(int twips) {
  return twips * QXScreenPixelsPerInch / kTwipsPerInch;
}

TQXSize AtLeastSmallest(TQXSize size) {
  return {std::max(size.cx, kSmallestEditBox), std::max(size.cy, kSmallestEditBox)};
}

// The engine gives the height without the zoom, and the zoom as a factor: 1000 at 1.5 makes 1500.
int ZoomedPagesHeight(const TQXRTFEnginePaint& engine) {
  return Round(engine.PaintPagesHeight() * engine.CurrentZooming());
}

}  // namespace

// During an update the formatting is left out. Without a window the work ends after the
// formatting, and with a locked screen the scroll bars still follow but the painting is withheld.
void EditorView::Refresh(bool spellCheck) {
  if (!InUpdate()) Memo()->ReformatAll({.spellcheckAll = spellCheck});
  if (!GetWindow().Exists()) return;
  UpdateScrollBars();
  if (lockScreen_ > 0) return;
  Repaint();
}

void EditorView::DoPaint() {
  if (OnPaint) OnPaint();
}

// ---- Locking ----

void EditorView::LockScreen(ScreenLocking how) {
  TQXRTFEnginePaint& engine = *Memo();
  // Only the outermost lock saves the view. Nested locks just count, so their wish to keep the
  // cursor has no effect. A cursor position of -1 tells UnLockScreen to leave the cursor alone.
  if (lockScreen_++ == 0) {
    savedView_ = {.scrollPosition = std::max(engine.ScrollPosition(), 0),
                  .topOffset = TopOffset(),
                  .leftOffset = LeftOffset(),
                  .zoom = engine.CurrentZooming(),
                  .cursorPosition = how.keepCursor ? CPPosition() : -1,
                  .selection = {}};
    if (how.keepCursor) savedView_.selection = GetSelPosLen().value_or(TQXRTFDataCursor::PosLen{});
  }
  // This stands outside the condition, so a nested lock can stop painting that the outer one
  // allowed. It then stays stopped until the last unlock.
  if (!how.allowPaint) engine.paintState.Add(qxLockPaint);
}

void EditorView::UnLockScreen(bool restoreScrollPosition) {
  constexpr double kSameZoom = 0.001;
  // An unlock without a lock is ignored, and a nested one only counts down. The rest runs for the
  // last unlock.
  if (lockScreen_ == 0 || --lockScreen_ > 0) return;
  if (savedView_.cursorPosition >= 0) SetCPPosition(savedView_.cursorPosition);
  if (savedView_.selection.len > 0) SetSelPosLen(savedView_.selection.pos, savedView_.selection.len);
  TQXRTFEnginePaint& engine = *Memo();
  if (restoreScrollPosition) {
    // The exact offset fits only the zoom at which it was taken. After a change of zoom the scroll
    // position is used instead. The tolerance is there because the factors are floating point
    // numbers.
    if (std::abs(engine.CurrentZooming() - savedView_.zoom) < kSameZoom)
      engine.SetTopOffset(savedView_.topOffset);
    else
      engine.SetScrollPosition(savedView_.scrollPosition);
    engine.SetLeftOffset(savedView_.leftOffset);
  }
  engine.paintState.Remove(qxLockPaint);
  Invalidate();  // whatever was to be painted meanwhile was not
}

// ---- Sizes ----

void EditorView::Resize() {
  // The handlers and the changes below can lead back here, and such a nested call does nothing.
  if (inResize_) return;
  const Restored resizing(inResize_, true);
  if (BeforeResize) BeforeResize();
  {
    // The lock ends with this block, also on an exception, so the view is restored before OnResize
    // and the scroll bars are served.
    LockScreen();
    const ScopeExit unlock([this] { UnLockScreen(true); });
    DesktopSettings& desktop = Memo()->desktop;
    TQXSize room = GetWindow().ClientSize();
    // Wrapped text has to fit beside the vertical bar and the margin: 600 pixels with that bar
    // leave 584, less the margin in normal layout. Unwrapped text gets the whole client area.
    if (WordWrap()) {
      if (Has(qxAlwaysColWidthPC)) KeepCellWidthsRelative();
      if (scrollBars_ == ssVertical || scrollBars_ == ssBoth) room.cx -= kScrollBarWidth;
      if (LayoutMode() == qxlayNormal) room.cx -= ScreenPixelsOf(desktop.xOffset);
    }
    if (room != TQXSize{desktop.windowWidth, desktop.windowHeight}) {
      desktop.windowWidth = room.cx;
      desktop.windowHeight = room.cy;
      Memo()->ReorderPaintPages();
    }
  }
  if (OnResize) OnResize();
  UpdateRulerValues();
  // Wrapped lines depend on the width and must be broken anew, unless the zoom adapts itself to
  // the window. In the other cases the scroll bars suffice.
  if (WordWrap() && AutoZoom() != qxAutoZoomWidth && AutoZoom() != qxAutoZoomFullPage)
    DelayedReformat(false);
  else
    UpdateScrollBars();
}

void EditorView::FitWidthToText(TQXSize& size, bool& changed) {
  TQXRTFEnginePaint& engine = *Memo();
  {
    // The engine measures with this flag set, and it is put back before the result is read.
    const Restored measuring(engine.painting.useAutoSizeWidth, true);
    engine.ReformatAll();
  }
  const int borders = ScreenPixelsOf(2 * engine.desktop.xOffset);
  // Turns the width of the text from the engine's resolution to that of the screen, with the zoom:
  // where both are equal, 600 at 1.5 gives 900.
  const int text = Round(engine.TextWidth(0) * engine.CurrentZooming() * QXScreenPixelsPerInch /
                         engine.CurrentXPixelsPerInch());
  size = {borders + std::max(text, kSmallestTextWidth), ZoomedPagesHeight(engine)};
  changed = std::abs(engine.desktop.windowWidth - size.cx) > kIgnoredSizeChange;
  if (!OnEditBoxChangeWidth) return;
  OnEditBoxChangeWidth(size, changed);
  size = AtLeastSmallest(size);
  if (!changed && !WordWrap()) return;
  // The borders were added for the window and come off again here, so that the engine lays out the
  // text without them.
  engine.desktop.windowWidth = size.cx - borders;
  engine.desktop.windowHeight = size.cy;
  engine.ReformatAll();
}

void EditorView::UpdateEditBox() {
  using enum WindowAlign;
  if (LayoutMode() != qxlayNormal && LayoutMode() != qxlayShowManualPageBreaks) return;
  Window& window = GetWindow();
  const WindowAlign align = window.Align();
  TQXSize size = window.Size();
  bool changed = false;
  // An aligned window has this direction set by its alignment, so only a free width is fitted. The
  // same holds for the height below.
  if (EditBoxModes().Has(qxemAutoSizeWidth) && align != Top && align != Bottom && align != Client)
    FitWidthToText(size, changed);
  if (EditBoxModes().Has(qxemAutoSizeHeight) && align != Left && align != Right && align != Client) {
    size.cy = ZoomedPagesHeight(*Memo());
    // The bar takes its room from the client area, so the difference between outer and inner
    // height is added: 400 of text in a window of 300 with 283 inside gives 417.
    if (scrollBars_ == ssHorizontal || scrollBars_ == ssBoth)
      size.cy += window.Size().cy - window.ClientSize().cy;
    changed = changed || std::abs(window.Size().cy - size.cy) > kIgnoredSizeChange;
    if (OnEditBoxChangeHeight) OnEditBoxChangeHeight(size, changed);
    size = AtLeastSmallest(size);
  }
  if (changed) window.SetSize(size);
}

void EditorView::UpdateMonitorDPI() {
  const int resolution = GetWindow().MonitorPixelsPerInch();
  if (resolution == 0 || !Has(qxAdaptZoomingToMonitorRes)) return;
  Memo()->SetMonitorDPI(resolution, resolution);
  UpdateScrollBars();
  Invalidate();
}

void EditorView::SetScrollBars(TScrollStyle bars) {
  if (std::exchange(scrollBars_, bars) != bars) GetWindow().Recreate();
}

void EditorView::SetTransparent(bool transparent) {
  if (std::exchange(transparent_, transparent) != transparent) GetWindow().Recreate();
}

// ---- The mouse ----

void EditorView::IgnoreMouse() {
  Behaviour().IgnoreMouse();
  TextCursor()->mouse.textObjectUnderMouse = nullptr;
}

void EditorView::FrameLineOnScreen(TQXFrameLineMode mode, int screenPos) {
  const TQXPoint point = GetWindow().ScreenToClient({screenPos, screenPos});
  // The one coordinate was put in as both x and y, and the direction of the line picks the one
  // that counts. Other modes keep the value as it came.
  FrameLine(mode, mode == qxHorzFrameLine ? point.y : mode == qxVertFrameLine ? point.x : screenPos);
}

void EditorView::SetShowMergeFieldNames(bool show) {
  if (std::exchange(Memo()->showMergeFieldNames, show) != show) ReformatAll({.initializeAll = true}, true);
}

// Without a canvas the engine paints on its picture of the desktop.
bool EditorView::RefreshAniImages() {
  return Memo()->RefreshAniImages(nullptr, 0, 0);
}

}  // namespace vexa
