// The field LISTNUM: numbers within a text, in one of the lists that word processors have for them.
//
//   The parties agree { LISTNUM } to pay and { LISTNUM } to deliver        1) ... 2)
//   { LISTNUM OutlineDefault \l 2 \s 3 }                                   C.: second level, from 3
//
// A file holds no result of it.
#pragma once

#include <array>
#include <string>

#include "wordproc/core/fwd.h"

namespace vexa {

class NumbersInText {
 public:
  // Empty for all other fields. A paragraph with a number of its own has these on the next level of its list,
  // which is not known here, and the log tells that they are missing.
  std::u16string NumberOf(const TQXTextObj& field, bool isInList);

 private:
  static constexpr int kLists = 3, kLevels = 9;
  std::array<std::array<int, kLevels>, kLists> counts_ = {};
};

}  // namespace vexa
