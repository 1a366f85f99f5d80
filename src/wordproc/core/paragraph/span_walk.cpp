#include "wordproc/core/paragraph/span_walk.h"

#include <algorithm>

#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

SpanWalk::SpanWalk(const TParagraph& par, int plainAt)
    : par_(par),
      plainAt_(plainAt),
      ahead_{TQXCharAttrStack(par.Document())},
      behind_{TQXCharAttrStack(par.Document())} {}

const TQXCharAttrStack& SpanWalk::At(int pos) {
  pos = std::clamp(pos, 0, par_.CharCount());
  if (pos < ahead_.pos) {
    MoveTo(behind_, pos);
    ahead_ = behind_;
  }
  MoveTo(ahead_, pos);
  return ahead_.stack;
}

void SpanWalk::MoveTo(Place& place, int pos) const {
  if (place.pos < 0 || place.pos > pos) {
    par_.AGetBaseAndSpan(place.stack, 0);
    place.pos = pos < plainAt_ ? 0 : plainAt_;
  }
  const TQXRTFDataCollectionBase* document = par_.Document();
  if (par_.HasObjects() && !par_.Has(paprIgnoreSPANStyles) &&
      !(document && document->Has(qxDontUseSPANStyles)))
    for (; place.pos < pos; ++place.pos)
      if (TQXTextObj* object = par_.GetObjectRef(place.pos)) place.stack.Handle(object);
  place.pos = pos;
}

}  // namespace vexa
