// The places of pictures and boxes in the text form of an object, which has no flags for one that counts from
// the margins.
#pragma once

#include <string>

#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

std::string TextFormWithPlace(const TQXTextObj& object, bool noClassAndStyle = false);
// Behind the reading of such a text.
void TakePlaceInCell(TQXTextObj& object);

}  // namespace vexa
