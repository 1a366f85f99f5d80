// The check of a whole document, for tests and fuzzers.
#pragma once

#include <string>

#include "wordproc/core/fwd.h"

namespace vexa {

// The first inconsistency as text, or an empty string: links both ways, the ends of chains, owners, depth,
// the lengths of parallel arrays, text objects and their characters, and the cursor inside the text. With
// wholePairs, every tagged opening object must have its closing one and the other way round.
std::string CheckDocument(const TQXRTFDataCollectionBase& document, bool wholePairs = false);

}  // namespace vexa
