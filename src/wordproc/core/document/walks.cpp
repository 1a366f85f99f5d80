// Visiting all paragraphs, text objects and editors of a document, and finding them by name.
#include <algorithm>
#include <unordered_set>

#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/known_fields.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/paragraph_object.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

// Calls visit(object, pos) for the objects of a paragraph while it returns true.
template <class Visit>
void ForObjectsOf(TParagraph& par, Visit visit) {
  for (int pos = 0; par.HasObjects() && pos < par.CharCount(); ++pos)
    if (TQXTextObj* object = par.GetObjectRef(pos); object && !visit(*object, pos)) return;
}

template <class Search>
TParagraph* SearchBlocks(const TQXRTFDataCollectionBase& document, const TQXRTFDataBlock* startWith,
                         Search search) {
  if (TParagraph* found = startWith ? search(*startWith) : nullptr) return found;
  for (const auto& block : document.Blocks())
    if (TParagraph* found = block.get() != startWith ? search(*block) : nullptr) return found;
  return nullptr;
}

class EditorWalk {
 public:
  EditorWalk(const TQXOnLoopInplaceEditorCallback& callback, const InplaceEditorLoop& loop, const bool& abort)
      : callback_(callback), loop_(loop), abort_(abort) {}
  int Count() const { return count_; }

  void VisitTree(TParagraph* root) {
    const bool children = loop_.modes.Has(qxParAndChildren);
    for (TParagraph* par = root; par && !abort_; par = children ? par->NextWithin(root) : nullptr)
      Visit(*par);
  }

  void Visit(TParagraph& par) {
    for (int i = 0; loop_.parInplace && i < par.ParagraphObjCount(); ++i)
      Offer(dynamic_cast<TQuorileInplaceEditorAbstractBase*>(par.ParagraphObjGet(i)), par, nullptr, -1);
    if (!loop_.objInplace) return;
    ForObjectsOf(par, [&](TQXTextObj& object, int pos) {
      if (Offer(object.InplaceEditor(), par, &object, pos)) ++count_;
      return !abort_;
    });
  }

 private:
  bool Offer(TQuorileInplaceEditorAbstractBase* editor, TParagraph& par, TQXTextObj* object, int pos) {
    if (!editor || (loop_.modes.Has(qxUseGroupFilter) && editor->group != loop_.groupFilter)) return false;
    if (loop_.modes.Has(qxOnlyIfChecked) && !editor->IsChecked()) return false;
    callback_(par.RTFData(), &par, object, pos, editor);
    return true;
  }

  const TQXOnLoopInplaceEditorCallback& callback_;
  const InplaceEditorLoop& loop_;
  const bool& abort_;
  int count_ = 0;
};

}  // namespace

void TQXRTFDataCollectionBase::LoopAllPar(const TQXOnLoopAllParCallback& callback,
                                          TQXRTFDataBlock* onlyFrom) {
  bool& abort = RTFEngineParams.abortLoop;
  abort = false;
  const auto walk = [&](TQXRTFDataBlock* block) {
    for (TParagraph* par = block->_FirstPar(); par; par = par->Next()) {
      callback(block, par);
      if (abort) return;
    }
  };
  if (onlyFrom) {
    if (IndexOf(onlyFrom) >= 0) walk(onlyFrom);
    return;
  }
  for (int index = Count() - 1; index >= 0 && !abort; index = std::min(index, Count()) - 1)
    walk(Items(index));
}

int TQXRTFDataCollectionBase::LoopAllObj(const TQXOnLoopAllObjCallback& callback, TQXRTFDataBlock* onlyFrom) {
  int count = 0;
  const auto visit = [&](TQXRTFDataBlock* block, TParagraph* par) {
    ForObjectsOf(*par, [&](TQXTextObj& object, int) {
      callback(block, par, &object);
      ++count;
      return !RTFEngineParams.abortLoop;
    });
  };
  LoopAllPar(visit, onlyFrom);
  return count;
}

