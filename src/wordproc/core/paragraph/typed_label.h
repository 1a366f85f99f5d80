// Readers keep list numbers as text unless they are told otherwise: a label, then a tab to the hanging
// indent.
#pragma once

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

// Empty where the paragraph has none. Pictures and marks may stand before it.
std::u16string_view TypedLabelOf(const TParagraph& par);
bool IsBullet(std::u16string_view label);

}  // namespace vexa
