// Sample text in mock Latin, to try layouts with.
#pragma once

#include <cstdint>
#include <span>

#include "wordproc/core/fwd.h"

namespace vexa {

// Appends to the cursor's paragraph, and adds a paragraph behind it for every further count of words. Cursor
// and selection stay. Returns the first paragraph. The words are the same in every call.
TParagraph* QXMakeDummyText(TQXRTFDataCollectionBase& document, std::span<const int> wordCounts,
                            uint32_t charAttr);

}  // namespace vexa
