// The mail merge of a host's editor.
#include "host/editor/host_editor.h"
#include "host/link/log.h"
#include "host/reports/field_contents.h"

namespace vexa {

void TQXDllRichText::MergeTextEx(std::u16string_view fieldName, std::u16string_view fieldCommand,
                                 TQXTextObjType mergeObjType, TQXMergeTextOptions options) {
  Logged(u"Exception during mailmerge = ", [&] {
    RunMerge({.callBack = std::bind_front(&TQXDllRichText::MailMergeCallBack, this),
              .fieldName = fieldName,
              .fieldCommand = fieldCommand,
              .contentsClass = TQXMMInsertTextContentsOLE::Create,
              .mergeObjType = mergeObjType},
             options);
  });
}

void TQXDllRichText::MailMergeCallBack(std::u16string_view name, TQXMMInsertTextContents& contents) {
  Logged(u"Exception MailMergeCallBack = ", [&] {
    if (!contents.superMerge) TQXCustomRtfEdit::MailMergeCallBack(name, contents);
    if (auto* hosted = As<TQXMMInsertTextContentsOLE>(&contents)) hosted->AskHost(*this, name);
  });
}

}  // namespace vexa
