// Which text block is displayed, and which one the cursor works in.
#include <algorithm>

#include "editor/editor.h"

namespace vexa {

bool EditorBase::CheckHasBody() {
  if (!DisplayedText()) {
    memo_->SetDisplayedText(memo_->Body());
    needInitRTFData_ = true;
  }
  TQXRTFDataCursor& cursor = *TextCursor();
  if (!cursor.RTFData()) cursor.SetRTFData(DisplayedText());
  if (!cursor.ActiveParagraph() && cursor.RTFData()) {
    cursor.SetPlace({cursor.RTFData()->FirstPar(), 0});
    StartUpdate(QXUPD_REFORMAT);
    StartUpdate(QXUPD_REPAINT);
  }
  StartUpdate(QXUPD_UNDOSTATE);
  return cursor.ActiveParagraph() != nullptr;
}

TQXRTFDataBlock* EditorBase::CheckActiveText(bool allowBody) {
  if (!ActiveText() && allowBody) {
    memo_->SetDisplayedText(memo_->Body());
    needInitRTFData_ = true;
  }
  if (TQXRTFDataBlock* block = ActiveText()) return block;
  throw Error("Undefined ActiveText - please use CheckHasBody()");
}

TQXRTFDataBlock* EditorBase::ActiveText() const {
  TQXRTFDataBlock* block = CursorOnText();
  return block ? block : DisplayedText();
}

void EditorBase::SetActiveText(TQXRTFDataBlock* block) {
  if (block == ActiveText() || !MayLeaveRTFDataBlock(block)) return;
  // These layouts show every text in its place on the pages of the body.
  const bool showsAll =
      DisplayedText() && DisplayedText()->Kind() == qxIsBody && memo_->desktop.layoutMode >= qxlayFullLayout;
  if (!showsAll) memo_->SetDisplayedText(block);
  memo_->SetCursorOnText(block);
  if (!showsAll) Invalidate();
}

void EditorBase::SetDisplayedText(TQXRTFDataBlock* block) {
  if (block) memo_->SetDisplayedText(block);
}

void EditorBase::SetCursorOnText(TQXRTFDataBlock* block) {
  if (block) memo_->SetCursorOnText(block);
}

bool EditorBase::MayLeaveRTFDataBlock(TQXRTFDataBlock* toBlock) {
  if (toBlock == ActiveText()) return true;
  bool allowed = !toBlock || toBlock->Kind() == qxIsBody ||
                 !memo_->EditOptionsEx().Has(qxDisableEditOfNonBodyDataBlocks);
  DoLeaveRTFDataBlock(ActiveText(), toBlock, allowed);
  return allowed;
}

bool EditorBase::BodyIsActiveAndRestricted() const {
  const bool restricted = memo_->EditOptionsEx().Has(qxDisableEditOfNonBodyDataBlocks) ||
                          memo_->desktop.layoutMode == qxlayLayout;
  return restricted && CursorOnText() && CursorOnText()->Kind() == qxIsBody;
}

bool EditorBase::IsEmpty() const {
  return !memo_->HasData() || std::ranges::all_of(RTFData()->Blocks(), [](const auto& block) {
    return !TQXPagePropertyKinds{qxIsBody, qxIsHeader, qxIsFooter}.Has(block->Kind()) || block->Empty();
  });
}

}  // namespace vexa
