// Takes markers along when undo or redo splits a paragraph or joins two.
//
// No record moves text. One restores the first paragraph, and the one next to it deletes or inserts the
// second, in either order. When the second's text is the tail that the first has gained or lost, its markers
// follow it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "wordproc/core/fwd.h"
#include "wordproc/core/undo/undo_types.h"

namespace vexa {

class TailMarkers {
 public:
  // Before a paragraph's text is restored (qxuReplaceParText) or it is deleted (qxuDeletePar), and after it
  // was inserted (qxuInsertPar).
  void Note(TParagraph& par, TQXUndoType type);
  void Settle();  // once that record is applied
  void Forget() { *this = {}; }

 private:
  struct Mark {
    int marker;
    int fromEnd;  // of its paragraph
  };
  struct Change {
    TQXUndoType type;
    uint32_t parId, firstId;  // the IDPTR of its paragraph, and of the first of the two
    std::u16string text;
    std::vector<Mark> marks;
  };

  std::optional<Change> earlier_, latest_;
  TParagraph* first_ = nullptr;  // from Note to Settle
};

}  // namespace vexa
