// The text of edited_text.h in a dynamic editor, with its real engine, laid out.
#pragma once

#include "support/edited_text.h"
#include "support/editors.h"

namespace vexa {

class EditedInEditor : public EditedText {
 public:
  explicit EditedInEditor(std::u16string_view notation) : EditedText(notation) {
    // Saved before the document moves to the editor's engine and is laid out, and set again
    // afterwards, so that the test starts from the places in its notation.
    const TextPlace caret = cursor.Place(), anchor = cursor.BlockS();
    document.SetRTFEngine(&engine, false);
    document.Body()->SetActivateUNDO(false);
    editor.SetRTFData(&document);
    cursor.SetRTFEngine(&memo);
    editor.SetEditOptions({qxActivateUndo, qxActivateRedo, qxObjectDeletion});
    editor.ReformatAll();
    cursor.HideSelection();
    cursor.SetPlace(caret);
    if (!anchor) return;
    cursor.SelectFromHere(anchor.par, anchor.pos);
    cursor.SelectToHere(caret.par, caret.pos, {.noAutoSelExtension = true});
  }

  // These members are initialised before the constructor's body uses them. The owner must stay
  // first, because both references are taken from it.
  std::unique_ptr<TQXCustomRtfEdit> ownedEditor = TQXCustomRtfEdit::CreateDynamic();
  TQXCustomRtfEdit& editor = *ownedEditor;
  TQXRTFEnginePaint& memo = *editor.Memo();
};

}  // namespace vexa
