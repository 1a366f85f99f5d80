// The text that an object shows in its line, as far as plain text can have it.
#pragma once

#include <string>

#include "wordproc/core/fwd.h"

namespace vexa {

// Dashes, bullets and what lies above 16 bits stand in a text as objects. Fields have the text of the last
// layout. Empty for pictures, boxes, notes and marks.
std::u16string TextShownBy(const TQXTextObj& object);

}  // namespace vexa
