// The text that an object shows in its line, as far as plain text can have it.
#pragma once

#include <string>

#include "platform/fonts/symbol_characters.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// Dashes, bullets and what lies above 16 bits stand in a text as objects. Fields have the text of the last
// layout. Empty for pictures, boxes, notes and marks.
std::u16string TextShownBy(const TQXTextObj& object);

// For text that is read without its fonts: the letters of Symbol and its like are codes of signs.
class SignsOfText {
 public:
  std::u16string Of(char16_t c, const TParagraph& par, int pos);

 private:
  int font_ = -1;
  SymbolCharacters signs_{u""};
};

// The first part of the field's instruction. No field needs more, and each layout and each page of a header
// reads it anew.
std::u16string InstructionOf(const TQXTextObj& field);
// Whether the instruction is longer than that, and than any of a word processor.
bool HasLongInstruction(const TQXTextObj& field);

}  // namespace vexa
