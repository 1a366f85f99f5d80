#include "editor/objects/editor_change.h"

#include "wordproc/core/paragraph/place_edits.h"
#include "wordproc/core/undo/undo_stack.h"

namespace vexa {

namespace {

// Else a record of the same paragraph would join two steps, as it does for typing.
void EndUndoStep(TQXRTFDataCollectionBase& document) {
  if (!document.UndoStack()->InGroup()) document.AlwaysNewUndolevel();
}

}  // namespace

const TQXTextObj* PartnerOf(const TQXTextObj& half) {
  return half.IsStartTag() ? half.EndTag() : half.StartTag();
}

EditorChange::EditorChange(EditorOptions& editor, Protection protection)
    : document_(*editor.RTFData()),
      withUndo_(editor.Has(qxActivateUndo)),
      unprotected_(protection == Protection::Lifted ? editor.Memo() : nullptr),
      inserting_(editor.TextCursor()->switches.inserting, true),
      recording_(editor.ActiveText(), withUndo_) {
  if (!withUndo_) return;
  EndUndoStep(document_);
  document_.StartUndolevel();
}

EditorChange::~EditorChange() {
  if (!withUndo_) return;
  document_.EndUndolevel();
  EndUndoStep(document_);
}

void EditorChange::Save(TParagraph* par, TQXUndoType type, TQXUndoKind kind) const {
  if (withUndo_) document_.UndoBufferSaveTo(par, type, kind);
}

void EditorChange::RemoveObject(const TQXTextObj* object) const {
  const TextPlace place = PlaceOfObject(object);
  if (!place) return;
  TQXRTFDataCursor& cursor = *document_.Cursor();
  const TextPlace caret = cursor.Place();
  const BlockRecording recording(place.par->RTFData(), withUndo_);
  place.par->DeleteChars(place.pos, 1);
  if (caret.par == place.par && caret.pos > place.pos) cursor.SetActivePosInPar(caret.pos - 1);
}

void EditorChange::RemoveObjects(const std::unordered_set<const TQXTextObj*>& objects) const {
  std::unordered_set<TParagraph*> paragraphs;
  for (const TQXTextObj* object : objects)
    if (object && object->ParentPar()) paragraphs.insert(object->ParentPar());
  for (TParagraph* par : paragraphs) {
    Save(par, qxuReplaceParText, qxutDeleteText);
    for (int pos = 0; pos < par->CharCount(); ++pos)
      if (par->IsCharObject(pos) && objects.contains(par->GetObjectRef(pos)))
        par->AddFlagAttr(pos, pos + 1, kCharDeleteMark);
    par->DeleteMarkedChar();
  }
}

void EditorChange::RemovePartnersOutside(TextSpan span, Halves which) const {
  for (const TQXTextObj* half : LoneHalves(span)) {
    RemoveObject(PartnerOf(*half));
    if (which.ownHalvesToo) RemoveObject(half);
  }
}

void EditorChange::RemovePairsLeaving(TParagraph& part, const TParagraph& whole) const {
  for (const TQXTextObj* half : LoneHalves(SubtreeSpan(part))) {
    const TQXTextObj* partner = PartnerOf(*half);
    if (!partner || !whole.Contains(partner->ParentPar())) continue;
    RemoveObject(partner);
    RemoveObject(half);
  }
}

void EditorChange::RemoveParagraph(TParagraph& par) const {
  const BlockRecording recording(par.RTFData(), withUndo_);
  RemovePartnersOutside(SubtreeSpan(par));
  LeavePlace(par);
  if (!par.ParentPar() && !par.PrevPar() && !par.NextPar())
    Save(par.AppendParagraphAsNext(true), qxuDeletePar);
  par.DeleteParagraph();
}

KeptSelection::KeptSelection(TQXRTFDataCursor& cursor)
    : cursor_(cursor),
      caret_(cursor, cursor.Place()),
      start_(cursor, cursor.Selection().start),
      end_(cursor, cursor.Selection().end) {
  cursor.HideSelection();
}

KeptSelection::~KeptSelection() noexcept(false) {
  atEnd_.Do([&] { BringBack(); });
}

void KeptSelection::BringBack() const {
  cursor_.HideSelection();
  const TextPlace caret = caret_.Place();
  if (!caret) return;
  cursor_.SetRTFData(caret.par->RTFData());
  if (cursor_.RTFData() != caret.par->RTFData()) return;
  if (const TextSpan span{start_.Place(), end_.Place()}; span && !span.Empty()) SelectSpan(cursor_, span);
  cursor_.SetPlace(caret);
}

bool SelectSpan(TQXRTFDataCursor& cursor, TextSpan span) {
  cursor.HideSelection();
  cursor.SelectFromHere(span.start.par, span.start.pos);
  const bool selected = cursor.SelectToHere(span.end.par, span.end.pos, {.noAutoSelExtension = true});
  cursor.SetSelectText(false);
  return selected;
}

TextSpan SpanOfPair(const TQXTextObj* opening, bool includingTags) {
  const TextPlace start = PlaceOfObject(opening);
  const TextPlace end = start ? opening->GetEndTag(start) : TextPlace{};
  if (!end) return {};
  return {{start.par, start.pos + !includingTags}, {end.par, end.pos + includingTags}};
}

TextSpan RoundMergeField(TextSpan text) {
  const TQXTextObj* before = ObjectAt(text.start, -1);
  if (!IsStartTag(before) || before->ObjType() != qxobjMergeField) return text;
  const TextSpan field = SpanOfPair(before, true);
  return field && field.end == TextPlace{text.end.par, text.end.pos + 1} ? RoundMergeField(field) : text;
}

TextPlace PlaceInText(TextPlace place) {
  while (place && place.par->IsTable() && place.par->HasChildren()) place = {place.par->ChildPar(), 0};
  if (!place || !place.par->IsTable()) return InsideText(place);
  // A table without rows, or a row without cells, has no place for text.
  for (TParagraph* par = place.par; par; par = par->Next())
    if (!par->IsTable()) return {par, 0};
  for (TParagraph* par = place.par; par; par = par->Prev())
    if (!par->IsTable()) return {par, par->CharCount()};
  return InsideText(place);
}

}  // namespace vexa
