// The window that a control lives in. This class is the kind that is none: it has no size, never has the
// focus, and drops what it is asked to post or to time. A real one derives from it and calls its client back.
#pragma once

#include <string_view>

#include "platform/runtime/types.h"

namespace vexa {

// What a window tells the control that lives in it, always from the control's own thread.
class WindowClient {
 public:
  virtual int HandlePosted(int code, int param) = 0;  // in the order of posting
  virtual void HandleTimer() = 0;

 protected:
  ~WindowClient() = default;
};

enum TScrollStyle : uint8_t { ssNone, ssHorizontal, ssVertical, ssBoth };

// The edges of its parent to which a window is tied.
enum class WindowAlign : uint8_t { None, Top, Bottom, Left, Right, Client };

class Window {
 public:
  Window() = default;
  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;
  virtual ~Window() = default;

  virtual bool Exists() const { return false; }
  virtual void SetClient(WindowClient* /*client*/) {}  // what waits for the former one is dropped
  virtual void Recreate() {}                           // its border, scroll bars or transparency changed

  // ---- Place and size, in pixels ----
  virtual TQXSize Size() const { return {}; }
  virtual TQXSize ClientSize() const { return {}; }  // without border and scroll bars
  virtual void SetSize(TQXSize /*size*/) {}
  virtual WindowAlign Align() const { return WindowAlign::None; }
  virtual TQXPoint ScreenToClient(TQXPoint point) const { return point; }
  virtual TQXPoint ClientToScreen(TQXPoint point) const { return point; }
  virtual int MonitorPixelsPerInch() const { return 0; }  // 0 when it is on no monitor

  // ---- State ----
  virtual bool Visible() const { return false; }
  virtual bool Enabled() const { return false; }
  virtual bool Focused() const { return false; }
  virtual void SetFocus() {}
  virtual int CursorShape() const { return 0; }  // of the mouse pointer; 0 is the usual one
  virtual void SetCursorShape(int /*shape*/) {}
  virtual void ShowMessage(std::u16string_view /*text*/) {}  // in a box, until the user closes it

  // ---- Painting ----
  virtual void Invalidate() {}  // it is painted when there is time
  virtual void Update() {}      // now, if it is invalid

  // ---- Work for later ----
  virtual void Post(int /*code*/, int /*param*/) {}
  virtual void StartTimer(int /*milliseconds*/) {}  // there is one; starting it again resets it
  virtual void StopTimer() {}
};

}  // namespace vexa
