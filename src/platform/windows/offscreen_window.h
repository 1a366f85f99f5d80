// A window without a screen. It paints into a bitmap, and takes keys, mouse and clock from whoever drives it.
//
//   OffscreenWindow window({640, 480});
//   editor.ShowIn(window);
//   window.Click({120, 130});
//   window.Type(u"Hello");
//   TBitmap shown = window.Picture();
//
// After each act the window settles: it hands over what was posted and paints what is invalid. The windows of
// one thread share a screen, on which one has the focus and a drag can lead from one to another.
#pragma once

#include <deque>
#include <map>
#include <optional>

#include "platform/images/bitmap.h"
#include "platform/windows/window.h"

namespace vexa {

class OffscreenWindow : public Window {
 public:
  explicit OffscreenWindow(TQXSize size, TQXPoint placeOnScreen = {});
  ~OffscreenWindow() override;

  // ---- What a person does ----

  void Hold(TShiftState modifiers);  // these keys stay down until the next call
  void KeyDown(int key);             // with the character that it gives, if that is no printable one
  void KeyUp(int key);
  void Press(int key, TShiftState modifiers = {});
  void Type(std::u16string_view text);  // CR, TAB, BS and ESC are their keys
  void Compose(std::u16string_view result);

  void MoveMouse(TQXPoint to);
  void ButtonDown(TMouseButton button = mbLeft);  // the second of two in quick succession is a double click
  void ButtonUp(TMouseButton button = mbLeft);
  // These three start after a pause, and so never continue an earlier click.
  void Click(TQXPoint at, TMouseButton button = mbLeft);
  void DoubleClick(TQXPoint at);
  void Drag(TQXPoint from, TQXPoint to);
  void TurnWheel(int notchesDown);

  void LoseFocus();
  void Wait(int milliseconds);                                  // the only way in which the clock moves
  void Send(const std::function<void(WindowInput&)>& message);  // any other
  int Ask(int code) { return client_ ? client_->HandlePosted(code, 0) : 0; }  // at once, for the answer
  void Settle();

  // ---- What a person sees ----

  TBitmap Picture();          // with the caret, unless it is just blinking
  TBitmap PictureOnScreen();  // also with the border, and with the pointer if that is the control's own
  const SystemCaret& Caret() const { return caret_; }
  ScrollBarState ScrollBar(bool horizontal) const { return horizontal ? horizontalBar_ : verticalBar_; }
  int Pointer() const { return screenShape_ != kPointerDefault ? screenShape_ : shape_; }
  const CompositionLook& Composition() const { return composition_; }

  bool byTouch = false;  // a finger does what the mouse would
  std::optional<WindowStyle> style;
  int keyboardLanguage = 0x409;                        // English
  std::function<void(std::u16string_view)> OnMessage;  // in place of a box

  // ---- For the control ----

  bool Exists() const override { return true; }
  void SetClient(WindowClient* client) override;
  void Recreate() override;
  TQXSize Size() const override { return {picture_.Width(), picture_.Height()}; }
  TQXSize ClientSize() const override { return Size(); }
  void SetSize(TQXSize size) override;
  TQXPoint ScreenToClient(TQXPoint point) const override { return {point.x - place_.x, point.y - place_.y}; }
  TQXPoint ClientToScreen(TQXPoint point) const override { return {point.x + place_.x, point.y + place_.y}; }
  bool Visible() const override { return true; }
  bool Enabled() const override { return Input() && Input()->TakesInput(); }
  bool Focused() const override;
  void SetFocus() override;
  int CursorShape() const override { return shape_; }
  void SetCursorShape(int shape) override { shape_ = shape; }
  void AddCursorShape(int shape, PointerPicture picture) override { ownShapes_[shape] = picture; }
  int ScreenCursorShape() const override { return screenShape_; }
  void SetScreenCursorShape(int shape) override { screenShape_ = shape; }
  void ShowMessage(std::u16string_view text) override;
  void SetScrollBar(bool horizontal, ScrollBarState state) override;
  void SetBorder(bool shown) override { bordered_ = shown; }
  const WindowStyle* Style() const override { return style ? &*style : nullptr; }
  void SetCaret(const SystemCaret& caret) override;
  TShiftState Held() const override { return held_; }
  void SetCapture(bool captured) override { captured_ = captured; }
  void BeginDrag() override { dragging_ = held_.Has(ssLeft); }
  int KeyboardLanguage() const override { return keyboardLanguage; }
  void SetComposition(const CompositionLook& look) override { composition_ = look; }
  void Invalidate() override { invalid_ = true; }
  void Update() override;
  void Draw(const std::function<void(TCanvas&)>& drawing) override;
  uint32_t Ticks() const override { return static_cast<uint32_t>(now_); }
  void Post(int code, int param) override { posted_.emplace_back(code, param); }
  void PostAfter(int milliseconds, int code) override;
  void StartTimer(int milliseconds) override { timerDue_ = now_ + milliseconds; }
  void StopTimer() override { timerDue_.reset(); }

 private:
  WindowInput* Input() const { return client_ ? client_->Input() : nullptr; }
  void Act(const std::function<void(WindowInput&)>& act);  // lost while the control is disabled
  bool Contains(TQXPoint point) const;
  TShiftState ShiftOfMouse() const { return byTouch ? held_ | TShiftState{ssTouch} : held_; }
  void Stroke(int key, char16_t character);
  OffscreenWindow* DropTarget();
  void FinishDrag();

  WindowClient* client_ = nullptr;
  TBitmap picture_;
  const TQXPoint place_;
  TCanvas* canvas_ = nullptr;  // while something is drawn
  bool invalid_ = true;
  SystemCaret caret_;
  int64_t caretSince_ = 0;
  ScrollBarState horizontalBar_, verticalBar_;
  int shape_ = kPointerDefault, screenShape_ = kPointerDefault;
  std::map<int, PointerPicture> ownShapes_;
  bool bordered_ = false;
  CompositionLook composition_;

  int64_t now_ = 100'000;  // so that what has never happened lies long back
  std::deque<std::pair<int, int>> posted_;
  std::optional<int64_t> timerDue_, postDue_;
  int dueCode_ = 0;

  TShiftState held_;
  TQXPoint mouse_{-1, -1};
  bool inside_ = false, captured_ = false, dragging_ = false;
  bool clicking_ = false;  // the release of the left button will be a click
  std::optional<int64_t> lastPressTime_;
  TQXPoint lastPressPoint_;
};

}  // namespace vexa
