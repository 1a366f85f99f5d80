/*
 * Turns the engine's cursor box into a rectangle for the window's caret. SetVisible and UpdatePos
 * both end in Put, which hands on only what differs from shown_. rect_ keeps the last usable place
 * even while the caret is hidden, so Rect stays meaningful.
 */
#include "editor/window/caret.h"

#include <algorithm>
#include <cstdlib>

#include "wordproc/core/cursor/text_walk.h"

namespace vexa {

void TQXCaret::SetVisible(bool visible) {
  visible_ = visible;
  visible ? UpdatePos() : Deactivate();
}

bool TQXCaret::IsHiddenByText() const {
  const TQXClipboardOptions options = editor_.clipboardOptions;
  // While the selection is dragged, the caret shows where it would be dropped.
  const bool showsDrop = Cursor().LockSelection() && !options.Has(qxcoDontMoveCursorDuringDrag);
  return (editor_.IsSelected() && !options.Has(qxDontHideCaret) && !showsDrop) ||
         IsReportBand(Cursor().ActiveParagraph());
}

void TQXCaret::UpdatePos() {
  constexpr int kNarrowest = 3, kLowest = 4;
  if (!editor_.DisplayedText() || editor_.DisplayedText()->PageCount() == 0) return;
  const CaretBox box = engine_.GetCursorXYWH();
  if (box.found && box.h > 0) {
    // A negative width reaches to the left: x 50 with -10 gives a caret from 40 to 50. With -2 it
    // stays at 50 and gets the least width of 3.
    const int width = std::max(std::abs(box.w), kNarrowest),
              left = box.w <= -kNarrowest ? box.x + box.w : box.x;
    rect_ = {left, box.y, left + width, box.y + std::max(box.h, kLowest)};
  }
  const bool shown =
      visible_ && box.found && window_.Focused() && !editor_.CaretDisabled() && !IsHiddenByText();
  Put(shown ? rect_ : TQXRect{});
}

// Only a change starts the blinking anew.
void TQXCaret::Put(const TQXRect& rect) {
  if (rect == shown_.rect && editor_.input.caretBlinks == shown_.blinks) return;
  shown_ = {rect, editor_.input.caretBlinks};
  window_.SetCaret(shown_);
}

}  // namespace vexa
