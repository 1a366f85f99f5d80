// Where floating images and text boxes stand, as other programs need to be told.
#pragma once

#include <optional>

#include "wordproc/core/fwd.h"

namespace vexa {

// Here an object of a paragraph moves along when its text goes into another column, unless it stands on the
// paper. In other programs only one that counts from the column does. The answer is the left margin, for such
// an object in a text with columns.
std::optional<int> StartOfColumns(TQXCustomTextWriter& writer, const TQXTextObj& object);

// Other programs count what floats in the text of a box from the page, too, if words say it of the box.
// Properties have to.
bool IsPlacedByProperties(const TQXTextObj& object);

// Opens a shape and its instruction, two groups, and says where it stands and how text flows round it.
void WriteRTFShapeStart(TQXCustomTextWriter& writer, const TQXTextObj& textObj);

}  // namespace vexa
