// The mail merge of a host's editor.
#include "host/editor/host_editor.h"
#include "host/link/log.h"
#include "host/reports/field_contents.h"

namespace vexa {
namespace {

// What goes wrong is logged, but for lack of memory: fields would keep what the last record has put there,
// and a letter would tell one customer of another.
template <class Work>
void Merging(std::u16string_view prefix, Work work) {
  try {
    work();
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::exception& error) {
    LogException(prefix, error);
  }
}

}  // namespace

void TQXDllRichText::MergeTextEx(std::u16string_view fieldName, std::u16string_view fieldCommand,
                                 TQXTextObjType mergeObjType, TQXMergeTextOptions options) {
  OwnerObj().fieldFailed = false;
  Merging(u"Exception during mailmerge = ", [&] {
    RunMerge({.callBack = std::bind_front(&TQXDllRichText::MailMergeCallBack, this),
              .fieldName = fieldName,
              .fieldCommand = fieldCommand,
              .contentsClass = TQXMMInsertTextContentsOLE::Create,
              .mergeObjType = mergeObjType},
             options);
  });
  if (OwnerObj().fieldFailed) throw Error("The host has failed to fill a field");
}

void TQXDllRichText::MailMergeCallBack(std::u16string_view name, TQXMMInsertTextContents& contents) {
  Merging(u"Exception MailMergeCallBack = ", [&] {
    if (!contents.superMerge) TQXCustomRtfEdit::MailMergeCallBack(name, contents);
    if (auto* hosted = As<TQXMMInsertTextContentsOLE>(&contents)) hosted->AskHost(*this, name);
  });
}

}  // namespace vexa
