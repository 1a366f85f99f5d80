// What floating images and text boxes write the same way into RTF.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

// Opens a shape and its instruction, two groups, and says where it stands and how text flows round it.
void WriteRTFShapeStart(TQXCustomTextWriter& writer, const TQXTextObj& textObj);

}  // namespace vexa
