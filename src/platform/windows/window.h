// The window that a control lives in. This class is the kind that is none: it has no size, never has the
// focus, and drops what it is asked to post or to time. A real one derives from it and calls its client back.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "platform/runtime/dates.h"
#include "platform/runtime/types.h"
#include "platform/windows/input.h"

namespace vexa {

// What a window tells the control that lives in it, always from the control's own thread.
class WindowClient {
 public:
  virtual int HandlePosted(int code, int param) = 0;  // in the order of posting
  virtual void HandleTimer() = 0;
  virtual WindowInput* Input() = 0;  // null for a control that neither paints nor takes input

 protected:
  ~WindowClient() = default;
};

enum TScrollStyle : uint8_t { ssNone, ssHorizontal, ssVertical, ssBoth };

// The edges of its parent to which a window is tied.
enum class WindowAlign : uint8_t { None, Top, Bottom, Left, Right, Client };

// Shapes of the mouse pointer. Positive numbers are a control's own pictures.
enum PointerShape : int {
  kPointerDefault = 0,
  kPointerArrow = -2,
  kPointerText = -4,
  kPointerSizeRising = -6,  // from the lower left to the upper right
  kPointerSizeVertical = -7,
  kPointerSizeFalling = -8,
  kPointerSizeHorizontal = -9,
  kPointerSplitColumns = -14,
  kPointerSplitRows = -15,
  kPointerMultiDrag = -16,
  kPointerHand = -21,
  kPointerSizeAll = -22,
};

// A string for each row: "#" is black, "." is white, and a blank lets the screen through.
struct PointerPicture {
  TQXPoint hotSpot;
  std::span<const std::string_view> rows;
};

// The look that an application gives to all its controls.
struct WindowStyle {
  Colour edit = 0, editText = 0, toolBar = 0;
};

// A range of 0 disables the bar.
struct ScrollBarState {
  int range = 0, page = 0, position = 0;
  bool operator==(const ScrollBarState&) const = default;
};

// The blinking mark that the window draws over its picture while it has the focus.
struct SystemCaret {
  TQXRect rect = {};  // empty for none
  bool blinks = true;
};

// Where and how an input method shows the text that is being composed.
struct CompositionLook {
  TQXPoint place = {};
  std::u16string fontName = {};
  int fontHeight = 0;  // pixels; negative for that of the em
};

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
  virtual void AddCursorShape(int /*shape*/, PointerPicture /*picture*/) {}  // whose rows must stay
  virtual int ScreenCursorShape() const { return kPointerDefault; }  // any other wins over the window's own
  virtual void SetScreenCursorShape(int /*shape*/) {}
  virtual void ShowMessage(std::u16string_view /*text*/) {}  // in a box, until the user closes it

  virtual void SetScrollBar(bool /*horizontal*/, ScrollBarState /*state*/) {}
  virtual void SetBorder(bool /*shown*/) {}                     // round the client area
  virtual const WindowStyle* Style() const { return nullptr; }  // null for the look of the system
  virtual void SetCaret(const SystemCaret& /*caret*/) {}

  // ---- Keys and mouse ----

  virtual TShiftState Held() const { return {}; }  // now
  virtual void SetCapture(bool /*captured*/) {}    // moves of the mouse arrive also from outside
  virtual void BeginDrag() {}                      // until the left button comes up
  virtual int KeyboardLanguage() const { return 0; }
  virtual void SetComposition(const CompositionLook& /*look*/) {}

  // ---- Painting ----
  virtual void Invalidate() {}  // it is painted when there is time
  virtual void Update() {}      // now, if it is invalid

  virtual void Draw(const std::function<void(TCanvas&)>& /*drawing*/) {}  // over what it shows

  // ---- Work for later ----

  virtual uint32_t Ticks() const { return TickCount(); }         // milliseconds
  virtual void PostAfter(int /*milliseconds*/, int /*code*/) {}  // one waits; a second takes its place
  virtual void Post(int /*code*/, int /*param*/) {}
  virtual void StartTimer(int /*milliseconds*/) {}  // there is one; starting it again resets it
  virtual void StopTimer() {}
};

}  // namespace vexa
