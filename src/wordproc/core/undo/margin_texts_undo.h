// Adds headers and footers to a document, and takes these and other texts beside its body out, so that undo
// finds the way back.
#pragma once

#include <optional>
#include <string_view>

#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

// Round a change of which texts a document has beside its body, and which sections have their own. Where the
// editor records undo, all of it is one step: a removed text stays as an empty block of the kind qxIsDeleted,
// since records find their text by its block.
class MarginTextsUndo {
 public:
  MarginTextsUndo(TQXRTFDataCollectionBase& document, TQXPagePropertyKinds removed);

  void Remove(TQXRTFDataBlock& text) const;

 private:
  TQXRTFDataCollectionBase& document_;
  std::optional<UndoStep> step_;  // none where nothing is recorded
};

// Finds a header or footer, or makes it. Undo of the open step deletes a new one again: even an empty one
// would hide the text of all pages on its own.
TQXRTFDataBlock& MarginTextForEdit(TQXRTFDataCollectionBase& document, TQXPagePropertyKind kind,
                                   TQXPagePropertyRange range, std::u16string_view name = {});

}  // namespace vexa
