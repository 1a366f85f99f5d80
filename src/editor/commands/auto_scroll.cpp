// Scrolling to a position, and scrolling that goes on while the pointer is held somewhere.
#include <cstdlib>

#include "editor/editor.h"

namespace vexa {

void EditorCommands::ScrollToPosition(int position, TQXPoint window) {
  UpdateLayout();
  const PagePoint at =
      ActiveText() ? Memo()->GetXYPositionAtRTF(ActiveText()->SetPosition(position)) : PagePoint{};
  if (!at) return;
  Memo()->SetTopOffset(at.point.y - window.y);
  Memo()->SetLeftOffset(at.point.x - window.x);
  Invalidate();
}

bool EditorCommands::AutoScroll(int kind, int speed) {
  if (autoScroll.active && kind == QXUPD_NONE) Invalidate();  // the page hint goes
  inScrollTrackMode = autoScroll.active = kind != QXUPD_NONE;
  if (!autoScroll.active) return false;
  autoScroll.speed = speed;
  StartUpdate(kind);
  return true;
}

bool EditorCommands::CheckAutoScroll(TQXPoint window) {
  constexpr int kNearEdge = 2, kFarEdge = 4, kPixelsPerStep = 3;
  const TQXSize size = GetWindow().Size();
  const auto scroll = [&](int kind, int beyond) { return AutoScroll(kind, beyond / kPixelsPerStep + 1); };
  if (Has(qxNoAutoScroll)) return scroll(QXUPD_NONE, 0);
  if (window.x < kNearEdge)
    return scroll(LeftOffset() > 0 ? QXUPD_SCROLLLEFT : QXUPD_NONE, std::abs(window.x));
  if (window.x > size.cx - kFarEdge) return scroll(QXUPD_SCROLLRIGHT, window.x - size.cx);
  if (window.y < kNearEdge) return scroll(QXUPD_SCROLLUP, std::abs(window.y));
  return scroll(window.y > size.cy - kFarEdge ? QXUPD_SCROLLDOWN : QXUPD_NONE, window.y - size.cy);
}

bool EditorCommands::DoMiddleButtonAutoScroll(TQXPoint window) {
  constexpr int kPixelsPerStep = 10;  // and nothing moves within the first
  const int distance = window.y - autoScroll.startMiddleButtonY;
  const int steps = Has(qxNoVertScrolling) ? 0 : std::abs(distance) / kPixelsPerStep;
  return AutoScroll(steps == 0 ? QXUPD_NONE : distance < 0 ? QXUPD_SCROLLUP : QXUPD_SCROLLDOWN, steps + 1);
}

}  // namespace vexa
