// Headings, as the outline of a PDF and a table of contents list them.
#pragma once

#include <string>
#include <string_view>

#include "wordproc/core/fwd.h"

namespace vexa {

int HeadingLevel(const TParagraph& par);  // from 1; 0 for other paragraphs
// Of one that only its element makes a heading, as in a web page: no attribute says so.
int HeadingLevelOfElement(const TParagraph& par);
void TakeHeading(TParagraph& par, const TParagraph& from);  // what makes it one, but for its style
int HeadingLevel(std::u16string_view name);  // 2 for the tag or style "h2" or "Heading 2", 0 for other names
bool IsHeadingStyle(const TQXRTFStyleElement& style);
// With its number and what its fields show, without hidden words and breaks. Empty where nobody would see a
// title.
std::u16string HeadingText(const TParagraph& par);

}  // namespace vexa
