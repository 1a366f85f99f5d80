// What the text form of an object cannot say, or must not when it comes from a file. It has no flags for the
// places of pictures and boxes that count from the margins.
#pragma once

#include <string>

#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

std::string TextFormWithPlace(const TQXTextObj& object, bool noClassAndStyle = false);
// Called when an object has been read from such a text: gives it back its place in a cell.
void TakePlaceInCell(TQXTextObj& object);
// A note is read together with its text. One that only names a text would share that with other marks, or
// show what belongs to another letter.
void DropNameOfNote(TQXTextObj& object);

}  // namespace vexa
