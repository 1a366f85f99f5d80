// The field EQ: a formula without a result.
//
//   EQ \f(a+b,2)                                   a fraction                  (a+b)/2
//   EQ \r(3,x)   x\s\up8(2)                        a root, a raised number     ³√x   x²
//   EQ \i\su(1,5,n)   \b\bc\[(x)                   a sum, brackets             Σ(1, 5) n   [x]
//   EQ \* jc2 \o\ad(\s\up 9(reading),name)         letters above others        readingname
#pragma once

#include <string>
#include <string_view>

#include "wordproc/core/fwd.h"

namespace vexa {

// The formula in one line, in which each number keeps its value. Empty for all other fields. It has blanks at
// its ends where a number beside it would be misread.
std::u16string TextOfFormula(const TQXTextObj& field);

// Takes away those of these blanks that have no number beside them.
void FitFormulas(TParagraph* first);

// ---- Formulas of all kinds

// Whether the character is a letter, a digit, or a point or comma as in a number.
bool IsPartOfWord(char16_t c);

// The character that is shown before or behind a position; a blank at the ends of the paragraph.
char16_t CharacterBeside(const TParagraph& par, int pos, int step);

// Whether a fraction or root needs a blank there: 2 1/2 is not 21/2.
bool NeedsRoom(char16_t before, char16_t behind);

// Whether a text of words multiplies, as 2a does. Below a fraction bar it needs brackets.
bool IsProduct(std::u16string_view text);

}  // namespace vexa
