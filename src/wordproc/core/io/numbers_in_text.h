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
  // The number that the field shows; empty for all other fields. In a paragraph with a number, the field may
  // count on the next level of that list, which is not known here. Then it shows nothing, and the log says
  // so.
  std::u16string NumberOf(const TQXTextObj& field, bool isInList);

 private:
  static constexpr int kLists = 3, kLevels = 9;
  std::array<std::array<int, kLevels>, kLists> counts_ = {};
};

}  // namespace vexa
