// Inserting, reading, selecting and deleting merge fields and edit fields.
#include "editor/editor.h"
#include "editor/objects/editor_change.h"
#include "editor/text/pair_text.h"

namespace vexa {

namespace {

bool IsFieldHalf(const TQXTextObj* object) {
  return object && object->ObjType() == qxobjMergeField;
}

}  // namespace

// Leaves the cursor behind the display text.
TQXTextObj* EditorFields::PutField(std::u16string_view name, std::u16string_view displayText,
                                   std::u16string_view command, TQXInputCodeOptions options) {
  TextCursor()->TypeLikeSelection();
  options.Add(qxinpPlaceCursorAfterStart);
  TQXTextObj* field = PutPair(qxobjMergeField, name, command, options);
  if (!field) return nullptr;
  field->SetParams(displayText);
  if (const std::u16string typed = PairText(displayText); !typed.empty()) InputStringW(typed);
  return field;
}

TQXTextObj* EditorFields::InputMergeField(std::u16string_view fieldName, std::u16string_view displayText,
                                          std::u16string_view command, int format, char16_t displayChar) {
  return Inserted([&] {
    // A display text takes the place of the selected one.
    const TQXInputCodeOption forSelection =
        displayText.empty() ? qxinpWrapSelectedText : qxinpDeleteSelectedText;
    TQXTextObj* field = PutField(fieldName, displayText, command, {forSelection});
    if (!field) return field;
    field->SetIParam(format);
    field->SetCParam(displayChar);
    if (const TextSpan whole = SpanOfPair(field, true)) TextCursor()->SetPlace(whole.end);
    return field;
  });
}

TQXTextObj* EditorFields::InputEditField(std::u16string_view fieldName, std::u16string_view displayText,
                                         bool placeCaret, std::u16string_view command, int format) {
  return Inserted([&] {
    TQXTextObj* field = PutField(fieldName, displayText, command, {});
    const TextSpan whole = SpanOfPair(field, true);
    if (!whole) return field;
    field->SetIParam(format);
    field->SetCParam(kEditFieldStartChar);
    field->Include(qxobjWithinEditable);
    ObjectAt(whole.end, -1)->Include(qxobjWithinEditable);
    if (!placeCaret) TextCursor()->SetPlace(whole.end);
    return field;
  });
}

bool EditorFields::DeleteFieldAtCP() {
  const TextSpan span = SpanOfPair(FieldAtCP(false), true);
  if (!span || Readonly()) return false;
  {
    const EditorChange change(*this);
    HideSelection();
    TextCursor()->SetPlace(span.start);
    if (!TextCursor()->ClearTextInbetween(span.start.par, span.start.pos, span.end.par, span.end.pos,
                                          {.withUndo = change.WithUndo(), .overrideProtection = true}))
      return false;
  }
  FinishChange();
  return true;
}

TQXTextObj* EditorFields::FieldNamed(std::u16string_view name) const {
  return ObjectAt(CodeLocate(name, qxobjMergeField, {qxobjIsOpening}, {qxGlobalSearch, qxCompareName}));
}

std::u16string EditorFields::FieldReadText(std::u16string_view fieldName) const {
  const TQXTextObj* field = FieldNamed(fieldName);
  return field ? field->EmbeddedText() : u"";
}

bool EditorFields::FieldExists(std::u16string_view fieldName) const {
  return FieldNamed(fieldName) != nullptr;
}

void EditorFields::FieldGetNames(TStringList& list, bool fromAllBlocks) const {
  list.Clear();
  for (const TQXTextObj* half : ObjectsOfType(qxobjMergeField, fromAllBlocks))
    if (half->IsStartTag() && !half->Name().empty()) list.Add(half->Name());
}

void EditorFields::FieldGetList(TQXTextObjList& list, bool fromAllBlocks,
                                std::u16string_view nameStartWith) const {
  list.Clear();
  for (TQXTextObj* half : ObjectsOfType(qxobjMergeField, fromAllBlocks))
    if (half->IsStartTag() && half->Name().starts_with(nameStartWith)) list.Add(half);
}

TQXTextObj* EditorFields::FieldGetInPar(TextPlace place) const {
  if (place.pos < 0) return nullptr;
  return IsFieldHalf(ObjectAt(place)) ? ObjectAt(place) : CodeInsideOf(place, qxobjMergeField);
}

std::u16string EditorFields::FieldGetNameInPar(TextPlace place) const {
  const TQXTextObj* field = FieldGetInPar(place);
  return field ? field->Name() : u"";
}

TQXTextObj* EditorFields::FieldAtCP(bool onlyInside) const {
  if (!Memo()->HasData()) return nullptr;
  const TextPlace caret = TextCursor()->Place();
  if (TQXTextObj* here = ObjectAt(caret); !onlyInside && IsFieldHalf(here))
    return here->IsEndTag() ? here->StartTag() : here;
  const TQXTextObj* before = ObjectAt(caret, -1);
  return IsFieldHalf(before) && before->IsEndTag() ? nullptr : CodeInsideOf(qxobjMergeField);
}

std::u16string EditorFields::CurrentEditField() const {
  const TQXTextObj* field = FieldAtCP(false);
  return field ? field->Name() : u"";
}

bool EditorFields::SelectFieldAtCP(FieldSelection how) {
  if (inSelectFieldAtCP_) return false;
  const Restored selecting(inSelectFieldAtCP_, true);
  const TQXTextObj* field = FieldAtCP(false);
  const TextSpan span = SpanOfPair(field, how.includingTags);
  if (!span) return false;
  if (how.placeCursorBetweenTags) TextCursor()->SetPlace(PlaceOfObject(field, 1));
  SelectSpan(*TextCursor(), span);
  if (how.placeCursorBetweenTags) ShowCursor();
  Invalidate();
  return true;
}

}  // namespace vexa
