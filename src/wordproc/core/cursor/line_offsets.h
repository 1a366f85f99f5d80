// From a column or an x offset in a line to an offset in the paragraph, and back.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

struct CaretOffset {
  int pos = 0;
  bool atLineEnd = false;  // it was cut to the line, and is to be shown there and not in the next
};

// Both stay in front of a line feed that ends the line. A paragraph that is not laid out is one line.
CaretOffset OffsetAtColumn(const TParagraph& par, int line, int column);
CaretOffset OffsetAtX(const TParagraph& par, int line, int x);
int XOfOffset(const TParagraph& par, int line, int pos);

}  // namespace vexa
