// Breaks one paragraph into lines again after a small edit, without laying out the pages. It uses the
// formatter's own line breaking, so the result is the one that a whole layout would give.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

// Options of TParagraph::Reformat.
constexpr int kReformatBuildLines = 1;  // as many lines as it takes, each maxWidth wide
constexpr int kReformatForPreview = 2;  // justified text is left aligned, and lines may change their height
constexpr int kReformatMeasuresObjects = 16;  // asks the engine for their sizes again

// Returns 0 when the pages still hold, and 1 when the block must be laid out. The characters must be
// measured. A maxWidth above 0 replaces the width of the lines. With `always` it also takes on paragraphs
// with tabs, images or hyphens, as for a page number in a footer.
int ReformatParagraph(TParagraph* par, bool always, int maxWidth, int options);

}  // namespace vexa
