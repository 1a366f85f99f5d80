// Mail merge: which texts are merged, in which order, and what happens round it.
#include "editor/editor.h"
#include "editor/fields/shown_parts.h"
#include "editor/objects/editor_change.h"
#include "platform/runtime/scope_exit.h"
#include "reports/formula/letter_formulas.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/engine/base/engine_document.h"

namespace vexa {

namespace {

// Bodies first. Values may bring texts of their own, so these are named by their numbers.
std::vector<int> TextsToMerge(const TQXRTFDataCollectionBase& document) {
  constexpr TQXPagePropertyKinds kNoOtherText{qxIsBody, qxIsDeleted, qxIsLoadedBody};
  std::vector<int> ids;
  for (const auto& block : document.Blocks())
    if (block->Kind() == qxIsBody) ids.push_back(block->ID());
  for (const auto& block : document.Blocks())
    if (!kNoOtherText.Has(block->Kind()) && !block->Empty()) ids.push_back(block->ID());
  return ids;
}

}  // namespace

void EditorFields::MailMergeCallBack(std::u16string_view inspname, TQXMMInsertTextContents& contents) {
  if (InternalOnMailMergeGetText) InternalOnMailMergeGetText(inspname, contents);
  if (OnMailMergeGetText) OnMailMergeGetText(inspname, contents);
}

void EditorFields::MergeBlocks(const std::vector<int>& ids, MergeRequest request) {
  Document& document = *RTFData();
  const std::u16string name(request.fieldName), command(request.fieldCommand);  // they may be a field's own
  request.fieldName = name;
  request.fieldCommand = command;
  request.sender = &Self();
  if (!request.callBack) request.callBack = std::bind_front(&EditorFields::MailMergeCallBack, this);
  document.RTFEngineParams.abortMerge = false;
  document.SetWorkRTFEngine(Memo());
  // The records of earlier changes would put back paragraphs that are no longer there.
  const DocumentUndo& history = document.UndoState();
  if (!request.readonly && history.Recording() && history.Level() == 0) document.UndoClear();

  const ScopeExit reformat([&] {
    if (!request.readonly) DelayedReformat(false);
  });
  const UndoOff unrecorded(document);
  const ProtectionOff unprotected(Memo());
  document.RTFProps()->FreeUnseenObjects();  // those of the letters before
  ShownParts before(document);
  document.RTFProps()->ValuesCome();
  int mergedFields = 0;
  for (const int id : ids) {
    if (auto* block = dynamic_cast<TQXRTFDataBlockEd*>(document.FindItemID(id))) {
      block->MergeText(request);
      if (document.Verify(block)) mergedFields += block->mergeFieldCount;
    }
    if (document.RTFEngineParams.abortMerge) break;
  }
  if (!request.readonly) CalculateLetterFormulas(document, mergedFields);
  before.ReleaseLostOnes(document);
  if (!document.CanUndo()) document.RTFProps()->ValuesHaveCome(document);
}

void EditorFields::RunMerge(MergeRequest request, TQXMergeTextOptions options) {
  request.readonly = request.readonly || doMergeEnumFields_;
  request.options = options;
  if (Readonly() && !request.readonly) return;
  const Restored merging(inMergeText_, inMergeText_ + 1);
  const KeptSelection kept(*TextCursor());
  if (!options.Has(qxDontCallChanging)) SaveChanging();
  MergeBlocks(options.Has(qxmergeAllTexts)
                  ? TextsToMerge(*RTFData())
                  : std::vector{(DisplayedText() ? DisplayedText() : BodyText())->ID()},
              std::move(request));
}

void EditorFields::MergeTextEx(std::u16string_view fieldName, std::u16string_view fieldCommand,
                               TQXTextObjType mergeObjType, TQXMergeTextOptions options) {
  RunMerge({.fieldName = fieldName, .fieldCommand = fieldCommand, .mergeObjType = mergeObjType}, options);
}

void EditorFields::MergeText(std::u16string_view fieldName, bool allTexts) {
  MergeText(fieldName, std::u16string_view(), allTexts);
}

void EditorFields::MergeText(std::u16string_view fieldName, std::u16string_view fieldCommand, bool allTexts) {
  TQXMergeTextOptions options;
  options.Put(qxmergeAllTexts, allTexts);
  MergeTextEx(fieldName, fieldCommand, qxobjMergeField, options);
}

void EditorFields::MergeActiveText(std::u16string_view fieldName) {
  if (Readonly() || !CursorOnText()) return;
  SaveChanging();
  MergeBlocks({CursorOnText()->ID()}, {.fieldName = fieldName});
}

void EditorFields::MergeEnumFields(std::u16string_view fieldName, bool allTexts) {
  const Restored enumerating(doMergeEnumFields_, true);
  TQXMergeTextOptions options{qxDontCallChanging};
  options.Put(qxmergeAllTexts, allTexts);
  MergeTextEx(fieldName, {}, qxobjMergeField, options);
  HideSelection();
}

}  // namespace vexa
