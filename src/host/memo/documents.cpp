// Named documents, and text that goes from one document into another.
#include "host/memo/memo.h"
#include "wordproc/core/document/contents.h"
#include "wordproc/core/document/insertion_undo.h"
#include "wordproc/core/document/page_bound.h"
#include "wordproc/engine/base/engine_document.h"

namespace vexa {

namespace {

void PrepareNewPageForAppend(TQXDllRichText& editor) {
  const TParagraph* active = editor.ActivePar();
  if (!active->NextPar() && !active->PrevPar() && active->IsEmpty()) return;
  if (active->CharCount() > 0) editor.InputStringW(u"\r");
  editor.ActivePar()->Include(paprNewPage);
  editor.ActivePar()->Include(paprCanRemoveInAppend);
}

void CopyPageAndMarginTexts(TQXRTFDataCollectionBase& source, TQXRTFDataCollectionBase& target) {
  if (&source == &target) return;
  target.Header()->Assign(source.Header());
  for (int i = 0; i < source.Count(); ++i) {
    TQXRTFDataBlock& block = *source.Items(i);
    if ((block.Kind() != qxIsHeader && block.Kind() != qxIsFooter) || block.Range() == qxraIgnored) continue;
    target.Append(block.Kind(), block.Range(), block.Name())->RtfText().Assign(&block.RtfText());
  }
  target.NeedReformat();
}

void StartAppendedSection(TParagraph& first, const TTextHeader& paper, int options) {
  TQXRTFSectionProps& section = *first.StartNewSection();
  TQXRTFSectionPropsSelect defined;
  if (options & kAppendWithPageSize) {
    section.Layout() = paper.Layout();
    defined = {qxsec_PageSize, qxsec_Margins};
  }
  defined.Put(qxsec_ResetOutlineNums, options & kAppendRestartOutline);
  section.SetSelect(defined);
  section.RecalcLayout(true);
}

void AppendBlockCopy(TQXRTFDataBlock& source, TQXRTFDataBlock& target, int options) {
  TQXTextObjTypes skipped;
  skipped.Put(qxobjMergeField, options & kAppendNoFields);
  skipped.Put(qxobjBookmark, options & kAppendNoBookmarks);
  skipped.Put(qxobjImage, options & kAppendNoImages);
  const AppendUndo undo(target);
  const bool wasEmpty = target.Empty();
  if (wasEmpty && &target != &source) target.Clear(true);
  AddRoomOf(source.DataCollection()->state, target.DataCollection()->state);

  TParagraph* par = source.FirstPar();
  TParagraph* first = nullptr;
  // Counted, since the source may be the target.
  for (int left = par->SiblingCount(); left > 0 && par; --left) {
    TParagraph* copy = target.AppendParCopy(par, skipped);
    if (!first && copy) (first = copy)->Exclude(paprCanRemoveInAppend);  // or it would give way to the next
  }
  if (!first) return;
  if (!wasEmpty && (options & kAppendOnNewPage)) first->Include(paprNewPage);
  if (options & (kAppendAsSection | kAppendWithPageSize | kAppendRestartOutline))
    StartAppendedSection(*first, *source.DataCollection()->Header(), options);
  target.DataCollection()->NeedReformat();
}

}  // namespace

Status TQXMemo::AppendOtherText(int32_t mode) {
  return Add([&] {
    editor_.CheckHasBody();
    TQXDllRichText& other = OtherEditor();
    switch (mode) {
      case kOtherText:
        if (TParagraph* last = editor_.LastPar(); last && !last->PrevPar())
          last->Include(paprCanRemoveInAppend);
        editor_.FastAppendText(&other);
        break;
      case kOtherOnNewPage:
      case kOtherInNewSection:
        PrepareNewPageForAppend(editor_);
        editor_.FastAppendText(&other, mode == kOtherInNewSection);
        break;
      case kOtherAsSection: editor_.AppendAsSection(other); break;
      case kOtherPageOnly: CopyPageAndMarginTexts(*other.RTFData(), Doc()); break;
    }
  });
}

Status TQXMemo::RTFDataAppendTo(const char16_t* name, int32_t options) {
  return Read([&] {
    TQXRTFDataCollection* target = Link().FindRTFData(WideView(name));
    if (!target) target = Link().AddRTFData(WideView(name), u"-Varnesk#");
    if (!editor_.ActiveText()) editor_.SetActiveText(editor_.BodyText());
    BusyText::Refuse(target);
    if (target) AppendBlockCopy(*editor_.ActiveText(), *target->Body(), options);
  });
}

Status TQXMemo::RTFDataAdd(const char16_t* name, const char16_t* caption) {
  return Read([&] { Link().AddRTFData(WideView(name), WideView(caption)); });
}

Status TQXMemo::RTFDataSelect(const char16_t* name, WordBool* found) {
  return Read(found, [&] {
    RequireEditable();
    if (!Link().SetSelectedRTFData(editor_.IsSecond() ? qxSecondEditor : qxFirstEditor, WideView(name)))
      return false;
    editor_.SetFocusValues(true);
    editor_.Repaint();
    return true;
  });
}

Status TQXMemo::RTFDataDelete(const char16_t* name) {
  return Read([&] {
    RequireEditable();
    Link().DeleteRTFdata(WideView(name));
  });
}

}  // namespace vexa
