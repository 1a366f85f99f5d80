// Headings, as the outline of a PDF and a table of contents list them.
#pragma once

#include <string>

#include "wordproc/core/fwd.h"

namespace vexa {

int HeadingLevel(const TParagraph& par);  // from 1; 0 for other paragraphs
// With its number and what its fields show, without hidden words and breaks. Empty where nobody would see a
// title.
std::u16string HeadingText(const TParagraph& par);

}  // namespace vexa
