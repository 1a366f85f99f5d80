// A merge asks its host for the values of fields, and goes on in the same text when it has them.
#pragma once

#include "platform/runtime/error.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"

namespace vexa {

inline bool IsMerged(const TQXRTFDataCollectionBase& document) {
  return document.Cursor()->switches.noManualChange;
}

// For all that empties or replaces the text of a document.
inline void RefuseWhileMerged(const TQXRTFDataCollectionBase& document) {
  if (IsMerged(document)) throw Error("A text cannot be replaced while its fields are asked for");
}

}  // namespace vexa