int TQXRTFDataCollectionBase::LoopAllInplaceEditor(const TQXOnLoopInplaceEditorCallback& callback,
                                                   const InplaceEditorLoop& loop) {
  RTFEngineParams.abortLoop = false;
  EditorWalk walk(callback, loop, RTFEngineParams.abortLoop);
  if (!loop.onlyFromParagraph) {
    LoopAllPar([&](TQXRTFDataBlock*, TParagraph* par) { walk.Visit(*par); }, loop.onlyFromDataBlock);
  } else if (!loop.modes.Has(qxInThisColumn)) {
    walk.VisitTree(loop.onlyFromParagraph);
  } else if (const TParagraph* cell = loop.onlyFromParagraph->Cell()) {
    const int column = cell->ColNr();
    for (const TParagraph* row = cell->ParentTable()->RowFirst(); row; row = row->NextPar())
      walk.VisitTree(row->Cols(column));
  }
  return walk.Count();
}

TParagraph* TQXRTFDataCollectionBase::FindParByName(std::u16string_view name, TQXRTFDataBlock* startWith,
                                                    const ParagraphFilter& filter) const {
  return SearchBlocks(*this, startWith,
                      [&](const TQXRTFDataBlock& block) { return block.FindParByNameEx(name, filter); });
}

TParagraph* TQXRTFDataCollectionBase::FindTableByName(std::u16string_view name,
                                                      TQXRTFDataBlock* startWith) const {
  return FindParByName(name, startWith, {.types = {qxIsTable}});
}

TParagraph* TQXRTFDataCollectionBase::FindParWithText(std::u16string_view text,
                                                      TQXRTFDataBlock* startWith) const {
  return SearchBlocks(*this, startWith,
                      [&](const TQXRTFDataBlock& block) { return block.FindParWithText(text); });
}

void TQXRTFDataCollectionBase::ListNamesAndCommands(TQXGetCellCommandNamesModes modes,
                                                    TStringList& list) const {
  std::unordered_set<std::u16string> listed;
  for (int i = 0; i < list.Count(); ++i) listed.insert(FoldAscii(list.Line(i)));
  const auto add = [&](TQXGetCellCommandNamesMode mode, std::u16string_view text) {
    if (modes.Has(mode) && !text.empty() && listed.insert(FoldAscii(text)).second) list.Add(text);
  };
  for (TParagraph* par = FirstPar(); par; par = par->GlobalNext()) {
    add(par->ParagraphType() == qxIsTable ? qxListTableNames : qxListParNames, par->Name());
    add(qxListParCalcNames, Trim(par->QXATName()));
    add(qxListParCaptions, Trim(par->QXATCaption()));
    add(qxListParCommands, Trim(par->AGetDefStringProp(attr::PAR_COMMAND, {})));
    ForObjectsOf(*par, [&](const TQXTextObj& object, int) {
      if (object.ObjType() != qxobjTextObject) return true;
      if (!HasTrait(object.Name(), FieldTrait::BuiltIn)) add(qxListTxtObjectNames, object.Name());
      add(qxListTxtObjectCommands, object.Source());
      return true;
    });
  }
}

void TQXRTFDataCollectionBase::UpdateObjWidths(TQXObject* object, TQXTextObjModes modes) {
  if (!object) return;
  const TQXSize size = object->GetContentsWH(false);
  for (TParagraph* par = FirstPar(); par; par = par->GlobalNext()) {
    ForObjectsOf(*par, [&](TQXTextObj& shower, int) {
      if (shower.ObjRef() != object || (!modes.Empty() && !shower.Mode().HasAny(modes))) return true;
      object->SetWidthTW(size.cx);
      object->SetHeightTW(size.cy);
      shower.SetMode(shower.Mode() - modes);
      shower.SetWidth(size.cx);
      shower.SetHeight(size.cy);
      par->MarkStale();
      return true;
    });
  }
}

}  // namespace vexa
