// The mail merge of a host's editor.
#include "host/editor/host_editor.h"
#include "host/reports/field_contents.h"

namespace vexa {

void TQXDllRichText::MergeTextEx(std::u16string_view fieldName, std::u16string_view fieldCommand,
                                 TQXTextObjType mergeObjType, TQXMergeTextOptions options) {
  OwnerObj().fieldFailed = false;
  RunMerge({.callBack = std::bind_front(&TQXDllRichText::MailMergeCallBack, this),
            .fieldName = fieldName,
            .fieldCommand = fieldCommand,
            .contentsClass = TQXMMInsertTextContentsOLE::Create,
            .mergeObjType = mergeObjType},
           options);
  if (OwnerObj().fieldFailed) throw UnansweredField("The host has failed to fill a field");
}

void TQXDllRichText::MailMergeCallBack(std::u16string_view name, TQXMMInsertTextContents& contents) {
  if (!contents.superMerge) TQXCustomRtfEdit::MailMergeCallBack(name, contents);
  if (auto* hosted = As<TQXMMInsertTextContentsOLE>(&contents)) hosted->AskHost(*this, name);
}

}  // namespace vexa
