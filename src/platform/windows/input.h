// What a person does to a window, as the control that lives in it hears of it. Points are pixels of the
// client area.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/images/bitmap.h"
#include "platform/runtime/types.h"

namespace vexa {

class TCanvas;
class TObject;

// The keys of letters and digits have the codes of the capitals and digits.
enum VirtualKey : int {
  kKeyBackspace = 8,
  kKeyTab = 9,
  kKeyReturn = 13,
  kKeyShift = 16,
  kKeyControl = 17,
  kKeyEscape = 27,
  kKeySpace = 32,
  kKeyPageUp = 33,
  kKeyPageDown = 34,
  kKeyEnd = 35,
  kKeyHome = 36,
  kKeyLeft = 37,
  kKeyUp = 38,
  kKeyRight = 39,
  kKeyDown = 40,
  kKeyInsert = 45,
  kKeyDelete = 46,
  kKeyPadMinus = 109,
  kKeyMinus = 189,
};

enum TMouseButton : uint8_t { mbLeft, mbRight, mbMiddle };

// The keys and buttons that are held, and how a press came about.
enum TShiftStateFlag : uint8_t { ssShift, ssAlt, ssCtrl, ssLeft, ssRight, ssMiddle, ssDouble, ssTouch };
using TShiftState = Set<TShiftStateFlag>;
constexpr TShiftState kModifierKeys{ssShift, ssAlt, ssCtrl};

struct MouseEvent {
  TMouseButton button = mbLeft;  // of a move: none in particular
  TShiftState shift = {};
  TQXPoint point = {};
};

enum class ScrollCode : uint8_t {
  LineBack,
  LineForward,
  PageBack,
  PageForward,
  ThumbPosition,  // the thumb was let go
  ThumbTrack,
  Start,
  End,
  EndScroll,
};

enum class EditCommand : uint8_t { Cut, Copy, Paste, Clear };

// As the point of a request for a menu: it came from the keyboard.
constexpr TQXPoint kPopupByKey{-1, -1};

// For what the window draws round a control and for the controls inside it.
struct ControlColours {
  Colour text = 0, background = 0;
};

class WindowInput {
 public:
  virtual TObject* Control() = 0;  // as the source or the target of a drag
  virtual bool TakesInput() const = 0;
  virtual bool TakesTabKey() const = 0;

  virtual std::optional<ControlColours> StyledColours() const = 0;  // none without a style
  virtual void Paint(TCanvas& canvas) = 0;
  virtual void Resized() = 0;
  virtual void ResolutionChanged(int pixelsPerInch) = 0;
  virtual void FocusChanged(bool focused) = 0;
  virtual void Command(EditCommand command) = 0;
  virtual void Scroll(bool horizontal, ScrollCode code, int position) = 0;
  virtual void Wheel(bool down, TShiftState shift) = 0;

  // A key goes down, gives its character if it has one, and comes up.
  virtual void KeyDown(int key, TShiftState shift) = 0;
  virtual void KeyPress(char16_t character) = 0;
  virtual void KeyUp(int key, TShiftState shift) = 0;

  // An input method hands its text over as a whole, and never as keys. A picker of symbols also tells what
  // has been chosen so far.
  virtual void CompositionStarts() = 0;
  virtual void CompositionGrows(std::u16string_view soFar) = 0;
  virtual void CompositionEnds(std::u16string_view result) = 0;

  // Click comes before the MouseUp of the left button, and DblClick before the second MouseDown.
  virtual void MouseDown(const MouseEvent& event) = 0;
  virtual void MouseMove(const MouseEvent& event) = 0;
  virtual void MouseUp(const MouseEvent& event) = 0;
  virtual void Click() = 0;
  virtual void DblClick() = 0;
  virtual void MouseCrossed(bool entered) = 0;
  virtual bool ContextPopup(TQXPoint point) = 0;  // true when it was answered

  // During a drag these come in place of the mouse's moves and its release.
  virtual bool DragOver(TObject* source, TQXPoint point) = 0;  // true accepts it
  virtual void DragDrop(TObject* source, TQXPoint point) = 0;
  virtual void EndDrag(TObject* target, TQXPoint point) = 0;  // to the source; no target took it
  virtual void DropFiles(std::span<const std::u16string> names, TQXPoint point) = 0;

 protected:
  ~WindowInput() = default;
};

}  // namespace vexa
