// What TParagraph::AGetBaseAndSpan gives, for a caller that goes along the text and now and then a little
// way back: all its questions together cost about one pass over the paragraph.
#pragma once

#include "wordproc/core/attributes/char_stack.h"

namespace vexa {

class SpanWalk {
 public:
  // A caller that knows of a position where no span is open spares the walk up to it.
  explicit SpanWalk(const TParagraph& par, int plainAt = 0);
  const TQXCharAttrStack& At(int pos);

 private:
  struct Place {
    TQXCharAttrStack stack;
    int pos = -1;  // not started
  };
  void MoveTo(Place& place, int pos) const;

  const TParagraph& par_;
  int plainAt_;
  Place ahead_;
  Place behind_;  // the last one that the caller came back to
};

}  // namespace vexa
