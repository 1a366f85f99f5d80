// How large a picture is in a file for word processors.
#pragma once

#include "platform/runtime/types.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// The size in twips. The page makes a picture smaller that is wider than its cell or text, where other
// programs cut it off at the edge of the cell or paper.
TQXSize SavedSizeOf(const TQXTextObj& picture);

}  // namespace vexa
