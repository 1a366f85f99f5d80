// Emptying the document or parts of it, and its headers and footers.
#include "editor/editor.h"
#include "editor/fields/shown_parts.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/document/insertion_undo.h"
#include "wordproc/core/interfaces/merged_text.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/undo/margin_texts_undo.h"

namespace vexa {

// Refuses before anything is changed. The first notice goes out while the old text still exists,
// the second when the document is empty and the cursor is reset.
void EditorText::ClearEx(EditorClearing how) {
  Document& document = *RTFData();
  RefuseWhileMerged(document);
  Memo()->ClearPaintPages();
  DoUpdateState(qxBeforeClear);
  if (how.resetWritingAttr) document.DefaultAttr()->Clear();
  document.Clear({.styles = how.styles, .pageInfo = !how.dontResetPageSize});
  // Filled only after the clearing, so that it takes the ANSITextAttr that the cleared document
  // has.
  if (how.resetWritingAttr) document.DefaultAttr()->Assign(document.ANSITextAttr());

  Memo()->SetTopOffset(0);
  Memo()->dBufferIsValid = false;
  TextCursor()->HideSelection();
  // An empty place: the cursor must not keep pointing to a paragraph that is gone.
  TextCursor()->SetPlace({});
  DoUpdateState(qxAfterClear);
  Invalidate();
  SetFocusValues(WasFocusedLast());
}

void EditorText::ClearBody() {
  RefuseWhileMerged(*RTFData());
  // Notes what is shown before the text goes, so that ReleaseLostOnes can compare it with what is
  // left.
  ShownParts before(*RTFData());
  {
    const ReplacementUndo undo(*BodyText());
    BodyText()->Clear()->ClearProps();
  }
  before.ReleaseLostOnes(*RTFData());
  Memo()->SetTopOffset(0);
  Memo()->dBufferIsValid = false;
  DelayedReformat(true);
}

void EditorText::ClearHeaderFooter() {
  Document& document = *RTFData();
  constexpr TQXPagePropertyKinds kMarginKinds{qxIsHeader, qxIsFooter};
  {
    const MarginTextsUndo undo(document, kMarginKinds);
    // Runs backwards because Remove takes items out of the list: after item 3 has gone, items 0 to
    // 2 keep their numbers.
    for (int index = document.Count() - 1; index >= 0; --index)
      if (kMarginKinds.Has(document.Items(index)->Kind())) undo.Remove(*document.Items(index));
  }
  DelayedReformat(true);
}

void EditorText::ClearSections() {
  RTFData()->ClearSectionProps();
  DelayedReformat(false);
}

TQXRTFDataBlock* EditorText::SpecialText(TQXPagePropertyKind kind, TQXPagePropertyRange range) {
  const TParagraph* par = ActiveParagraph();
  // Pages count from 0 but are named from 1, so the first page is asked for as "#1".
  if (range == qxraOnGivenPageNr) return RTFData()->Get(kind, range, u"#" + IntToStr16(CPPage() + 1));
  return RTFData()->Get(kind, range, u"", par ? par->CurrentSectionID() : 0);
}

void EditorText::AssignSpecialText(TQXPagePropertyKind kind, TQXPagePropertyRange range, TObject* source) {
  if (source) {
    auto* editor = As<EditorText>(source);
    const TPersistent* text = editor ? editor->CheckActiveText(true) : &Cast<TPersistent>(source);
    // Opened before the block is fetched, so that making a missing one and replacing its text fall
    // into one step.
    const UndoStep step(*RTFData());
    TQXRTFDataBlock& block = MarginTextForEdit(*RTFData(), kind, range);
    const ReplacementUndo undo(block);
    block.Assign(text);
  } else {
    RTFData()->DeleteText(kind, range);
  }
  DelayedReformat(true);
}

}  // namespace vexa
