// Which object is meant, its place, its partner and its end.
#include "host/textobject/object_interface.h"

#include "editor/editor.h"
#include "host/link/log.h"
#include "host/paragraph/tree_edits.h"
#include "platform/properties/string_list.h"
#include "wordproc/core/textobjects/field_around_result.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

bool MoveCursorBefore(const TQXTextObj* object) {
  return object && object->ParentPar() && object->DataCollection()->Cursor()->MoveTo(object);
}

}  // namespace

// MakeEndTag joins objects that do not count as used in pairs, so that their partner is found from one side
// only.
TQXTextObj* OpeningOf(TQXTextObj& object) {
  return object.Has(qxobjIsOpening) ? &object : object.StartTag();
}

TQXTextObj* TQXCurrObjInterface::GetObj() const {
  if (binding_ == Binding::Selected) return editor_->SelectedObject();
  TQXTextObj* bound = ThisObj();
  if (binding_ == Binding::Dynamic) return bound;
  // The editor may have deleted it with undo, or show another document by now.
  if (bound && TextObjectOfReference(ReferenceOf(bound), editor_->RTFData())) return bound;
  TQXTextObj* atCursor = editor_->CPObj();
  return atCursor && atCursor->Has(qxobjIsClosing) ? atCursor->StartTag() : atCursor;
}

TQXRTFDataCollectionBase* TQXCurrObjInterface::EditedDocument() const {
  if (const TQXTextObj* object = ThisObj()) return object->DataCollection();
  return editor_ ? editor_->RTFData() : nullptr;
}

TQXRTFDataBlock* TQXCurrObjInterface::EditedText() const {
  const TQXTextObj* object = GetObj();
  return object && object->ParentPar() ? object->ParentPar()->RTFData() : nullptr;
}

void TQXCurrObjInterface::RecordText() const {
  if (!EditedText() || !RecordsHostEdits(*EditedText()->DataCollection())) return;
  const TQXTextObj* object = GetObj();
  TParagraph* par = object->ParentPar();
  const TQXTextObj* other = object->IsStartTag() ? object->EndTag() : object->StartTag();
  TParagraph* last = other ? other->ParentPar() : par;
  if (last) RecordChange(*par, *last);
}

void TQXCurrObjInterface::SetThisObj(TQXTextObj* object) {
  thisObj_ = object;
  if (object) lastDocument_ = object->DataCollection();
}

void TQXCurrObjInterface::Remove(bool keepMarkedCharacters) {
  TQXTextObj* object = GetObj();
  if (!object) return;
  RequireIdle(object->DataCollection());
  NoteEdit(object->DataCollection());
  if (!keepMarkedCharacters && IsFieldAroundResult(*object)) object->SetEmbeddedText({});
  SetThisObj(nullptr);
  TQXTextObj* opening = object->StartTag();
  TQXTextObj* closing = object->EndTag();
  const bool pair = opening && closing && opening != closing;
  TParagraph* holders[2] = {};
  int count = 0;
  for (TQXTextObj* half : {pair ? opening : object, pair ? closing : nullptr}) {
    if (!half) continue;
    holders[count++] = half->ParentPar();
    half->Unlink();
  }
  for (TParagraph* par : holders)
    if (par && !keepMarkedCharacters) par->DeleteMarkedChar();
}

Status TQXCurrObjInterface::DeleteObj() {
  return Edit([&] { Remove(false); });
}

Status TQXCurrObjInterface::GetPtr(int64_t* object) {
  return Read(object, [&] { return ReferenceOf(GetObj()); });
}

Status TQXCurrObjInterface::SetPtr(int64_t object, WordBool* done) {
  return Read(done, [&] {
    if (binding_ != Binding::Dynamic) return false;
    TQXTextObj* named = TextObjectOfReference(object, editor_ ? editor_->RTFData() : lastDocument_);
    if (named) SetThisObj(named);
    return named != nullptr;
  });
}

Status TQXCurrObjInterface::MakeEndTag(int64_t object, WordBool* done) {
  return Edit(done, [&](TQXTextObj& opening) {
    TQXTextObj* closing = TextObjectOfReference(object, opening.DataCollection());
    if (!closing || closing == &opening) return false;
    closing->Include(qxobjIsClosing);
    closing->Exclude(qxobjIsOpening);
    opening.Include(qxobjIsOpening);
    opening.Exclude(qxobjIsClosing);
    closing->SetTag(opening.NewTag());
    return true;
  });
}

Status TQXCurrObjInterface::GetParentParPtr(int64_t* paragraph) {
  return Read(paragraph, [](TQXTextObj& object) { return ReferenceOf(object.ParentPar()); });
}

Status TQXCurrObjInterface::GetParentParPos(int32_t* pos) {
  return Read(pos, [](TQXTextObj& object) { return object.ParentPosInPar(); });
}

Status TQXCurrObjInterface::MoveCursor(int32_t mode) {
  return Move([&] {
    TQXTextObj* object = GetObj();
    if (!object || !object->ParentPar()) return;
    const TQXTextObj* target = nullptr;
    if (mode == kBeforeObject || mode == kBehindObject) target = object;
    if (mode == kBeforeOpening || mode == kBehindOpening) target = OpeningOf(*object);
    if (mode == kBeforeClosing || mode == kBehindClosing) target = object->EndTag();
    TQXRTFDataCursor& cursor = *object->DataCollection()->Cursor();
    const bool behind = mode % 2 == 1;
    if (MoveCursorBefore(target) && behind) cursor.CPMoveNext();
    cursor.GetCharAttr();
  });
}

Status TQXCurrObjInterface::Select(int32_t mode) {
  return Read([&](TQXTextObj& object) {
    if (!object.ParentPar()) return;
    if (mode == kWholeObject) {
      TQXRTFDataCursor& cursor = *object.DataCollection()->Cursor();
      cursor.SetRTFData(object.ParentPar()->RTFData());  // a selection lies in the cursor's text
      cursor.SetSelectedObject(&object);
    }
    if (const TQXTextObj* opening = OpeningOf(object);
        opening && (mode == kTextOfPair || mode == kTextWithPair))
      opening->SelectEmbeddedText(mode == kTextWithPair);
  });
}

Status TQXCurrObjInterface::MoveToPage(int64_t /*unused1*/, int64_t /*unused2*/, int64_t /*unused3*/,
                                       WordBool* moved) {
  return Read(moved, [&] { return false; });
}

Status TQXCurrObjInterface::ShowHint() {
  return Read([&] { LogAndDebug(u"ShowHint is not available in non visual mode"); });
}

Status TQXCurrObjInterface::ObjCommand(int32_t id, int32_t number, WideArgument text, WordBool* result) {
  if (id == kSetExtraLines || id == kDeleteLater)
    return Edit(result, [&](TQXTextObj& object) {
      TQXTextObj* opening = OpeningOf(object);
      NoteEdit(object.DataCollection());
      if (id == kDeleteLater)
        Remove(true);
      else
        (opening ? *opening : object).MakeExtra()->SetText(WideView(text));
      return false;
    });
  if (id >= kCursorToObject && id <= kCursorToClosing)
    return Move(result, [&] {
      TQXTextObj* object = GetObj();
      return object && MoveCursorBefore(id == kCursorToObject    ? object
                                        : id == kCursorToOpening ? OpeningOf(*object)
                                                                 : object->EndTag());
    });
  return Read(result, [&](TQXTextObj& object) {
    if (id != kCompress) return false;
    NoteEdit(object.DataCollection());
    if (object.ObjRef()) object.ObjRef()->CompressOnTheFly(WideView(text), number != 0);
    return false;
  });
}

}  // namespace vexa
