// What the editor adds to the document's undo.
#include "editor/editor.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

bool EditorCommands::Undo() {
  if (Readonly()) return false;
  RTFData()->settings.activateRedo = Has(qxActivateRedo);
  const int position = CPPosition();
  if (!RTFData()->Undo()) return false;
  if (CPPosition() == 0) SetCPPosition(position);
  CheckHasBody();
  AfterUndoOrRedo();
  return true;
}

bool EditorCommands::Redo() {
  if (Readonly() || !CanRedo()) return false;
  RTFData()->Redo();
  if (!RTFData()->UndoState().TextChanged()) return false;
  AfterUndoOrRedo();
  return true;
}

void EditorCommands::AfterUndoOrRedo() {
  TextCursor()->GetCharAttr();
  SetFocusValues(true);
  ChangeApplied();
  StartUpdate(QXUPD_UNDOSTATE);
  DoChangeCursorPos();
  StartUpdate(QXUPD_INITREFORMATALL);
}

void EditorCommands::UndoSaveState(TQXUndoKind kind) {
  if (undoState_++ == 0) RTFData()->UndoStreamStart(kind);
}

void EditorCommands::UndoRestoreState() {
  if (undoState_ > 0 && --undoState_ == 0) RTFData()->UndoStreamEnd();
}

}  // namespace vexa
