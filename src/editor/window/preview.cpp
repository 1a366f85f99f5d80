/*
 * Shows another editor's document by linking its own engine to that editor's data instead of
 * holding a copy. SetQXRichText keeps both ends of the link, shown_ here and the list of previews
 * there, and Relink then attaches the data, picks the text and rebuilds the pages. Later changes
 * arrive through ShownEditorChanged and the engine's notification, and BeforePaint catches up with
 * whatever still differs.
 */
#include "editor/window/preview.h"

#include <utility>
#include <vector>

namespace vexa {

const ClassInfo TQXPreview::kClass{"TQXPreview"};

TQXPreview::TQXPreview(TComponent* owner) : TQXCustomRtfEdit(owner) {
  _MakeEditable();
  allowMultiView = true;
  SetReadonly(true);
  SetViewOptions(ViewOptions() | TQXViewOptions{qxHideSelection, qxDisableMisspellMarkers,
                                                qxDontGrayHeaderFooterInLayout, qxUseOwnDoubleBuffer});
  SetEditOptions({});
  SetEditOptionsEx({qxDisableSelection, qxDisableCaret});
}

TQXPreview::~TQXPreview() {
  BeforeDestruction();
  // Takes this preview off the shown editor's list, which would otherwise keep a pointer to a
  // destroyed object.
  SetQXRichText(nullptr);
}

void TQXPreview::SetQXRichText(TQXCustomRtfEdit* editor) {
  if (editor && editor->IsPreview()) editor = nullptr;
  if (editor == shown_) return;
  // The old list is left before the new one is joined, so a preview is on one list at most.
  if (shown_) std::erase(shown_->previews_, this);
  shown_ = editor;
  if (shown_) shown_->previews_.push_back(this);
  Relink();
}

void TQXPreview::Relink() {
  TQXRTFEnginePaint& engine = *Memo();
  const bool hasText = shown_ && shown_->Memo()->HasData();
  // Data that is already linked is kept. Otherwise the link is cleared, the old data removed, and
  // only then the new editor set, which may be null.
  if (!hasText || engine.ForeignRTFData() != shown_->RTFData()) {
    engine.rtfDataMemo = nullptr;
    engine.RemoveRTFData();
    engine.rtfDataMemo = shown_;
  }
  if (hasText) engine.SetDisplayedText(shown_->DisplayedText() ? shown_->DisplayedText() : BodyText());
  RebuildPages();
}

void TQXPreview::RebuildPages() {
  Memo()->InitializePaintPages();
  Memo()->ReorderPaintPages();
  UpdateScrollBars();
  Invalidate();
}

void TQXPreview::SetConfiguration(TQXPreviewConfiguration configuration) {
  // The new value is stored before the test, so only a change to thumbnails gets past this line.
  if (std::exchange(configuration_, configuration) == configuration || configuration != qxPreviewThumbnails)
    return;
  SetViewOptions(ViewOptions() | TQXViewOptions{qxCenterPaintPages});
  SetViewOptionsEx(ViewOptionsEx() | TQXViewOptionsEx{qxAutoThumbnailMode, qxDisable2PassPaint});
  SetLayoutMode(qxThumbNailView);
  SetScrollBars(ssVertical);
}

void TQXPreview::Refresh(bool spellCheck) {
  shown_ ? RebuildPages() : TQXCustomRtfEdit::Refresh(spellCheck);
}

void TQXPreview::ShownEditorChanged() {
  if (Memo()->PaintPageCount() > 0 && (!Focused() || CaretDisabled()))
    DelayedInvalidate(QXUPD_DELAYEDINVALIDATE);
  else
    Invalidate();
}

void TQXPreview::DoEngineNotification(EngineMessage& code, EngineParam param) {
  TQXCustomRtfEdit::DoEngineNotification(code, param);
  // Only a message that carries the shown editor's engine counts; those of other engines are left
  // to the base class.
  if (code != EngineMessage::DisplayedTextChanged || !shown_ || ParamAs<EngineLink>(param) != shown_->Memo())
    return;
  Memo()->SetDisplayedText(shown_->DisplayedText());
  Invalidate();
}

void TQXPreview::DoClickPage(int page) {
  if (inputEvents.OnClickPage)
    TQXCustomRtfEdit::DoClickPage(page);
  else if (configuration_ == qxPreviewThumbnails && shown_ && page >= 0)
    shown_->SetPagenumber(page);
}

bool TQXPreview::BeforePaint() {
  if (!shown_ || !shown_->Memo()->HasData()) return true;
  if (RTFData()->state.lockedForPrinting > 0) return false;
  // The displayed text may no longer belong to the document, so it is verified before its page
  // count is read below.
  if (!DisplayedText() || !RTFData()->Verify(DisplayedText())) Memo()->SetDisplayedText(BodyText());
  TTextHeader& paper = *RTFData()->Header();
  const bool otherCount =
      !Memo()->SinglePageMode() && Memo()->PaintPageCount() != DisplayedText()->PageCount();
  // Clearing the flag keeps the next paint from rebuilding again. In single page mode a different
  // number of pages is no reason to rebuild.
  if (paper.UpdatedPageSize() || otherCount) {
    paper.SetUpdatedPageSize(false);
    Memo()->InitializePaintPages();
    Memo()->ReorderPaintPages();
  }
  return true;
}

}  // namespace vexa
