// The editor's window, and the bookkeeping of the focus.
#include <utility>

#include "editor/editor.h"

namespace vexa {
namespace {

// The focus moves among the windows of one thread.
thread_local EditorBase* lastFocusedEditor = nullptr;

}  // namespace

void EditorBase::SetWindow(Window* window, std::unique_ptr<WindowBehaviour> behaviour) {
  Behaviour().HideCaret();
  GetWindow().StopTimer();
  GetWindow().SetClient(nullptr);
  posted_.reset();
  if (!window) ForgetFocus();
  behaviour_ = std::move(behaviour);
  window_ = window;
  if (!window) return;

  window->SetClient(this);
  if (!valuesLoaded_) Loaded();
  Self().Resize();
  if (needInitRTFData_) {
    CheckHasBody();
    Invalidate();
    needInitRTFData_ = false;
  }
  StartUpdate(QXUPD_REFORMAT);
  StartUpdate(QXUPD_REPAINT);
}

void EditorBase::Repaint() {
  memo_->dBufferIsValid = false;
  Invalidate();
  if (!Self().Transparent()) GetWindow().Update();
}

void EditorBase::UpdateScrollBars() {
  Behaviour().SetScrollBarSize(true);
  Behaviour().SetScrollBarSize(false);
}

bool EditorBase::OpenDialog(TQXCustomRtfEditDialog dialog, std::u16string_view) {
  bool result = false;
  if (GetWindow().Visible() && OnOpenDialog) OnOpenDialog(dialog, result);
  return result;
}

// ---- The focus ----

bool EditorBase::WasFocusedLast() const {
  return lastFocusedEditor == this;
}

bool EditorBase::NoneWasFocused() {
  return !lastFocusedEditor;
}

void EditorBase::ForgetFocus() {
  if (WasFocusedLast()) lastFocusedEditor = nullptr;
}

void EditorBase::RepaintSelectionIf(TQXViewOption option) {
  if (!memo_->Has(option) || !IsSelected()) return;
  memo_->dBufferIsValid = false;
  memo_->Repaint();
}

void EditorBase::UpdateFocusState() {
  if (!GetWindow().Visible() || !GetWindow().Enabled()) return;
  EditorBase* former = std::exchange(lastFocusedEditor, this);
  if (suspended < 1) {
    if (former && former != this) former->RepaintSelectionIf(qxHideSelectionNonFocussedAndInactive);
    RepaintSelectionIf(qxHideSelectionNonFocussed);
  }

  const bool thumbnails = memo_->desktop.layoutMode == qxThumbNailView && memo_->Has(qxAutoThumbnailMode);
  if (thumbnails || memo_->EditOptionsEx().Has(qxDisableCaret)) {
    Behaviour().HideCaret();
  } else {
    TextCursor()->SetRTFEngine(Memo());
    if (!DisplayedText()) {
      CheckHasBody();
      DelayedReformat(false);
    } else if (!CursorOnText()) {
      SetCursorOnText(DisplayedText());
    }
    if (TextCursor()->ActiveParagraph()) Behaviour().ShowCaret();
  }
  SetFocusValues(false);
  DoChangeCursorPos();
}

void EditorBase::UpdateFieldFocus() {
  if (Self().FormCompletion()) {
    const TextPlace place = TextCursor()->Place();
    TQXTextObj* field = memo_->OpenCodeAt(place.par, place.pos, {qxobjMergeField});
    bool abort = false;
    if (field) DoEditFieldFocus(field->Name(), false, field, abort);
  }
  Behaviour().DeactivateCaret();
  if (suspended < 1) RepaintSelectionIf(qxHideSelectionNonFocussed);
}

void EditorBase::SetFocusValues(bool always) {
  if (always || Focused()) DoUpdateState(qxAfterGetFocus);
}

}  // namespace vexa
