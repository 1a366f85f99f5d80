// Laying the whole document out.
#include "editor/editor.h"
#include "platform/runtime/restored.h"

namespace vexa {

bool EditorBase::ReformatAll(const ReformatOptions& options, bool repaint) {
  if (locked_ > 0) return false;
  {
    const Restored reformatting(nowReformat_, true);
    if (CheckHasBody()) {
      RTFData()->NeedReformat(false);
      memo_->ReformatAll(options);
      if (repaint) memo_->Repaint();
    }
  }
  if (DisplayedText() && !RTFData()->Verify(DisplayedText())) memo_->SetDisplayedText(BodyText());
  StartUpdate(QXUPD_RESETSCROLLBARS);
  return true;
}

void EditorBase::UpdateLayout() {
  if (!isDynamic_ || layoutInUse_ || nowReformat_ || !memo_->HasData() || RTFData()->LockedInt() > 0) return;
  unreadLayouts_ = 0;
  const bool measureAgain = recorded_[QXUPD_INITREFORMATALL];
  if (measureAgain || recorded_[QXUPD_REFORMATALL] || RTFData()->RTFEngineParams.needReformat)
    ReformatAll({.initializeAll = measureAgain});
}

void EditorBase::ReformatAndApplyChanges() {
  const Restored locked(RTFData()->state.lockFocusValues, true);
  memo_->ReformatAll();
  Repaint();
  ChangeApplied();
  SetFocusValues(true);
}

}  // namespace vexa
