// Named documents, and text that goes from one document into another.
#include <utility>

#include "host/editor/host_document.h"
#include "host/memo/memo.h"
#include "wordproc/core/document/contents.h"
#include "wordproc/engine/base/engine_document.h"

namespace vexa {

namespace {

void CopyPageAndMarginTexts(TQXRTFDataCollectionBase& source, TQXRTFDataCollectionBase& target) {
  if (&source == &target) return;
  target.Header()->Assign(source.Header());
  for (const TQXPagePropertyKind kind : {qxIsHeader, qxIsFooter}) {
    bool isFirst = true;
    for (int i = 0; i < source.Count(); ++i) {
      TQXRTFDataBlock& block = *source.Items(i);
      if (block.Kind() != kind || block.Range() == qxraIgnored || block.UsedForSectionID() != 0) continue;
      if (std::exchange(isFirst, false)) target.DeleteTexts(kind, 0);  // in place of its own
      target.Get(kind, block.Range(), block.Name())->AppendText(&block);
    }
  }
  target.NeedReformat();
}

JoinOptions JoinOptionsOf(int options) {
  TQXTextObjTypes skipped;
  skipped.Put(qxobjMergeField, options & kAppendNoFields);
  skipped.Put(qxobjBookmark, options & kAppendNoBookmarks);
  skipped.Put(qxobjImage, options & kAppendNoImages);
  return {.skipObjects = skipped,
          .onNewPage = (options & kAppendOnNewPage) != 0,
          .newSection = (options & (kAppendAsSection | kAppendWithPageSize | kAppendRestartOutline)) != 0,
          .ownPaper = (options & kAppendWithPageSize) != 0,
          .lists = options & kAppendRestartOutline ? ListsOfJoinedText::StartNew : ListsOfJoinedText::Kept};
}

}  // namespace

Status TQXMemo::AppendOtherText(int32_t mode) {
  return Insert([&] {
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
        editor_.FastAppendText(&other, mode == kOtherInNewSection, {qxCreateNewPage});
        break;
      case kOtherAsSection:
        // The first editor has the rules that hosts know and choose.
        if (auto* document = dynamic_cast<HostDocument*>(&Doc());
            document && editor_.IsSecond() && editor_.IsEmpty())
          document->LayOutLike(*other.RTFData());
        editor_.AppendAsSection(other);
        break;
      case kOtherPageOnly: CopyPageAndMarginTexts(*other.RTFData(), Doc()); break;
    }
  });
}

Status TQXMemo::RTFDataAppendTo(WideArgument name, int32_t options) {
  return Read([&] {
    TQXRTFDataCollection* target = Link().FindRTFData(WideView(name));
    if (!target) target = Link().AddRTFData(WideView(name), u"-Varnesk#");
    if (!editor_.ActiveText()) editor_.SetActiveText(editor_.BodyText());
    BusyText::Refuse(target);
    if (target) target->AppendText(*editor_.ActiveText(), *target->Body(), JoinOptionsOf(options));
  });
}

Status TQXMemo::RTFDataAdd(WideArgument name, WideArgument caption) {
  return Read([&] { Link().AddRTFData(WideView(name), WideView(caption)); });
}

Status TQXMemo::RTFDataSelect(WideArgument name, WordBool* found) {
  return Read(found, [&] {
    RequireEditable();
    if (!Link().SetSelectedRTFData(editor_.IsSecond() ? qxSecondEditor : qxFirstEditor, WideView(name)))
      return false;
    editor_.SetFocusValues(true);
    editor_.Repaint();
    return true;
  });
}

Status TQXMemo::RTFDataDelete(WideArgument name) {
  return Read([&] {
    RequireEditable();
    Link().DeleteRTFdata(WideView(name));
  });
}

}  // namespace vexa
