// What is asked before a change, and told after it.
#include "editor/editor.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/paragraph/paragraph_object.h"

namespace vexa {
namespace {

bool EditLinkAllowsChange(EditorBase& editor) {
  IQXEditLinkCheck* link = editor.GetEditLink();
  const TextPlace place = editor.TextCursor()->Place();
  return !link || link->CheckChange(editor, place.par, place.pos);
}

}  // namespace

bool EditorBase::Changing() {
  if (inChanging_) return true;
  const Restored asking(inChanging_, true);
  bool allow = !Readonly() && EditLinkAllowsChange(*this);
  if (BeforeChange) BeforeChange(allow);
  return allow;
}

bool EditorBase::SaveChanging() {
  if (inChanging_) return true;
  const Restored asking(inChanging_, true);
  SetModified(true);
  return EditLinkAllowsChange(*this);
}

void EditorBase::ChangeApplied() {
  SetModified(true);
  if (OnChange) OnChange();
  StartUpdate(QXUPD_CHANGED);
}

bool EditorBase::Readonly() const {
  return readonly_ && !memo_->NothingIsProtected();
}

void EditorBase::SetReadonly(bool readonly) {
  readonly_ = readonly;
  DoUpdateParAttr();
  DoUpdateCharAttr();
}

bool EditorBase::Modified() const {
  return memo_->HasData() && RTFData()->Modified();
}

void EditorBase::SetModified(bool modified) {
  if (memo_->HasData() && RTFData()->Modified() != modified) {
    RTFData()->SetModified(modified);
    StartUpdate(QXUPD_MODIFIED, modified);
  }
  if (modified) ++modifiedTick_;
}

}  // namespace vexa
