// The mail merge of one text block: TQXRTFDataBlockEd::MergeText offers each field to a handler and puts the
// answer between the field's two objects.
//
// The extra lines of a field's opening object steer it:
//
//   ?other=null  ?other#"x"    conditions on other fields; the field is filled when all hold, and else
//                              shows what the template has there
//   +spc +tab +nl +cr +ff      a character behind a value; with "-" in place of "+", for an empty field;
//                              with "/" at the end, before the value
//   \b"text"  \f"text"         a text before and behind a value
//   \r"text"  -"text"          a text in place of any value, and of an empty one
//   \remove \setattr \keepattr \autosetattr     options of the insertion
//   \loadimage \loadtext       the value is the name of a file; the host is asked first where a value of an
//                              earlier merge has brought the field
#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "wordproc/engine/merge/merge_contents.h"

namespace vexa {

enum TQXMergeTextOption : uint8_t {
  qxmergeAllTexts,      // for the editor
  qxrequireMergeFlag,   // only fields with qxobjUseForMailmerge
  qxDontCallChanging,   // for the editor
  qxDontUseTextCursor,  // a selection is not hidden first
};
using TQXMergeTextOptions = Set<TQXMergeTextOption>;

using TQXMailMergeGetTextEvent =
    std::function<void(std::u16string_view inspname, TQXMMInsertTextContents& contents)>;
using TQXMailMergeUseFieldCallback = std::function<bool(std::u16string_view fieldName)>;
using TQXMMInsertTextContentsClass =
    std::function<std::unique_ptr<TQXMMInsertTextContents>(TQXRTFDataCollectionBase& document)>;

struct MergeRequest {
  TQXMailMergeGetTextEvent callBack = {};  // asked after the OnMailMergeGetText of the class registry
  TObject* sender = nullptr;               // for that one
  bool readonly = false;                   // the fields are only offered
  std::u16string_view fieldName = {}, fieldCommand = {};  // patterns; an empty one matches all
  TParagraph* startPar = nullptr;
  TParagraph* lastPar = nullptr;  // with its children when it is the first one too
  TQXMMInsertTextContentsClass contentsClass = {};
  TQXTextObjType mergeObjType = qxobjMergeField;
  TQXMergeTextOptions options = {};
  TQXMailMergeUseFieldCallback checkField = {};
};

// Whether the value is, or is not, a quoted text, "null", "zero" or "defined".
bool QXMailMergeTestCondition(std::u16string_view word, bool equals, const TQXMMInsertTextContents& contents);

// Acts on the switches of a field, before its value is placed and after. True would count as a value.
bool QXMailMergeFieldSwitches(TQXRTFDataBlock& block, bool afterValue, TQXMMInsertTextContents& contents,
                              TQXRTFDataCursor& cursor);
inline decltype(&QXMailMergeFieldSwitches) QXMailMergeFieldSwitchHook = &QXMailMergeFieldSwitches;

}  // namespace vexa
