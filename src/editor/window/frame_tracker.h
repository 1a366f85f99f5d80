// The dotted frame that follows the mouse while an object is moved or sized. It inverts what the window
// shows, so drawing it again takes it away and nothing has to be painted. Lengths are pixels of the window.
#pragma once

#include "platform/windows/window.h"
#include "wordproc/engine/edit/edit_types.h"

namespace vexa {

class TQXDrawFrameVar {
 public:
  explicit TQXDrawFrameVar(Window& window) : window_(window) {}

  void Start(const TQXTextObj& object, const TQXRect& rect);
  void Stop();
  // These take the whole way that the mouse has come since the start.
  void Move(TQXPoint by);
  void Size(TQXPoint by, TQXPaintSizerRects handle);  // a corner keeps the proportions
  void DrawAfterPaint(TCanvas& canvas) const;         // which has wiped it out

  bool Active() const { return workObj_ != kNone; }
  bool WorksOn(const TQXTextObj* object) const;
  const TQXRect& Rect() const { return rect_; }
  bool Changed() const { return rect_ != start_; }

  static bool IsCorner(TQXPaintSizerRects handle) { return handle % 2 == 1; }

 private:
  static constexpr int kNone = -1;

  void Invert() const;
  void MoveTo(const TQXRect& rect);

  Window& window_;
  int workObj_ = kNone;  // its running number, which outlives it
  TQXRect start_, rect_;
};

}  // namespace vexa
