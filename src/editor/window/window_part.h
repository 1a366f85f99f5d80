// What the parts of an editor's window have in common.
#pragma once

#include <utility>

#include "editor/editor.h"

namespace vexa {

// Raises an event, if it has a handler.
template <class Event, class... Arguments>
void Fire(const Event& event, Arguments&&... arguments) {
  if (event) event(std::forward<Arguments>(arguments)...);
}

// The start and the end of the neighbouring positions that pass the test; empty when this one fails it.
template <class Test>
std::pair<int, int> RunAround(int pos, Test belongs) {
  int start = pos, end = pos;
  while (belongs(end)) ++end;
  while (end > pos && start > 0 && belongs(start - 1)) --start;
  return {start, end};
}

class WindowPart {
 public:
  WindowPart(TQXCustomRtfEdit& editor, Window& window)
      : editor_(editor), window_(window), engine_(*editor.Memo()), events_(editor.inputEvents) {}
  WindowPart(const WindowPart&) = delete;
  WindowPart& operator=(const WindowPart&) = delete;

 protected:
  TQXRTFDataCursor& Cursor() const { return *editor_.TextCursor(); }
  template <class Option>
  bool Has(Option option) const {
    return editor_.Has(option);
  }
  // Also across the moment when the clock starts again.
  uint32_t TimeSince(uint32_t ticks) const { return window_.Ticks() - ticks; }
  // The page hint that it has brought goes with it.
  void StopAutoScroll() const {
    if (!std::exchange(editor_.autoScroll.active, false)) return;
    editor_.inScrollTrackMode = false;
    editor_.Invalidate();
  }
  // A report group whose bands the document paints opens or closes. False for any other paragraph.
  bool ToggleReportGroup(TParagraph* par) const {
    if (!par || par->ParagraphType() != qxIsReportGroup || !editor_.RTFData()->PaintBandHandled())
      return false;
    par->Put(paprIsCollapsed, !par->Has(paprIsCollapsed));
    editor_.ReformatAll({}, true);
    return true;
  }

  TQXCustomRtfEdit& editor_;
  Window& window_;
  TQXRTFEnginePaint& engine_;
  const InputEvents& events_;
};

}  // namespace vexa
