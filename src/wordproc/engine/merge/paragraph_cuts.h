// A value moves all text that follows it in its paragraph. So that many fields in one paragraph do not cost
// the square of their number, a merge cuts such a paragraph into several while it lasts.
#pragma once

#include <list>

#include "wordproc/core/cursor/text_marker.h"
#include "wordproc/core/cursor/text_walk.h"

namespace vexa {

class ParagraphCuts {
 public:
  explicit ParagraphCuts(TQXRTFDataCursor& cursor) : cursor_(cursor) {}

  void CutBehind(const TextPlace& field);  // which is to be filled next
  void Join();

 private:
  struct Cut {
    Cut(TQXRTFDataCursor& cursor, TParagraph& first, TParagraph& second)
        : end(cursor, EndOfParagraph(&first)), start(cursor, {&second, 0}) {}
    TextMarker end, start;
  };
  TQXRTFDataCursor& cursor_;
  std::list<Cut> cuts_;  // of a paragraph in their order
};

}  // namespace vexa
