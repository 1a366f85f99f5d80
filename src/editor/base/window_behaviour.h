// What an editor asks of the part that only a window needs: the caret, the scroll bars, the frame round a
// dragged object, the picture of the desktop and a preview. This class is the behaviour without a window.
#pragma once

#include <optional>

#include "wordproc/core/engine_messages.h"

namespace vexa {

class WindowBehaviour {
 public:
  virtual ~WindowBehaviour() = default;

  // ---- The caret ----
  virtual void UpdateCaretPos() {}
  virtual void ShowCaret() {}  // visible and active, at the cursor
  virtual void HideCaret() {}  // neither
  virtual void DeactivateCaret() {}

  // ---- Scrolling and painting ----
  virtual void SetScrollBarSize(bool /*horizontal*/) {}
  virtual bool AutoScrollActive() const { return false; }
  virtual void PaintNow() {}  // the whole desktop, without the cached picture

  // ---- The mouse ----
  virtual bool IsSizingWithMouse() const { return false; }  // a button is down on the border of a table
  virtual void IgnoreMouse() {}                             // until the next press
  virtual void SelectionHidden() {}

  // ---- Messages. Each comes here before the editor acts on it. ----
  virtual void EngineNotified(EngineMessage /*code*/, EngineParam /*param*/) {}
  // A result ends the handling of the request; for automatic scrolling and the located position.
  virtual std::optional<int> UpdateArrived(int /*code*/) { return std::nullopt; }
  virtual void TimerFired(bool /*repaint*/) {}

  // ---- A preview of the editor ----
  virtual void DocumentChanged(TQXRTFDataCollectionBase* /*document*/) {}
  virtual void RefreshPreview() {}  // a text was loaded
};

}  // namespace vexa
