// Single objects that the engine knows by their type and name: footnotes, text boxes, text fields and
// in-place editors.
#include "editor/editor.h"
#include "editor/objects/editor_change.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/contents.h"
#include "wordproc/core/paragraph/paragraph_object.h"
#include "wordproc/core/textobjects/object_blocks.h"
#include "wordproc/core/textobjects/object_env.h"

namespace vexa {

namespace {

// Replaces what the list held, unlike GetCodeTags, which adds to it.
void ListObjects(TQXTextObjList& list, const std::vector<TQXTextObj*>& objects) {
  list.Clear();
  for (TQXTextObj* object : objects) list.Add(object);
}

}  // namespace

// ---- Footnotes

TQXTextObj* EditorObjects::InputFootnote(std::u16string_view initText, TQXInputFootnoteModes mode) {
  return InsertedSingle([&] { return Memo()->InputFootnote(initText, mode); });
}

// The text is kept as the source of the object and the mark as its parameters. A mark of 0 leaves
// the parameters alone.
TQXTextObj* EditorObjects::FootNoteInsert(std::u16string_view text, char16_t mark) {
  return InsertedSingle([&] {
    TQXTextObj* note = PutSingle(qxobjFootnote, {}, text);
    if (note && mark) note->SetParams({&mark, 1});
    return note;
  });
}

TQXTextObj* EditorObjects::FootNoteAtCP() const {
  TQXTextObj* object = TextCursor()->ObjAtCP();
  return object && object->ObjType() == qxobjFootnote ? object : nullptr;
}

// Forward, the search begins one position behind the caret, so that a note at which the caret
// already stands is not found again and repeated calls advance. When there is no further note the
// caret stays and the answer is false.
bool EditorObjects::FindFootnote(bool back) {
  const auto isNote = [](const TQXTextObj& object, TextPlace) { return object.ObjType() == qxobjFootnote; };
  const TextPlace caret = TextCursor()->Place();
  const TextPlace found =
      back ? FindObjectBefore(caret, isNote) : FindObjectFrom({caret.par, caret.pos + 1}, false, isNote);
  return found && TextCursor()->MoveTo(found);
}

void EditorObjects::FootnoteGetList(TStringList& list, bool fromAllBlocks) const {
  list.Clear();
  // A note named "n1" with the source "See above" is listed as "n1=See above", and its object goes
  // along with the string.
  for (TQXTextObj* note : ObjectsOfType(qxobjFootnote, fromAllBlocks))
    list.Add(note->Name() + u'=' + note->Source(), note);
}

void EditorObjects::FootnoteGetList(TQXTextObjList& list, bool fromAllBlocks) const {
  ListObjects(list, ObjectsOfType(qxobjFootnote, fromAllBlocks));
}

void EditorObjects::ImageGetList(TQXTextObjList& list, bool fromAllBlocks) const {
  ListObjects(list, ObjectsOfType(qxobjImage, fromAllBlocks));
}

// ---- Boxes and fields

TQXTextObj* EditorObjects::InputTextbox(const TextBoxPlace& place, std::string_view initBytes,
                                        bool activate) {
  TQXTextObj* box = InsertedSingle([&] {
    TQXTextObj* inserted = TextObjects()->InsertTextBox(place.w, place.h);
    if (!inserted) return inserted;
    inserted->SetRelX(place.relx);
    inserted->SetRelY(place.rely);
    // Holds to the end of the insertion, so filling the new box leaves no undo records of its own.
    const UndoOff unrecorded(*RTFData());
    if (TQXRTFDataBlock* text = QXTextObjGetDataBlock(inserted); text && !initBytes.empty())
      text->RtfText().SetAsString(initBytes);
    return inserted;
  });
  // The box becomes the active text only after the insertion has finished, because that change was
  // begun in the text that holds the box.
  if (TQXRTFDataBlock* text = QXTextObjGetDataBlock(box); text && activate) SetActiveText(text);
  return box;
}

TQXTextObj* EditorObjects::InputTextFieldName(std::u16string_view name, std::u16string_view mask,
                                              std::u16string_view params) {
  // The mask becomes the command of the object, and the parameters are set afterwards because
  // PutSingle does not take them.
  return InsertedSingle([&] {
    TQXTextObj* field = PutSingle(qxobjTextObject, name, mask);
    if (field) field->SetParams(params);
    return field;
  });
}

TQXTextObj* EditorObjects::InputTextField(TQXTextFieldType type, std::u16string_view mask,
                                          std::u16string_view params) {
  // A field type is nothing but a fixed name, so these fields are told apart by name later on.
  return InputTextFieldName(QXTextFieldName(type), mask, params);
}

TQXTextObj* EditorObjects::InputInplaceEdit(const InplaceEditRequest& request) {
  constexpr int kEditTextProperty = 10001;
  constexpr float kUsualFontSize = 11;
  return InsertedSingle([&] {
    // Read before the object is inserted. The size at the cursor comes first, then that of the
    // default attributes, then 11 points.
    const float fontSize =
        WritingAttr().GetFontSize().value_or(DefaultAttr().GetFontSize().value_or(kUsualFontSize));
    // Inserted with no size; the width and height follow below, once the object exists.
    TQXTextObj* object = TextObjects()->InsertClass(u"TQXOEditControl", 0, 0);
    if (!object) return object;
    object->SetObjClass(request.inplaceClass);
    object->SetName(request.editName);
    object->SetSource(request.editCommand);
    object->SetParams(request.params);
    object->SetWidth(request.fieldWidth);
    // A height of 0 is taken as given; only a negative one is replaced. With a font of 11 points
    // that makes 11 * 20 = 220 twips.
    object->SetHeight(request.fieldHeight >= 0 ? request.fieldHeight : Round(fontSize * kTwipsPerPoint));
    // When the class yields no editor, the object is still inserted and returned, but editText is
    // not used.
    if (auto* editor = object->ObjRef()->InplaceEditor(request.inplaceClass))
      editor->SetGUIStrProp(kEditTextProperty, request.editText);
    return object;
  });
}

}  // namespace vexa
