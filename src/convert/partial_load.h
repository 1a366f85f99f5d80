// A document that ends too early or is damaged keeps the text before that place, and the host is told.
#pragma once

#include "convert/converter_engine.h"
#include "host/link/log.h"
#include "platform/runtime/error.h"
#include "platform/text/code_pages.h"
#include "vexa/convert.h"
#include "wordproc/core/document/document.h"

namespace vexa {

// With nothing before the damage, an empty page would pass for the document.
inline void RefuseIfNothingWasRead(TQXDllRichText& editor) {
  const std::u16string& damage = editor.RTFData()->state.loadError;
  if (!damage.empty() && editor.BodyText()->Empty())
    throw Error("Cannot read the document: " + ToUtf8(damage));
}

// Answers whether the last load was such a one.
inline bool LogIfReadInPart(const TQXRTFDataCollectionBase& document) {
  if (document.state.loadError.empty()) return false;
  LogAndDebug(FromUtf8(VEXA_LOG_READ_IN_PART) + document.state.loadError);
  return true;
}

}  // namespace vexa
