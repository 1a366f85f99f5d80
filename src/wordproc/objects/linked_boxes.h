// Text boxes through which one text flows, as the columns of a newsletter. Files keep all of it in the first
// one. Here each box has a text of its own, so readers share it out when they have read the boxes.
#pragma once

#include <map>
#include <string>

#include "wordproc/core/fwd.h"

namespace vexa {

struct LinkedBox {
  const TQXTextObj* box;
  std::u16string next;  // where its text goes on; empty for the last one
};
using LinkedBoxes = std::map<std::u16string, LinkedBox>;  // by their names

// Each gets what fits by the widths of the letters, and the last one all that is left. No word is lost where
// the layout finds more lines: boxes grow.
void ShareTexts(LinkedBoxes boxes);

}  // namespace vexa
