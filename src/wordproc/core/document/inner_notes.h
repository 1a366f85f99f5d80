// Footnotes of texts other than the body. These have no pages at whose bottom one could stand, and word
// processors allow none there, but other programs write them, and a merged value may go into a header.
#pragma once

#include <unordered_set>
#include <vector>

#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// For texts that have been read: such notes stand behind their text, with the sign "*" for their numbers. The
// loaded one will be a text of that kind. Answers the blocks of the notes, which are empty now.
std::unordered_set<int> PutInnerNotesBehindTexts(const std::vector<TQXRTFDataBlock*>& texts,
                                                 TQXPagePropertyKind kindOfLoaded);

}  // namespace vexa
