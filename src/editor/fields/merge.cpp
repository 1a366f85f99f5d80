// Mail merge: which texts are merged, in which order, and what happens round it.
#include <unordered_set>

#include "editor/editor.h"
#include "editor/objects/editor_change.h"
#include "platform/runtime/scope_exit.h"
#include "reports/formula/letter_formulas.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/object_blocks.h"
#include "wordproc/engine/base/engine_document.h"
#include "wordproc/objects/image.h"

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

// The pictures, footnotes and text boxes that a document shows. It keeps those that it has lost until it is
// cleared, so a template that is merged again and again would gather the values of all its letters.
class ShownParts {
 public:
  explicit ShownParts(TQXRTFDataCollectionBase& document) {
    document.LoopAllObj([&](TQXRTFDataBlock*, TParagraph*, TQXTextObj* object) {
      const TQXRTFDataBlock* text = object->ObjType() == qxobjFootnote
                                        ? document.Find(qxIsFootnote, qxraOnAllPages, object->Name())
                                        : QXTextObjGetDataBlock(object);
      if (text) texts_.insert(text->ID());
      // One with a name may be found, and shown, by another document.
      TQXObject* picture = As<TQXOImage>(object->ObjRef());
      if (picture && picture->FileName().empty() && picture->StreamName().empty()) pictures_.insert(picture);
    });
  }

  void ReleaseLostOnes(TQXRTFDataCollectionBase& document) {
    bool mayHaveHeldOthers = !document.CanUndo();
    while (mayHaveHeldOthers && !(pictures_.empty() && texts_.empty())) {
      ShownParts now(document);
      for (TQXObject* picture : pictures_)
        if (!now.pictures_.contains(picture) && document.VerifyQXObject(picture)) picture->Clear();
      const int count = document.Count();
      document.DeleteTexts([&](const TQXRTFDataBlock& text) {
        return texts_.contains(text.ID()) && !now.texts_.contains(text.ID());
      });
      mayHaveHeldOthers = document.Count() < count;
      *this = std::move(now);
    }
  }

 private:
  std::unordered_set<TQXObject*> pictures_;
  std::unordered_set<int> texts_;
};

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
  ShownParts before(document);
  document.RTFProps()->ValuesCome();
  for (const int id : ids) {
    if (auto* block = dynamic_cast<TQXRTFDataBlockEd*>(document.FindItemID(id))) block->MergeText(request);
    if (document.RTFEngineParams.abortMerge) break;
  }
  if (!request.readonly) CalculateLetterFormulas(document);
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
