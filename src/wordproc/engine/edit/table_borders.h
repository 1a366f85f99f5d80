// The edges of tables and cells that the mouse can take hold of.
#pragma once

#include "wordproc/core/basics/edit_options.h"
#include "wordproc/core/pages/page.h"

namespace vexa {

struct BorderHit {
  int line = -1;  // the record of the box
  TQXFrameBorder border;
};

BorderHit FindTableBorderXY(const TQXVirtPage& page, TQXPoint point, bool findCells,
                            TQXEditOptions editOptions, float zoom);

}  // namespace vexa
