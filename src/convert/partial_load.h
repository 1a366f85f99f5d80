// A document that ends too early or is damaged keeps the text before that place, and the host is told.
#pragma once

#include "convert/converter_engine.h"
#include "host/link/log.h"
#include "platform/runtime/error.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"
#include "vexa/convert.h"
#include "wordproc/core/document/document.h"

namespace vexa {

// What fails says what could not be read: the name of a file, or "the document".
template <class Load>
void Reading(std::u16string_view name, Load load) {
  try {
    load();
  } catch (const std::exception& error) {
    const std::string source = ToUtf8(name), reason = ReasonOf(error);
    if (reason.find(source) != reason.npos) throw;
    throw Error("Cannot read " + source + ": " + reason);
  }
}

// With nothing before the damage, an empty page would pass for the document.
inline void RefuseIfNothingWasRead(TQXDllRichText& editor) {
  const std::u16string& damage = editor.RTFData()->state.loadError;
  if (!damage.empty() && editor.BodyText()->Empty()) throw Error(ToUtf8(damage));
}

// Answers whether the last load was such a one.
inline bool LogIfReadInPart(const std::u16string& damage) {
  if (!damage.empty()) LogAndDebug(FromUtf8(VEXA_LOG_READ_IN_PART) + damage);
  return !damage.empty();
}
inline bool LogIfReadInPart(const TQXRTFDataCollectionBase& document) {
  return LogIfReadInPart(document.state.loadError);
}

}  // namespace vexa
