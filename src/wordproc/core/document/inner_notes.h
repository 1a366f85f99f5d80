// Footnotes of texts other than the body. These have no pages at whose bottom one could stand, and word
// processors allow none there, but other programs write them, and a merged value may go into a header.
#pragma once

#include <unordered_set>
#include <vector>

#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// Called when texts have been read: puts such notes behind their texts, with the sign "*" for their numbers.
// A loaded body will become a text of the given kind. Returns the IDs of the blocks that held the notes,
// which are empty now.
std::unordered_set<int> PutInnerNotesBehindTexts(const std::vector<TQXRTFDataBlock*>& texts,
                                                 TQXPagePropertyKind kindOfLoaded);

}  // namespace vexa
