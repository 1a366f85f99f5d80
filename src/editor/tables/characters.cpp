// Small commands on characters and on how fields and images are shown.
#include <utility>

#include "editor/editor.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

void EditorTables::DeleteChar(int count) {
  if (count <= 0 || Readonly() || !CheckHasBody()) return;
  bool needFullReformat = false;
  {
    const UndoStep step(*RTFData(), Has(qxActivateUndo));
    for (; count > 0; --count) Memo()->DeleteOne(needFullReformat);
  }
  DelayedReformat(false);
}

int EditorTables::ConvertToCPPosition(int countOfChar, int countForCR) const {
  int position = 0;
  for (const TParagraph* par = FirstParOf(ActiveText()); par && countOfChar > 0; par = par->Next()) {
    for (int pos = 0; pos < par->CharCount(); ++pos, ++position)
      if (!par->IsCharObject(pos) && --countOfChar == 0) return position;
    position += countForCR;
  }
  return position;
}

void EditorTables::SetShowMergeFieldNames(bool show) {
  if (std::exchange(Memo()->showMergeFieldNames, show) != show) ReformatAll({.initializeAll = true}, true);
}

// Without a canvas the engine paints on its picture of the desktop.
bool EditorTables::RefreshAniImages() {
  return Memo()->RefreshAniImages(nullptr, 0, 0);
}

}  // namespace vexa
