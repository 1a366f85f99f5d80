// What TParagraph::AGetBaseAndSpan gives, for a caller that goes along the text and now and then a little
// way back: all its questions together cost about one pass over the paragraph.
#pragma once

#include "wordproc/core/attributes/char_stack.h"

namespace vexa {

class SpanWalk {
 public:
  explicit SpanWalk(const TParagraph& par);
  const TQXCharAttrStack& At(int pos);

 private:
  struct Place {
    TQXCharAttrStack stack;
    int pos = -1;  // not started
  };
  void MoveTo(Place& place, int pos) const;

  const TParagraph& par_;
  Place ahead_;
  Place behind_;  // the last one that the caller came back to
};

}  // namespace vexa
