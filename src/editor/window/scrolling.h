// Moving the window over the desktop: by its scroll bars, by the wheel, and by itself while the mouse is held
// beyond an edge.
#pragma once

#include "editor/window/window_part.h"

namespace vexa {

class Scroller : WindowPart {
 public:
  using WindowPart::WindowPart;

  void SetScrollBarSize(bool horizontal);
  void ProcessScrollEvent(bool horizontal, ScrollCode code, int position);
  int LocatePosition() const { return locatePosition_; }
  void Wheel(bool down, TShiftState shift);
  void AutoScrollStep(int kind);  // asks for the next one while the editor's autoScroll is active

 private:
  bool ScrollsByPages() const;
  ScrollBarState BarOverDesktop(bool horizontal);
  void CompleteLayout();
  void TurnPages(ScrollCode code, int position);
  void ZoomByWheel(bool down);
  void ScrollByWheel(bool down, bool fast);
  void DragCursorAlong(bool up);

  double horizontalScale_ = 1, verticalScale_ = 1;  // units of the bar for a pixel
  uint32_t lastWheel_ = 0;
  int locatePosition_ = -1;
};

}  // namespace vexa
