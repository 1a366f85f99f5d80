// One undo step for putting loaded text at a paragraph, in place of the records of the single operations.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

// While it lives, the paragraph and all below it may change, and new siblings may come right before and
// behind it. It records only where the block or the cursor's engine asks for undo.
class InsertionUndo {
 public:
  explicit InsertionUndo(TParagraph& par);
  ~InsertionUndo();
  InsertionUndo(const InsertionUndo&) = delete;
  InsertionUndo& operator=(const InsertionUndo&) = delete;

 private:
  TQXRTFDataCollectionBase& document_;
  TParagraph& par_;
  TParagraph* const before_;
  TParagraph* const after_;
  const bool wanted_;
  bool wholeText_ = false;  // it was stored, and covers the new siblings too
};

}  // namespace vexa
