// The kinds of text blocks that are often treated alike. Null is neither.
#pragma once

#include "wordproc/core/document/text_block.h"

namespace vexa {

inline bool IsHeaderOrFooter(const TQXRTFDataBlock* block) {
  return block && (block->Kind() == qxIsHeader || block->Kind() == qxIsFooter);
}

// The body, or a text that has been loaded to become it.
inline bool IsMainText(const TQXRTFDataBlock* block) {
  return block && (block->Kind() == qxIsBody || block->Kind() == qxIsLoadedBody);
}

}  // namespace vexa
