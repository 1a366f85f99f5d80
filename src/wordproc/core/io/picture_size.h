// How large pictures are in files of word processors, and in those for them, and what the paper cuts off
// there.
#pragma once

#include "platform/runtime/types.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// The size in twips. The page makes a picture smaller that is wider than its cell or text, where other
// programs cut it off at the edge of the cell or paper.
TQXSize SavedSizeOf(TQXCustomTextWriter& writer, const TQXTextObj& picture);
// A picture that the next column or the edge of the paper has cut off in its own file keeps its size, and is
// cut off here. So is a table with columns of fixed width by the edge of the paper. All others are made to
// fit, wherever their text goes.
void KeepSizesOfWhatIsCutOff(const TQXRTFDataBlock& body);

}  // namespace vexa
