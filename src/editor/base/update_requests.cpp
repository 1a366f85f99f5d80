// The queue of update requests: posting, recording and performing them.
#include <utility>

#include "editor/editor.h"
#include "platform/runtime/restored.h"

namespace vexa {
namespace {

constexpr int kRepaintDelay = 800;  // milliseconds

bool IsMerged(int code) {
  return code >= 1 && code <= kLastRecordedUpdate;
}

bool IsRecordable(int code) {
  return code >= 0 && code <= kLastRecordedUpdate;
}

}  // namespace

// ---- Requests ----

void EditorBase::StartUpdate(int code, int param) {
  if (nowReformat_ && (code == QXUPD_REFORMAT || code == QXUPD_REFORMATPAGES)) return;
  if (isDynamic_ || noDelayedUpdate) return ProcessUpdate(code, param);
  if (!GetWindow().Exists() || PendingUpdate(code)) return;
  if (IsMerged(code)) posted_.set(code);
  GetWindow().Post(code, param);
}

bool EditorBase::PendingUpdate(int code) const {
  return IsMerged(code) && posted_[code];
}

bool EditorBase::RecordedUpdate(int code) const {
  return IsRecordable(code) && recorded_[code];
}

int EditorBase::HandlePosted(int code, int param) {
  if (nowDestroy_) return 0;
  if (IsMerged(code)) posted_.reset(code);
  if (code == QXUPD_LOCATEPOSITION) memo_->dBufferIsValid = false;
  Behaviour().UpdateArrived(code);
  const int answer = code == QXUPD_LOCATEPOSITION ? Behaviour().LocatePosition() : 0;
  ProcessUpdate(code, param);
  return answer;
}

void EditorBase::ProcessUpdate(int code, int param) {
  if (OnDelayedUpdate) OnDelayedUpdate(code, param);
  if (!isDynamic_ && locked_ < 1)
    Perform(code);
  else if (IsRecordable(code))
    recorded_.set(code);
  if (AfterDelayedUpdate) AfterDelayedUpdate(code, param);
}

void EditorBase::ProcessDelayedUpdates() {
  for (const int code : {QXUPD_REFORMAT, QXUPD_PAGES, QXUPD_SHOWCURSOR, QXUPD_REPAINT, QXUPD_ATTRIBUTES,
                         QXUPD_SELECTION, QXUPD_NEEDFOCUS})
    if (recorded_[code]) ProcessUpdate(code);
  recorded_.reset();
}

void EditorBase::BeginUpdate() {
  if (locked_++ == 0) {
    memo_->DisableProtection();
    recorded_.reset();
  }
  RTFData()->BeginUpdateData();
}

void EditorBase::EndUpdate() {
  if (locked_ == 0) return;
  RTFData()->EndUpdateData();
  if (--locked_ > 0) return;
  memo_->EnableProtection();
  DelayedReformat(false);
}

void EditorBase::DelayedReformat(bool keepScrollPosition) {
  if (locked_ > 0) return;
  if (memo_->HasData()) RTFData()->NeedReformat();
  if (lockScreen_ > 0) return;
  StartUpdate(QXUPD_REFORMAT);
  StartUpdate(QXUPD_ATTRIBUTES);
  if (!keepScrollPosition) StartUpdate(QXUPD_SHOWCURSOR);
  Invalidate();
}

// ---- The timer ----

void EditorBase::DelayedInvalidate(int code) {
  if (nowDestroy_ || !GetWindow().Exists()) return;
  (code == QXUPD_DELAYEDINVALIDATE ? timerRepaints_ : timerSynchronizes_) = true;
  GetWindow().StartTimer(kRepaintDelay);
}

void EditorBase::SetInWaitForPaintEditor(bool waiting) {
  inWaitForPaintEditor_ = waiting;
  if (!waiting) GetWindow().StopTimer();
}

void EditorBase::HandleTimer() {
  SetInWaitForPaintEditor(false);
  const bool repaint = std::exchange(timerRepaints_, false);
  Behaviour().TimerFired(repaint);
  if (repaint) {
    memo_->dBufferIsValid = false;
    Invalidate();
  }
  if (std::exchange(timerSynchronizes_, false)) ProcessUpdate(QXUPD_SYNCRONIZE);
}

// ---- Performing ----

void EditorBase::Perform(int code) {
  switch (code) {
    case QXUPD_REFORMAT: PerformReformat(); break;
    case QXUPD_REFORMATPAGES: memo_->editBoxModes.Empty() ? PerformPageReformat() : PerformReformat(); break;
    case QXUPD_REFORMATALL: ReformatAll(); break;
    case QXUPD_INITREFORMATALL: ReformatAll({.initializeAll = true}, true); break;
    case QXUPD_SHOWCURSOR: PerformShowCursor(); break;
    case QXUPD_UNDOSTATE: DoUpdateUndoState(); break;
    case QXUPD_SCROLLBARS: UpdateScrollBars(); break;
    case QXUPD_TEXTLOADED: RefreshPreview(); break;
    case QXUPD_INVALIDATE: Invalidate(); break;
    case QXUPD_RESIZE:
    case QXUPD_DORESIZE: Self().Resize(); break;
    case QXUPD_PAGES:
      if (inResize_) break;
      SetInWaitForPaintEditor(false);
      memo_->ReorderPaintPages();
      UpdateScrollBars();
      Invalidate();
      break;
    case QXUPD_REPAINT:
      SetInWaitForPaintEditor(false);
      memo_->dBufferIsValid = false;
      Invalidate();
      break;
    case QXUPD_ATTRIBUTES:
      DoUpdateParAttr();
      DoUpdateCharAttr();
      break;
    case QXUPD_SELECTION:
      Perform(QXUPD_REPAINT);
      DoUpdateEditState();
      DoUpdateCharAttr();
      DoChangeSelection();
      break;
    case QXUPD_SELECTIONDELETED:
      SetInWaitForPaintEditor(false);
      DoUpdateEditState();
      DoChangeSelection();
      break;
    case QXUPD_NEEDFOCUS: {
      bool abort = false;
      if (BeforeEditBoxNeedFocus) BeforeEditBoxNeedFocus(abort);
      if (!abort && GetWindow().Visible() && GetWindow().Enabled()) SetFocus();
      break;
    }
    case QXUPD_CARET:
      if (PendingUpdate(QXUPD_REFORMAT)) {
        showCursorAfterReformat_ = true;
        break;
      }
      Behaviour().UpdateCaretPos();
      DoChangeCursorPos();
      break;
    case QXUPD_CHECKBODY:
      SetInWaitForPaintEditor(false);
      CheckHasBody();
      break;
    case QXUPD_RESETSCROLLBARS:
      SetInWaitForPaintEditor(false);
      UpdateScrollBars();
      break;
    default: break;
  }
}

void EditorBase::PerformReformat() {
  SetInWaitForPaintEditor(false);
  if (memo_->HasData() && RTFData()->RTFEngineParams.needReformat && !layoutInUse_) {
    const Restored reformatting(nowReformat_, true);
    memo_->ReformatAll();
    Self().UpdateEditBox();
    UpdateScrollBars();
    memo_->dBufferIsValid = false;
    Invalidate();
  }
  if (showCursorAfterReformat_ && Focused()) {
    memo_->ShowCursor();
    Behaviour().UpdateCaretPos();
    showCursorAfterReformat_ = false;
    DoChangeCursorPos();
  }
}

void EditorBase::PerformPageReformat() {
  SetInWaitForPaintEditor(false);
  if (!DisplayedText() || RTFData()->RTFEngineParams.needReformat) return;
  DisplayedText()->Reformat();
  if (!RTFData()->state.lastReformatWasSpeedReformat) {
    memo_->InitializePaintPages();
    memo_->ReorderPaintPages();
    if (Focused()) ShowCursor();
  }
  Invalidate();
}

void EditorBase::PerformShowCursor() {
  if (PendingUpdate(QXUPD_REFORMAT)) {
    showCursorAfterReformat_ = true;
    return;
  }
  SetInWaitForPaintEditor(false);
  memo_->ShowCursor();
  if (!Focused()) return;
  Behaviour().UpdateCaretPos();
  DoChangeCursorPos();
  const TParagraph* par = TextCursor()->ActiveParagraph();
  const uint32_t id = par ? par->IDPTR() : 0;
  if (std::exchange(lastCurrPar_, id) != id) DoUpdateParAttr();
}

}  // namespace vexa
