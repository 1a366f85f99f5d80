// What an editor asks of the part that only a window needs: the caret, the scroll bars, the frame round a
// dragged object and the picture of the desktop. This class is the behaviour without a window.
#pragma once

#include "platform/windows/input.h"
#include "wordproc/core/engine_messages.h"

namespace vexa {

class WindowBehaviour {
 public:
  virtual ~WindowBehaviour() = default;
  virtual WindowInput* Input() { return nullptr; }

  // ---- The caret ----
  virtual void UpdateCaretPos() {}
  virtual void ShowCaret() {}  // visible and active, at the cursor
  virtual void HideCaret() {}  // neither
  virtual void DeactivateCaret() {}

  // ---- Scrolling and painting ----
  virtual void SetScrollBarSize(bool /*horizontal*/) {}
  virtual int LocatePosition() const { return -1; }  // the answer to QXUPD_LOCATEPOSITION
  virtual bool AutoScrollActive() const { return false; }

  // ---- The mouse ----
  virtual bool IsSizingWithMouse() const { return false; }  // a button is down on the border of a table
  virtual void IgnoreMouse() {}                             // until the next press

  // ---- Messages. Each comes here before the editor acts on it. ----
  virtual void EngineNotified(EngineMessage /*code*/, EngineParam /*param*/) {}
  virtual void UpdateArrived(int /*code*/) {}
  virtual void TimerFired(bool /*repaint*/) {}
};

}  // namespace vexa
