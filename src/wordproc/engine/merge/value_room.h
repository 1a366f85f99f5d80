// What a value brings may stand in lines and rows that are too low for it, as tight titles do, over the
// value's own text. Over the text of others it may not: lines of a twip with white letters would blot that
// out.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

void KeepOffOthers(TQXRTFDataBlock& value);
void LeaveRoomForValue(const TParagraph& value, TParagraph& line);  // of the template, which it joins

}  // namespace vexa
