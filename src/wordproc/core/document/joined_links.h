// Links of joined texts go on looking as they did alone.
#pragma once

#include "wordproc/core/document/joining.h"

namespace vexa {

// Texts of the document after `lastBlockBefore` came with the joined one.
void JoinLooksOfLinks(TQXRTFDataCollectionBase& document, TQXRTFDataCollectionBase& from,
                      const TQXRTFDataBlock& target, const JoinedText& joined, int lastBlockBefore);

}  // namespace vexa
