// The guide line that follows a drag.
#include "platform/runtime/dates.h"
#include "wordproc/engine/base/editor_control.h"
#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {
namespace {

uint32_t TicksOf(const TQXRTFEnginePaint& engine) {
  return engine.GetEditBox() ? engine.GetEditBox()->Ticks() : TickCount();
}

}  // namespace

void TQXRTFEnginePaint::FrameLine(TQXFrameLineMode mode, int pos) {
  constexpr int kClickMilliseconds = 100;
  DesktopMarks& marks = desktopMarks;
  const bool quiet = mode == qxDisableFrameLine;
  if (quiet) mode = qxNoFrameLine;
  if (mode == qxNoFrameLine) marks.startFrameLineTime = marks.startFrameLinePos = 0;
  if (marks.showFrameLine == mode && (mode == qxNoFrameLine || marks.showFrameLinePos == pos)) return;
  if (marks.showFrameLine == qxNoFrameLine) {
    marks.startFrameLineTime = TicksOf(*this) + kClickMilliseconds;
    marks.startFrameLinePos = pos;
  }
  marks.showFrameLine = mode;
  marks.showFrameLinePos = pos;
  if (!quiet && painterEvents.OnRepaintDesktop) painterEvents.OnRepaintDesktop(false);
}

bool TQXRTFEnginePaint::FrameLineWasMoved() const {
  const DesktopMarks& marks = desktopMarks;
  return marks.startFrameLineTime != 0 && marks.startFrameLinePos != marks.showFrameLinePos &&
         TicksOf(*this) > marks.startFrameLineTime;
}

}  // namespace vexa
