// Pages are printed and become pictures as they are on paper, whatever a window shows of them.
#pragma once

#include "editor/editor.h"
#include "platform/runtime/scope_exit.h"

namespace vexa {

class PaperView {
 public:
  explicit PaperView(TQXCustomRtfEdit& editor)
      : editor_(editor), wrapped_(editor.WordWrap()), single_(editor.Memo()->SinglePageMode()) {
    Show(false);
  }
  ~PaperView() noexcept(false) {
    end_.Do([&] { Show(true); });
  }
  PaperView(const PaperView&) = delete;
  PaperView& operator=(const PaperView&) = delete;

 private:
  void Show(bool window) const {
    if (wrapped_) editor_.SetWordWrap(window);
    if (single_) editor_.Memo()->SetSinglePageMode(window);
    if (wrapped_ || single_) editor_.ReformatAll();
  }

  TQXCustomRtfEdit& editor_;
  const bool wrapped_, single_;
  const BlockEnd end_;
};

}  // namespace vexa
