// From field to field, and the events that tell of it.
#include <utility>

#include "editor/editor.h"
#include "editor/objects/editor_change.h"
#include "platform/runtime/scope_exit.h"

namespace vexa {

namespace {

bool OpensField(const TQXTextObj& object) {
  return object.ObjType() == qxobjMergeField && object.IsStartTag();
}

}  // namespace

TQXTextObj* EditorFields::FieldLocate(std::u16string_view fieldName, std::u16string_view fieldCommand,
                                      bool fromStart, TQXFieldLocateOptions modes) {
  TQXRTFDataCursor& cursor = *TextCursor();
  const bool global = modes.Has(qxlocGlobalSearch);
  TextPlace from = fromStart                        ? TextPlace{}
                   : modes.Has(qxlocDontMoveCursor) ? cursor.fields.located
                                                    : cursor.Place();
  if (from) {
    ++from.pos;
  } else {
    from = {global ? RTFData()->FirstPar() : FirstPar(), 0};
    cursor.fields.located = {};
  }
  const TextPlace found = FindObjectFrom(from, global, [&](const TQXTextObj& object, TextPlace) {
    return OpensField(object) && !(modes.Has(qxlocIgnoreEditFields) && object.Has(qxobjWithinEditable)) &&
           (fieldName.empty() || object.CompareName(fieldName)) &&
           (fieldCommand.empty() || object.CompareSource(fieldCommand));
  });
  if (!found) return nullptr;
  cursor.fields.located = found;
  if (!modes.Has(qxlocDontMoveCursor)) {
    cursor.HideSelection();
    cursor.SetRTFData(found.par->RTFData());
    cursor.SetRTFEngine(Memo());
    if (cursor.RTFData() == found.par->RTFData()) cursor.SetPlace(found);
  }
  return ObjectAt(found);
}

// In a form the cursor goes inside.
bool EditorFields::ArriveAtField(TextPlace opening) {
  TQXRTFDataCursor& cursor = *TextCursor();
  cursor.DisableForms();
  const ScopeExit enable([&] { cursor.EnableForms(); });
  const bool moved = cursor.MoveTo(opening.par, opening.pos + FormCompletion());
  if (Has(qxRepaintOnFieldMove)) {
    Memo()->dBufferIsValid = false;
    Invalidate();
  }
  GetCharAttr();
  if (!InUpdate()) ShowCursor();
  return moved;
}

bool EditorFields::MoveToField(std::u16string_view fieldName, bool fromStart) {
  TQXCodeLocateOptions options{qxCompareName};
  options.Put(qxStartAtCursorPosition, !fromStart);
  const TextPlace found = CodeLocate(fieldName, qxobjMergeField, {qxobjIsOpening}, options);
  return found && ArriveAtField(found);
}

bool EditorFields::FieldFocusRefused(TQXTextObj& field, bool enter) {
  bool abort = false;
  DoEditFieldFocus(std::u16string(field.Name()), enter, &field, abort);
  return abort;
}

std::u16string EditorFields::EnterFieldFrom(TextPlace from, bool back, const TQXTextObj* skipped) {
  const auto wanted = [&](const TQXTextObj& object, TextPlace) {
    return OpensField(object) && &object != skipped && (!FormCompletion() || object.Has(qxobjWithinEditable));
  };
  const TextPlace found = back ? FindObjectBefore(from, wanted) : FindObjectFrom(from, false, wanted);
  if (!found) return {};
  const std::u16string name = ObjectAt(found)->Name();
  const TextMarker target(*TextCursor(), found);  // the handler may edit the text
  if (FieldFocusRefused(*ObjectAt(found), true) || !target.Place()) return {};
  ArriveAtField(target.Place());
  return name;
}

std::u16string EditorFields::MoveToNextField(bool fromStart) {
  if (!CheckHasBody()) return {};
  if (TQXTextObj* left = FieldAtCP(false); left && FieldFocusRefused(*left, false)) return {};
  const TextPlace caret = TextCursor()->Place();
  return EnterFieldFrom(
      fromStart ? TextPlace{TextCursor()->FirstPar(), 0} : TextPlace{caret.par, caret.pos + 1}, false,
      nullptr);
}

std::u16string EditorFields::MoveToPreviousField(bool fromEnd) {
  if (!CheckHasBody()) return {};
  if (fromEnd) return EnterFieldFrom(EndOfParagraph(TextCursor()->LastPar()), true, nullptr);
  return EnterFieldFrom(TextCursor()->Place(), true, CodeInsideOf(qxobjMergeField));
}

void EditorFields::CheckEditFieldFocus() {
  if (!Has(qxAlwaysTriggerFieldFocusEvent) || FormCompletion()) return;
  TQXRTFDataCursor& cursor = *TextCursor();
  const auto current = [&] { return Focused() ? CodeInsideOf(qxobjMergeField) : nullptr; };
  const auto numberOf = [](const TQXTextObj* field) { return field ? field->RunningNr() : 0; };
  // It is noted first, for a handler that moves the cursor comes here again.
  if (const int before = std::exchange(lastFieldAtCP_, numberOf(current())); before != lastFieldAtCP_) {
    TQXTextObj* left = CodeInsideOf(cursor.fields.focused, qxobjMergeField);
    if (before != 0 && left && left != current()) {
      const TextMarker wasAt(cursor, cursor.fields.focused);
      if (FieldFocusRefused(*left, false) && wasAt.Place()) {
        cursor.MoveTo(wasAt.Place(), {.updateScreen = false});
        lastFieldAtCP_ = numberOf(current());
        return;
      }
    } else if (before != 0 && !current()) {
      TQXTextObj gone(qxobjMergeField);
      gone.SetName(lastFieldAtCPName_);
      FieldFocusRefused(gone, false);
    }
    if (TQXTextObj* entered = current()) FieldFocusRefused(*entered, true);
  }
  const TQXTextObj* field = current();
  lastFieldAtCP_ = numberOf(field);
  lastFieldAtCPName_ = field ? field->Name() : u"";
  cursor.fields.focused = cursor.Place();
}

}  // namespace vexa
