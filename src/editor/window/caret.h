// Keeps the window's caret at the cursor. It is not shown over a selection, in a report band, or without the
// focus.
#pragma once

#include "editor/window/window_part.h"

namespace vexa {

class TQXCaret : WindowPart {
 public:
  using WindowPart::WindowPart;

  void SetVisible(bool visible);  // whether it may be shown at all
  void UpdatePos();
  void Deactivate() { Put({}); }  // until the next UpdatePos
  const TQXRect& Rect() const { return rect_; }

 private:
  bool IsHiddenByText() const;
  void Put(const TQXRect& rect);

  TQXRect rect_{0, 0, 3, 16};
  SystemCaret shown_;
  bool visible_ = false;
};

}  // namespace vexa
