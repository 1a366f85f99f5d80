// The formulas of a word processor's letter come with their result:
//
//   {=SUM(ABOVE)}    {={MERGEFIELD Price}*1.19}    {=B2*C2 \# "0.00"}
//
// Where they count merged values, each letter has its own. Known are numbers, cells, merge fields, the four
// rules of arithmetic, and SUM and PRODUCT, also of ABOVE, LEFT and B2:B5. A reference to a bookmark that
// holds merged values, {REF Customer} or {Customer}, shows these.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

// After a merge. What cannot be worked out keeps its result, which the log tells once for each text. Where
// fields have gone with the merge, any text may be a value.
void CalculateLetterFormulas(TQXRTFDataCollectionBase& document, int mergedFields);
// Before a report, in which all keep their result.
void TellOfLetterFormulas(TQXRTFDataCollectionBase& document);

}  // namespace vexa
