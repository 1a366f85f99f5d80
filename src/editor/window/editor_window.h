// An editor in a window: all that only a window needs. It hands each message of the window to one of its
// parts, and paints.
//
//   window -> EditorWindow -> Keyboard   keys.cpp, typing.cpp, input_method.cpp
//                          -> Mouse      mouse.h
//                          -> Scroller   scrolling.cpp
//                          -> Drop       drop.cpp, dropped_files.cpp
//   editor -> EditorWindow -> TQXCaret, Scroller, the frame of a dragged object
#pragma once

#include "editor/window/caret.h"
#include "editor/window/drop.h"
#include "editor/window/keyboard.h"
#include "editor/window/mouse.h"
#include "editor/window/scrolling.h"
#include "wordproc/engine/desktop/desktop_painter.h"

namespace vexa {

// The overrides are private because the editor and the window reach them through the base classes
// WindowBehaviour and WindowInput. WindowPart is a private base as well, which keeps its editor_
// and window_ out of the reach of users; they get the four public parts instead.
class EditorWindow final : public WindowBehaviour, public WindowInput, private WindowPart {
 public:
  EditorWindow(TQXCustomRtfEdit& editor, Window& window);
  ~EditorWindow() override;

  // The order of these members matters: they are constructed from top to bottom, and keyboard is
  // handed the caret, so caret has to stand before it.
  TQXCaret caret;
  Scroller scroller;
  Keyboard keyboard;
  Mouse mouse;

 private:
  // ---- What the editor asks ----

  WindowInput* Input() override { return this; }
  void UpdateCaretPos() override { caret.UpdatePos(); }
  void ShowCaret() override { caret.SetVisible(true); }
  void HideCaret() override { caret.SetVisible(false); }
  void DeactivateCaret() override { caret.Deactivate(); }
  void SetScrollBarSize(bool horizontal) override { scroller.SetScrollBarSize(horizontal); }
  int LocatePosition() const override { return scroller.LocatePosition(); }
  // Read from the editor, not from a part, because the scroll state is kept there.
  bool AutoScrollActive() const override { return editor_.autoScroll.active; }
  bool IsSizingWithMouse() const override { return mouse.DragsBorder(); }
  void IgnoreMouse() override { mouse.Ignore(); }
  void EngineNotified(EngineMessage code, EngineParam param) override;
  void UpdateArrived(int code) override;
  void TimerFired(bool repaint) override;

  // ---- What the window tells ----

  TObject* Control() override { return &editor_; }
  // Read on each call, so a host that changes input.enabled needs to tell nobody.
  bool TakesInput() const override { return editor_.input.enabled; }
  // Tab is wanted for either of two reasons: it is typed into the text, or it leads to the next
  // edit field.
  bool TakesTabKey() const override { return editor_.input.wantTabs || Has(qxTABMovesToNextEditField); }
  std::optional<ControlColours> StyledColours() const override;
  void Paint(TCanvas& canvas) override;
  void Resized() override { editor_.Resize(); }
  void ResolutionChanged(int pixelsPerInch) override;
  void FocusChanged(bool focused) override;
  void Command(EditCommand command) override;
  // Goes through the editor's virtual method, so that a descendant can step in; the editor's own
  // version comes back to scroller. The wheel below takes the direct way and passes no such step.
  void Scroll(bool horizontal, ScrollCode code, int position) override {
    editor_.ProcessScrollEvent(horizontal, code, position);
  }
  void Wheel(bool down, TShiftState shift) override { scroller.Wheel(down, shift); }

  void KeyDown(int key, TShiftState shift) override { keyboard.KeyDown(key, shift); }
  void KeyPress(char16_t character) override { keyboard.KeyPress(character); }
  void KeyUp(int key, TShiftState shift) override { keyboard.KeyUp(key, shift); }
  void CompositionStarts() override { keyboard.CompositionStarts(); }
  void CompositionGrows(std::u16string_view soFar) override { keyboard.CompositionGrows(soFar); }
  void CompositionEnds(std::u16string_view result) override { keyboard.CompositionEnds(result); }

  void MouseDown(const MouseEvent& event) override { mouse.Down(event); }
  void MouseMove(const MouseEvent& event) override { mouse.Move(event); }
  void MouseUp(const MouseEvent& event) override { mouse.Up(event); }
  void Click() override { mouse.Click(); }
  void DblClick() override { mouse.DblClick(); }
  void MouseCrossed(bool entered) override { mouse.Crossed(entered); }
  bool ContextPopup(TQXPoint point) override {
    // The option turns off the second argument here, whereas PopupAtCursor passes true regardless
    // of it.
    return mouse.ContextPopup(point, !Has(qxDontTriggerPopupInContextEvent));
  }
  bool DragOver(TObject* source, TQXPoint point) override {
    // A Drop is made for a single message and then thrown away. Nothing found out during DragOver
    // is therefore known in DragDrop, and Text has to look up source and target anew.
    return Drop(editor_, window_).Over(source, point);
  }
  void DragDrop(TObject* source, TQXPoint point) override { Drop(editor_, window_).Text(source, point); }
  void EndDrag(TObject* target, TQXPoint point) override { mouse.EndDrag(target, point); }
  void DropFiles(std::span<const std::u16string> names, TQXPoint point) override {
    // Of several files only the first is inserted. The test for an empty list must come before
    // front(), which has no defined result without elements.
    if (editor_.input.acceptFiles && !names.empty()) Drop(editor_, window_).File(names.front(), point);
  }

  // Paint calls this before it draws anything; false means that this paint is dropped.
  bool LayoutIsReady();
  TQXPaintDesktopModes PaintUnderPages(TCanvas& canvas);
  // Reached by two ways, from the hook of the desktop painter and directly from Paint.
  void FirePaintEvent(TCanvas& canvas);
  void PaintScrollMarker(TCanvas& canvas) const;
};

}  // namespace vexa
