// Which fonts parts of a document use.
#pragma once

#include <span>

#include "wordproc/core/attributes/attr_cache.h"

namespace vexa {

// Paragraphs in the order of the text, up to the end, which may be null.
struct TextPart {
  const TParagraph* first;
  const TParagraph* end;
};

// The fonts of all looks and style sheets, and of the paragraphs in these parts.
FontCharsetList FontsOf(TQXRTFDataCollectionBase& document, const TQXAttrCache& looks,
                        std::span<const TextPart> parts, TQXGetFontCharsetList ignore = {});

}  // namespace vexa
