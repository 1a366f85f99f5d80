// The methods that hand out other objects, and those that are one call of the editor.
#include "host/memo/memo.h"

#include "host/editor/host_document.h"
#include "host/link/log.h"
#include "host/memo/memo_interfaces.h"
#include "host/paragraph/tree_edits.h"
#include "host/references/host_values.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/interfaces/busy_text.h"
#include "wordproc/core/properties/extra_data.h"
#include "wordproc/core/properties/label_def.h"
#include "wordproc/core/properties/number_styles.h"

namespace vexa {

namespace {

IQXDataBlock* FaceOfBlock(TQXRTFDataBlock* block) {
  auto* hosted = dynamic_cast<TQXComRTFDataBlock*>(block);
  return hosted ? hosted->HostInterface() : nullptr;
}

TQXPagePropertyKind HostBlockKind(int32_t kind) {
  return HostEnum(kind, qxIsOwnerSelected);
}

TQXPagePropertyRange HostBlockRange(int32_t range) {
  return HostEnum(range, qxraTemporary);
}

int IdOfBlock(const TQXRTFDataBlock* block) {
  return block ? block->ID() : 0;
}

TQXRTFNumberingStyle* ChooseNumberStyle(TQXRTFNumberStyleCollection& styles, int id, int style, int level) {
  constexpr int kDelete = -1000;
  const bool inOutline = level >= 1 && level <= kOutlineLevels;
  if (id > 0) {
    // Without a level the style of that id is meant, whichever level it is itself.
    TQXRTFNumberingStyle* found = level > 0 ? styles.FindNumberStyle(id, level)
                                            : dynamic_cast<TQXRTFNumberingStyle*>(styles.GetStyle(id));
    if (!found || style != kDelete) return found;
    styles.DeleteItem(found);
    return nullptr;
  }
  if (id == 0 && inOutline) {
    styles.InitGroupArray(1);
    return styles.GetGroupItem(level);
  }
  const TQXNumberStyle kind = HostEnum(style, qx_01);
  if (id == 0) return styles.FindBasicStyle(kind);
  TQXRTFNumberingStyle* made =
      inOutline ? styles.AddOutlineStyle(-std::max(id, -INT32_MAX), level) : styles.Add();
  if (made) made->SetStyle(kind);
  return made;
}

void RemoveEmptyFieldParagraphs(TQXDllRichText& editor, int mode) {
  constexpr int kOtherConditions = 0x7F, kHide = 0x100, kShowAll = 0x101, kDontShowOthers = 0x200;
  if (mode == kShowAll)
    editor.HideParWithCondition([](TParagraph&) { return false; });
  else if (mode & kOtherConditions)
    return;
  else if (mode & kHide)
    editor.HideParWithCondition(TQXDllRichText::cmpIsEmpty, mode & kDontShowOthers);
  else
    editor.DeleteParWithEmptyFields();
}

}  // namespace

void ReportUnavailable(std::u16string_view operation) {
  LogAndDebug(std::u16string(operation) + u" is not available in non visual mode");
}

// ---- Other objects ----

IQXAttrInterface* TQXMemo::WritingAttributes() {
  editor_.CheckHasBody();
  return objects_.writingTextAttr.HostInterface();
}

Status TQXMemo::Get_TextCursor(IQXTextCursor** cursor) {
  return Read(cursor, [&] {
    editor_.CheckHasBody();
    return &objects_.textCursor;
  });
}

Status TQXMemo::Get_CurrPar(IQXParInterface** paragraph) {
  return Read(paragraph, [&] { return &objects_.currPar; });
}

Status TQXMemo::Get_CurrParAttr(IQXAttrInterface** attributes) {
  return Read(attributes, [&] { return objects_.currPar.HostInterface(); });
}

Status TQXMemo::Get_CurrAttr(IQXAttrInterface** attributes) {
  return Read(attributes, [&] { return WritingAttributes(); });
}

Status TQXMemo::Get_CurrSelAttr(IQXAttrInterface** attributes) {
  return Read(attributes, [&] { return editor_.SelectedTextAttr().HostInterface(); });
}

Status TQXMemo::Get_TextAttr(IQXAttrInterface** attributes) {
  return Read(attributes, [&] {
    return editor_.IsSelected() ? editor_.SelectedTextAttr().HostInterface() : WritingAttributes();
  });
}

Status TQXMemo::Get_DefaultAttr(IQXAttrInterface** attributes) {
  return Read(attributes, [&] { return editor_.DefaultAttr().HostInterface(); });
}

Status TQXMemo::Get_CurrStyle(IQXParInterface** style) {
  return Read(style, [&] { return &objects_.currStyle; });
}

Status TQXMemo::Get_CurrStyleAttr(IQXAttrInterface** attributes) {
  return Read(attributes, [&] { return objects_.currStyle.HostInterface(); });
}

Status TQXMemo::Get_CurrObj(IQXTextObj** object) {
  return Read(object, [&] { return &objects_.currObj; });
}

Status TQXMemo::Get_CurrSelObj(IQXTextObj** object) {
  return Read(object, [&] { return &objects_.currSelObj; });
}

Status TQXMemo::SpecialTextAttr(int32_t kind, IQXCharacterAttr** look) {
  return Read(look, [&] { return objects_.specialTextAttr.Select(kind); });
}

Status TQXMemo::Get_PageSize(IQXPageSize** page) {
  return Read(page, [&] { return &objects_.pageSize; });
}

Status TQXMemo::Get_PageSizeList(IQXPageSizeList** list) {
  return Read(list, [&] { return &objects_.pageSizeList; });
}

Status TQXMemo::Get_PrintParameter(IQXPrintParameter** parameters) {
  return Read(parameters, [&] { return &objects_.printParameter; });
}

Status TQXMemo::Get_LabelDef(IQXLabelDef** labels) {
  return Read(labels, [&] { return editor_.LabelDef()->HostInterface(); });
}

Status TQXMemo::GetNumberStyle(int32_t id, int32_t style, int32_t level, IQXNumberStyle** found) {
  return Read(found, [&] {
    TQXRTFNumberingStyle* chosen = ChooseNumberStyle(editor_.RTFProps()->NumberStyles(), id, style, level);
    return chosen ? chosen->HostInterface() : nullptr;
  });
}

// ---- Text blocks ----

Status TQXMemo::FindHeader(int32_t range, WideArgument name, int32_t* id) {
  return Read(id, [&] { return IdOfBlock(Doc().Find(qxIsHeader, HostBlockRange(range), WideView(name))); });
}

Status TQXMemo::FindFooter(int32_t range, WideArgument name, int32_t* id) {
  return Read(id, [&] { return IdOfBlock(Doc().Find(qxIsFooter, HostBlockRange(range), WideView(name))); });
}

Status TQXMemo::BlockFind(int32_t kind, int32_t range, WideArgument name, int32_t sectionId,
                          IQXDataBlock** block) {
  return Read(block, [&] {
    return FaceOfBlock(Doc().Find(HostBlockKind(kind), HostBlockRange(range), WideView(name), sectionId));
  });
}

Status TQXMemo::BlockAdd(int32_t kind, int32_t range, WideArgument name, int32_t sectionId,
                         IQXDataBlock** block) {
  return Read(block, [&] {
    if (!Doc().Find(HostBlockKind(kind), HostBlockRange(range), WideView(name), sectionId))
      BusyText::Refuse(&Doc());
    return FaceOfBlock(Doc().Get(HostBlockKind(kind), HostBlockRange(range), WideView(name), sectionId));
  });
}

Status TQXMemo::BlockAppend(int32_t kind, IQXDataBlock** block) {
  return Edit(block, [&] { return FaceOfBlock(Doc().Append(HostBlockKind(kind), qxraOnAllPages)); });
}

Status TQXMemo::Get_ActiveText(IQXDataBlock** block) {
  return Read(block, [&] { return &objects_.activeText; });
}

Status TQXMemo::SelectFirstParGlobal(WordBool* found) {
  return Read(found, [&] {
    TParagraph* first = Doc().FirstPar();
    if (first) PlaceCaret(*first, 0);
    return first != nullptr;
  });
}

// ---- Values of the document ----

Status TQXMemo::GetRTFVariable(WideArgument name, char16_t** value) {
  return Read(value, [&] { return editor_.RTFVariables()->GetString(WideView(name)); });
}

Status TQXMemo::SetRTFVariable(WideArgument name, WideArgument value) {
  return Read([&] {
    editor_.RTFVariables()->SetString(WideView(name), WideView(value));
    NoteEdit(&Doc());
  });
}

Status TQXMemo::SelectStyle(WideArgument name) {
  return Read([&] { editor_.RTFProps()->ParStyles().SelectFor(Doc().DocumentBit(), WideView(name)); });
}

Status TQXMemo::DeleteStyle(WideArgument name) {
  return Edit([&] { editor_.RTFProps()->ParStyles().DeleteFor(Doc().DocumentBit(), WideView(name)); });
}

Status TQXMemo::Get_LastFileName(char16_t** value) {
  return Read(value, [&] { return editor_.LastFileName(); });
}

Status TQXMemo::Set_LastFileName(WideArgument value) {
  return Read([&] { editor_.SetLastFileName(WideView(value)); });
}

Status TQXMemo::SetBProp(int32_t group, int32_t id, int32_t value, int32_t* before) {
  return Read(before, [&] { return SetB_Prop(editor_, group, id, value); });
}

Status TQXMemo::SetIProp(int32_t, int32_t, int32_t* result) {
  return Read(result, [&] { return -1; });
}

Status TQXMemo::PtrCommand(int32_t, int32_t, int64_t, int64_t, int64_t* result) {
  return Read(result, [&] { return 0; });
}

Status TQXMemo::SetInitialPath(WideArgument) {
  return kStatusOk;
}

Status TQXMemo::GetInitialPath(int32_t, char16_t** path) {
  return Read(path, [&] { return u""; });
}

// ---- Changing the text ----

Status TQXMemo::Get_SelText(char16_t** value) {
  return Read(value, [&] { return editor_.TextCursor()->GetSelTextW(); });
}

Status TQXMemo::Set_SelText(WideArgument value) {
  return Type([&] { editor_.InputStringW(WideView(value)); });
}

Status TQXMemo::Clear(WordBool bodyOnly, WordBool keepStyles) {
  return Load([&] {
    if (bodyOnly)
      editor_.ClearBody();
    else
      editor_.ClearEx(
          {.styles = keepStyles ? StylesFate::Kept : StylesFate::AllGo, .resetWritingAttr = true});
    editor_.CheckHasBody();
  });
}

Status TQXMemo::CopyToClipboard() {
  return Read([&] { editor_.CopyToClipboard(); });
}

Status TQXMemo::CutToClipboard() {
  return Edit([&] { editor_.CutToClipboard(); });
}

Status TQXMemo::PasteFromClipboard() {
  return Type([&] { editor_.PasteFromClipboard(); });
}

Status TQXMemo::DeletePage(int32_t page) {
  return Edit([&] {
    editor_.UpdateLayout();
    editor_.DeletePage(page);
  });
}

Status TQXMemo::DeleteParWithCondition(int32_t mode) {
  return Edit([&] { RemoveEmptyFieldParagraphs(editor_, mode); });
}

Status TQXMemo::DeleteTrailingSpaces(WordBool emptyFieldsToo) {
  return Edit([&] { editor_.DeleteTrailingSpace({.emptyFieldsToo = emptyFieldsToo != 0}); });
}

Status TQXMemo::DeleteLeadingSpace(WordBool emptyFieldsToo, WordBool inFirstPar) {
  return Edit([&] {
    editor_.DeleteLeadingSpace({.emptyFieldsToo = emptyFieldsToo != 0, .inFirstPar = inFirstPar != 0});
  });
}

Status TQXMemo::MergeText(WideArgument fieldName) {
  return Load([&] {
    Doc().state.loadError.clear();
    editor_.MergeTextEx(WideView(fieldName), {}, mergeObjType_, mergeOptions_);
    editor_.DelayedReformat(false);
    ReportLoad(true);
  });
}

Status TQXMemo::Tables_WidthPC(WordBool enable) {
  return Edit([&] {
    TQXEditOptionsEx options = editor_.EditOptionsEx();
    options.Put(qxAlwaysColWidthPC, enable != 0);
    editor_.SetEditOptionsEx(options);
    if (enable)
      editor_.TableMakeCellWidthPC(true);
    else
      editor_.TableFixAllCellWidths();
  });
}

Status TQXMemo::Tables_WidthFixed() {
  return Edit([&] { editor_.TableFixAllCellWidths(); });
}

// ---- Layout ----

Status TQXMemo::ReformatAll(WordBool initializeAll, WordBool repaint) {
  return Read([&] {
    RequireEditable();
    reformatErr_ = true;
    try {
      editor_.ReformatAll({.initializeAll = initializeAll != 0}, repaint != 0);
      reformatErr_ = false;
    } catch (const std::exception& error) {
      LogException(u"ReformatAll failed:", error);
      const std::u16string cause = FromUtf8(ReasonOf(error));
      Link().ErrorMsg(errException, errExceptionMsg, {0, u"ReformatAll", cause});
    }
  });
}

Status TQXMemo::Reformat() {
  return Read([&] {
    editor_.DelayedReformat(false);
    editor_.Invalidate();
  });
}

Status TQXMemo::DebugShowParProps() {
  return Read([&] { editor_.DebugShowParProps(); });
}

// ---- What needs a window or a printer ----

Status TQXMemo::qxaProcess(WideArgument text) {
  return Read([&] { ReportUnavailable(u"qxaProcess(" + std::u16string(WideView(text)) + u")"); });
}

Status TQXMemo::ShowContextMenu(int32_t, int32_t* handled) {
  return Read(handled, [&] { return editor_.PopupAtCursor() ? 1 : 0; });
}

// These two have no result, so a failure goes to the log.
constexpr char kNotPrinted[] = "The pages were not printed";

Status TQXMemo::Print() {
  return Read([&] {
    RequireEditable();
    if (!editor_.Print()) throw Error(kNotPrinted);
  });
}

Status TQXMemo::PrintPages(int32_t fromPage, int32_t toPage) {
  return Read([&] {
    RequireEditable();
    if (!editor_.PrintPages(fromPage, toPage)) throw Error(kNotPrinted);
  });
}

}  // namespace vexa
