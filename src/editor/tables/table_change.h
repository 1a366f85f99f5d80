// What the table commands share.
#pragma once

#include <optional>
#include <vector>

#include "editor/objects/editor_change.h"
#include "wordproc/core/paragraph/place_edits.h"

namespace vexa {

// A change that is undone by putting the table back as it was.
class TableChange : public EditorChange {
 public:
  explicit TableChange(EditorOptions& editor) : EditorChange(editor), editor_(editor) {}

  // Records the caret and the outermost table round this one, and from then on nothing.
  void Keep(TParagraph& table);
  void KeepOnly(TParagraph& row);  // for a change within that row, so that many of them cost less
  void Isolate(TParagraph& part) const { RemovePairsLeaving(part, *kept_); }  // before it moves
  void RemovePairsOf(TParagraph& part);  // those that reach out of it, before it goes
  // Has the kept table laid out again, and returns true.
  bool Done();
  // The same when the other rows look as before, so that adding many does not cost their square.
  bool DoneWith(TParagraph& row);

 private:
  EditorOptions& editor_;
  TParagraph* kept_ = nullptr;
  std::optional<UndoOff> unrecorded_;
  std::vector<const TQXTextObj*> orphans_;  // halves outside the kept table whose partners have gone
};

inline bool IsTablePar(const TParagraph* par) {
  return par && par->ParagraphType() == qxIsTable;
}

// By its number, in a row that may be missing or short.
inline TParagraph* CellIn(const TParagraph* row, int col) {
  return row ? row->Children(col) : nullptr;
}

}  // namespace vexa
