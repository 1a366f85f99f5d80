/*
 * Runs an editor inside a window: it sets up the caret, scroller, keyboard and mouse parts,
 * answers messages from the engine and the window, and paints. A paint first makes sure that the
 * layout is ready, then draws the background, the pages, the host's own drawing and the marks on
 * top, and places the caret last. The constructor hooks this object into the engine and the
 * desktop painter, and the destructor takes it out again. Scroll state is kept in the editor,
 * where the parts can share it.
 */
#include "editor/window/editor_window.h"

#include <array>

#include "editor/window/pointers.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/basics/canvas_tools.h"

namespace vexa {

EditorWindow::EditorWindow(TQXCustomRtfEdit& editor, Window& window)
    : WindowPart(editor, window),
      caret(editor, window),
      scroller(editor, window),
      keyboard(editor, window, caret),
      mouse(editor, window) {
  AddEditorPointers(window);
  window.SetCursorShape(kPointerText);
  // Both callbacks capture this, so they must not outlive the object; the destructor clears them.
  engine_.painterEvents.OnRepaintDesktop = [this](bool clearDoubleBuffer) {
    if (clearDoubleBuffer) engine_.dBufferIsValid = false;
    editor_.Invalidate();
  };
  editor_.Desktop().AfterPrepareDoubleBuffer = [this](TCanvas& canvas) { FirePaintEvent(canvas); };
}

EditorWindow::~EditorWindow() {
  engine_.painterEvents.OnRepaintDesktop = nullptr;
  editor_.Desktop().AfterPrepareDoubleBuffer = nullptr;
  // The editor can be shown in another window afterwards, so pointer and scroll state of this one
  // must not be left behind.
  engine_.pointer = {};
  editor_.autoScroll = {};
  editor_.inScrollTrackMode = false;
}

// ---- Messages ----

void EditorWindow::EngineNotified(EngineMessage code, EngineParam param) {
  if (code == EngineMessage::SelectionChanged || code == EngineMessage::SelectionDeleted)
    mouse.SelectionChanged();
  else if (code == EngineMessage::ObjectUnlinked)
    mouse.ObjectLeaves(ParamAs<TQXTextObj>(param));
  else if (code == EngineMessage::CursorMoved && Has(qxpInteractiveCursor))
    editor_.StartUpdate(QXUPD_REPAINT);  // the cursor's handle is painted with the page
}

void EditorWindow::UpdateArrived(int code) {
  // The range test relies on the scroll codes being consecutive numbers.
  if (code >= QXUPD_SCROLLUP && code <= QXUPD_SCROLLRIGHT) scroller.AutoScrollStep(code);
}

void EditorWindow::TimerFired(bool repaint) {
  if (repaint) editor_.inScrollTrackMode = false;
  mouse.HideCaretPreview();
}

void EditorWindow::ResolutionChanged(int pixelsPerInch) {
  engine_.SetMonitorDPI(pixelsPerInch, pixelsPerInch);
  editor_.StartUpdate(QXUPD_PAGES);
}

void EditorWindow::FocusChanged(bool focused) {
  // Not const, because DoEngineNotification takes it by reference.
  EngineMessage message = focused ? EngineMessage::FocusGained : EngineMessage::FocusLost;
  if (focused) {
    // The order is mirrored: on arrival the focus state is updated before the notification, on
    // leaving the fields are checked after it.
    editor_.UpdateFocusState();
    editor_.DoEngineNotification(message, {});
    keyboard.FocusCame();
  } else {
    editor_.DoEngineNotification(message, {});
    editor_.UpdateFieldFocus();
    editor_.CheckEditFieldFocus();
  }
  Fire(focused ? events_.OnEnter : events_.OnExit);
}

void EditorWindow::Command(EditCommand command) {
  // Copying changes nothing, so it alone works without the permission to change the text.
  if (command != EditCommand::Copy && !editor_.Changing()) return;
  switch (command) {
    case EditCommand::Cut: editor_.CutToClipboard(); break;
    case EditCommand::Copy: editor_.CopyToClipboard(); break;
    case EditCommand::Paste: editor_.PasteFromClipboard(); break;
    case EditCommand::Clear:
      if (editor_.IsSelected()) editor_.ClearSelection();
      break;
  }
}

// ---- Painting ----

std::optional<ControlColours> EditorWindow::StyledColours() const {
  if (!window_.Style()) return std::nullopt;
  return ControlColours{engine_.colors.textColor, window_.Style()->edit};
}

// Else the layout is asked for, and the window is painted after it.
bool EditorWindow::LayoutIsReady() {
  editor_.UpdateLayout();
  // With no data there is nothing to lay out, and a locked document is painted as it stands.
  if (!engine_.HasData() || editor_.RTFData()->LockedInt() > 0) return true;
  if (editor_.PendingUpdate(QXUPD_REFORMATALL) || editor_.PendingUpdate(QXUPD_INITREFORMATALL)) {
    // This paint is skipped, and the request for another one makes up for it once the pending
    // reformat is done.
    editor_.Invalidate();
    return false;
  }
  if (editor_.RTFData()->RTFEngineParams.needReformat) editor_.StartUpdate(QXUPD_REFORMAT);
  // The flag is read afresh, since StartUpdate may have reformatted at once.
  return !editor_.RTFData()->RTFEngineParams.needReformat;
}

// Returns the modes in which the desktop is to be painted over it.
TQXPaintDesktopModes EditorWindow::PaintUnderPages(TCanvas& canvas) {
  const TPicture& image = editor_.input.backgroundImage;
  // An image or a transparent editor has to remain visible around the pages, so the desktop is
  // then painted without clearing and without the double buffer.
  const bool showsThrough = !image.Empty() || editor_.Transparent();
  if (!image.Empty()) QXTileGraphic(canvas, {0, 0, window_.Size().cx, window_.Size().cy}, image, 1);
  TQXPaintDesktopModes modes;
  modes.Put(qxDrawFocusOptional, window_.Focused() && !editor_.IsPreview());
  modes.Put(qxDontUseDoubleBuffer, showsThrough || editor_.input.doubleBuffered);
  modes.Put(qxDontClearBackground, showsThrough);
  return modes;
}

void EditorWindow::FirePaintEvent(TCanvas& canvas) {
  // Canvas() returns this canvas only while the handler runs; afterwards the earlier value is
  // back.
  const Restored current(editor_.paintCanvas_, &canvas);
  canvas.Brush().SetColour(0xFFFFFF);
  editor_.DoPaint();
}

void EditorWindow::Paint(TCanvas& canvas) {
  // layoutInUse_ also stops a paint that arrives in the middle of another one.
  if (editor_.layoutInUse_ || engine_.paintState.Has(qxLockPaint) || !editor_.BeforePaint() ||
      !LayoutIsReady())
    return;
  const TQXPaintDesktopModes modes = PaintUnderPages(canvas);
  {
    // The inner block frees the layout again before the drawing on top begins.
    const Restored painting(editor_.layoutInUse_, true);
    if (!editor_.Desktop().PaintDesktop(canvas, window_.ClientSize(), modes)) return;
  }
  // When the double buffer is used, the event comes through the AfterPrepareDoubleBuffer hook
  // instead, so the host does not draw twice.
  if (modes.Has(qxDontUseDoubleBuffer) && !editor_.Transparent()) FirePaintEvent(canvas);
  if (editor_.inScrollTrackMode) editor_.PaintPageHint(canvas);
  if (editor_.autoScroll.byMiddleButton && editor_.autoScroll.active) PaintScrollMarker(canvas);
  mouse.Frame().DrawAfterPaint(canvas);
  caret.UpdatePos();
}

// Where the middle button went down: a dot, with arrows in the directions in which there is more.
void EditorWindow::PaintScrollMarker(TCanvas& canvas) const {
  constexpr int kRadius = 4, kArrowBase = 7, kArrowTip = 13;
  const int x = editor_.autoScroll.startMiddleButtonX, y = editor_.autoScroll.startMiddleButtonY;
  const TPen black;
  canvas.Pen().Assign(&black);
  canvas.Brush().SetColour(0);
  canvas.Ellipse({x - kRadius, y - kRadius, x + kRadius, y + kRadius});
  // With x = 100 the dot spans 96 to 104, the left arrow runs from 93 to 87 and the right one from
  // 107 to 113. A pair of arrows appears only where the desktop is larger than the window in that
  // direction.
  for (const int side : {-1, 1}) {
    const int base = side * kArrowBase, tip = side * kArrowTip;
    if (engine_.DeskWidth() > window_.ClientSize().cx)
      canvas.Polyline(
          std::to_array<TQXPoint>({{x + base, y - kRadius}, {x + tip, y}, {x + base, y + kRadius}}));
    if (engine_.DeskHeight() > window_.ClientSize().cy)
      canvas.Polyline(
          std::to_array<TQXPoint>({{x - kRadius, y + base}, {x, y + tip}, {x + kRadius, y + base}}));
  }
}

}  // namespace vexa
