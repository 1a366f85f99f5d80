// The heading of a column may have a year or a rate, such as 2025 or 19 %. A report prints headings among the
// rows that its sums add up, so the formulas of a template name those that do not count:
//
//   SumAbove()      SumAbove('#5F1C09A2')      a digest of what the row says
//
// Headings are rows without fields that are marked as repeating, or that begin the header band of a group.
#pragma once

#include <string>
#include <string_view>

#include "wordproc/core/fwd.h"

namespace vexa {

constexpr std::u16string_view kCallOfSumAbove = u"SUMABOVE(";  // in upper case

void NameHeadingsInSums(TQXRTFDataBlock& block);
void RenewHeadingsInSums(TQXRTFDataBlock& block);  // a stored template may have got another year since
// Whether an argument names headings, and whether the row is one of them.
bool NamesHeadings(std::u16string_view argument);
bool IsNamedHeading(const TParagraph& row, std::u16string_view argument);

}  // namespace vexa
