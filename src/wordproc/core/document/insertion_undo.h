// One undo step for putting loaded text at a paragraph, in place of the records of the single operations.
#pragma once

#include <optional>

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
  bool wholeText_ = false;  // the whole text was stored, which covers the new siblings too
};

// Round a change that gives a text other paragraphs. It makes one step, which brings the old ones back. Where
// nothing is recorded the history ends, for its steps would put old paragraphs in the place of new ones.
class ReplacementUndo {
 public:
  explicit ReplacementUndo(TQXRTFDataBlock& text);
  ~ReplacementUndo();
  ReplacementUndo(const ReplacementUndo&) = delete;
  ReplacementUndo& operator=(const ReplacementUndo&) = delete;

 private:
  TQXRTFDataCollectionBase& document_;
  const bool wanted_;
};

// The same round a change that only appends paragraphs, which costs no copy of the text.
class AppendUndo {
 public:
  explicit AppendUndo(TQXRTFDataBlock& text);

 private:
  std::optional<ReplacementUndo> whole_;  // where the last paragraph will make way
  std::optional<InsertionUndo> behindLast_;
};

}  // namespace vexa
