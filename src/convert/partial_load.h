// A document that ends too early or is damaged keeps the text before that place, and the host is told.
#pragma once

#include "host/link/log.h"
#include "platform/text/code_pages.h"
#include "vexa/convert.h"
#include "wordproc/core/document/document.h"

namespace vexa {

// Answers whether the last load was such a one.
inline bool LogIfReadInPart(const TQXRTFDataCollectionBase& document) {
  if (document.state.loadError.empty()) return false;
  LogAndDebug(FromUtf8(VEXA_LOG_READ_IN_PART) + document.state.loadError);
  return true;
}

}  // namespace vexa
