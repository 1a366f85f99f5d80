#include "wordproc/engine/merge/field_text.h"

#include <algorithm>
#include <vector>

#include "platform/runtime/restored.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/engine/merge/template_paragraph.h"

namespace vexa {

namespace {

// The half of a link, bookmark or the like whose other half stands outside of the field, or a picture that
// waits at its place.
struct KeptObject {
  std::unique_ptr<TQXTextObj> object;
  uint32_t attr;
};

std::vector<KeptObject> TakeLoneHalves(TextSpan text) {
  std::vector<KeptObject> halves;
  for (TQXTextObj* half : LoneHalves(text)) {
    const TextPlace at = PlaceOfObject(half);
    const uint32_t attr = CharAttrIndex(at.par->CharAttr(at.pos));
    halves.push_back({half->Unlink(), attr});
  }
  return halves;
}

// Copies of the text share the old picture, which therefore stays as it is.
void TakePlacedPicture(const TQXMMInsertTextContents& contents, std::vector<KeptObject>& kept) {
  TQXTextObj* object = contents.field.currentTxtObject;
  const TextPlace at = PlaceOfObject(object);
  if (!at || contents.field.ofTemplate.kind != FieldTemplate::Kind::PlacedPicture) return;
  if (object->ObjRef()) object->SetObjRef(object->ObjRef()->CreateCopy(contents.DataCollection()))->Clear();
  object->SetWidth(0);
  object->SetHeight(0);
  const uint32_t attr = CharAttrIndex(at.par->CharAttr(at.pos));
  kept.push_back({object->Unlink(), attr});
}

// They hold the whole value: what began in the old text begins before it, and what ended there ends behind.
void PutHalvesBack(std::vector<KeptObject> halves, TQXRTFDataCursor& cursor) {
  TextPlace value = cursor.Place();
  if (!value) return;
  int behind = value.pos;
  for (const bool opening : {true, false}) {
    for (KeptObject& half : halves) {
      if (!half.object || half.object->IsEndTag() == opening) continue;
      const char16_t placeholder = !opening                    ? kClosingObjectChar
                                   : half.object->IsStartTag() ? kOpeningObjectChar
                                                               : kObjectChar;
      behind = value.par->Insert(behind, std::move(half.object), half.attr, placeholder);
    }
    if (opening) value.pos = behind;
  }
  cursor.SetPlace(value);
}

// What a switch adds to a value whose last paragraph is hidden, in a template that is not.
void ShowBehindHiddenValue(const TQXTextObj& field, TParagraph* last) {
  const TParagraph* first = field.ParentPar();
  if (first && !first->Has(paprHidden) && last && last->Has(paprHidden)) HideOnlyWords(*last);
}

void KeepParagraph(const TQXMMInsertTextContents& contents) {
  if (!contents.superMerge && contents.field.home) contents.field.home->Keep(*contents.field.startInspObject);
}

}  // namespace

void SelectOldText(TQXMMInsertTextContents& contents, TextSpan text) {
  TQXRTFDataCollectionBase& document = *contents.DataCollection();
  TQXRTFDataCursor& cursor = *document.Cursor();
  if (cursor.RTFData() != contents.field.dataBlock) {
    const Restored unasked(document.BeforeEditRTFBlock, {});
    cursor.SetRTFData(contents.field.dataBlock);
  }
  cursor.SetBlockS(text.start);
  cursor.SetBlockE(text.end);
  cursor.SetBlockReverse(false);
  cursor.SetParBlockCount(0);
  cursor.SetPlace(text.start);
}

void ClearOldFieldText(TQXMMInsertTextContents& contents) {
  TQXRTFDataCursor& cursor = *contents.DataCollection()->Cursor();
  auto [start, end] = cursor.Selection();
  if (!start || !end) return;
  cursor.HideSelection();
  const TQXTextObj* field = contents.field.startInspObject;
  TemplateParagraph* home = contents.superMerge || !field ? nullptr : contents.field.home;
  if (home && home->MakeRoom(*field)) {
    start = PlaceOfObject(field, 1);
    end = field->GetEndTag();
  }
  std::vector<KeptObject> halves = TakeLoneHalves({start, end});
  TakePlacedPicture(contents, halves);
  if (contents.field.startInspObject)
    contents.field.ofTemplate.SetGone(*contents.field.startInspObject, true);
  contents.field.currentTxtObject = nullptr;
  contents.field.currentObject = nullptr;
  cursor.SetPlace(start);
  if (start.par == end.par)
    start.par->DeleteChars(start.pos, end.pos - start.pos);
  else
    cursor.ClearTextInbetween(start.par, start.pos, end.par, end.pos, {.overrideProtection = true});
  if (home && home->StartAnew(*field)) {
    cursor.SetPlace(PlaceOfObject(field, 1));
    contents.field.mergeParPos = cursor.ActivePosInPar() - 1;
  }
  PutHalvesBack(std::move(halves), cursor);
}

void KeepTemplate(TQXMMInsertTextContents& contents) {
  KeepParagraph(contents);
  NoteTemplate(contents);
}

void NoteTemplate(TQXMMInsertTextContents& contents) {
  if (!contents.field.ofTemplate.isNoted) contents.field.ofTemplate.Note(*contents.field.startInspObject);
}

void PutFieldText(TQXMMInsertTextContents& contents, std::u16string_view text) {
  ClearOldFieldText(contents);
  TQXRTFDataCursor& cursor = *contents.DataCollection()->Cursor();
  if (text.find_first_of(u"\r\f") != text.npos) KeepParagraph(contents);
  ShowBehindHiddenValue(*contents.field.startInspObject, cursor.ActiveParagraph());
  for (TextPlace at = cursor.Place(); at;) {
    const size_t pageEnd = text.find(u'\f');
    at = at.par->InsertEx(at.pos, text.substr(0, pageEnd), contents.MergeAttr().CharAttr());
    if (pageEnd == text.npos) return cursor.SetPlace(at);
    at = {at.par->SplitAt(at.pos), 0};
    // That of a cell would be its row's, and stay with the template.
    if (!at.par->ParentRow()) at.par->SetIsNewPage(true);
    // As in text files, several in a row begin one page.
    text.remove_prefix(std::min(text.find_first_not_of(u'\f', pageEnd), text.size()));
  }
}

TQXTextObj* PutFieldObject(TQXMMInsertTextContents& contents, std::unique_ptr<TQXTextObj> object) {
  ClearOldFieldText(contents);
  TQXRTFDataCursor& cursor = *contents.DataCollection()->Cursor();
  const TextPlace at = cursor.Place();
  if (!at) return nullptr;
  TQXTextObj* put = object.get();
  cursor.SetActivePosInPar(at.par->Insert(at.pos, std::move(object), contents.MergeAttr().CharAttr()));
  return put;
}

}  // namespace vexa
