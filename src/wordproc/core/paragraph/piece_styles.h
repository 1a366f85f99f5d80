// The styles of a piece of text that goes into a document with text, once it is read. That document's stay as
// they are. Of the piece's, those that look like one of the same name there become that one; another gets a
// number behind its name, so that the piece looks as it did.
#pragma once

#include <vector>

#include "wordproc/core/fwd.h"

namespace vexa {

// The piece goes in at the paragraph `into`. With withUnused, the document also gets those of its styles that
// none of its text has.
void SettleStylesOfPiece(TQXRTFDataCollectionBase& document, const std::vector<TQXRTFDataBlock*>& texts,
                         const TParagraph* into, bool withUnused);

}  // namespace vexa
