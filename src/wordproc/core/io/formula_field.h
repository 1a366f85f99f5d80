// The field EQ: a formula without a result.
//
//   EQ \f(a+b,2)                                   a fraction                  (a+b)/2
//   EQ \r(3,x)   x\s\up8(2)                        a root, a raised number     ³√x   x²
//   EQ \i\su(1,5,n)   \b\bc\[(x)                   a sum, brackets             Σ(1, 5) n   [x]
//   EQ \* jc2 \o\ad(\s\up 9(reading),name)         letters above others        readingname
#pragma once

#include <string>

#include "wordproc/core/fwd.h"

namespace vexa {

// In one line, in which each number keeps its value. Empty for all other fields.
std::u16string TextOfFormula(const TQXTextObj& field);

}  // namespace vexa
