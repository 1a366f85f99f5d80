/*
 * Loads test documents and throws unless the load succeeds, reports no error and leaves a document
 * that CheckDocument accepts.
 */
#include "support/rtf.h"

#include <stdexcept>

#include "platform/files/stream.h"

namespace vexa {

std::unique_ptr<TQXRTFDataCollectionBase> LoadBytes(std::string_view bytes, std::u16string_view format) {
  std::unique_ptr<TQXRTFDataCollectionBase> document = EmptyDocument();
  TMemoryStream stream(bytes);
  if (!document->LoadFromStream(stream, format)) throw std::runtime_error("The document was not loaded");
  if (!document->state.loadError.empty()) throw std::runtime_error("The document was read only in part");
  if (const std::string fault = CheckDocument(*document); !fault.empty()) throw std::runtime_error(fault);
  return document;
}

// A bare body is wrapped in a group that the last brace closes, so its own braces have to balance.
// The empty first entry of the colour table is colour 0, which makes red number 1.
std::unique_ptr<TQXRTFDataCollectionBase> LoadRtf(std::string_view rtf, std::u16string_view format) {
  if (rtf.starts_with("{\\rtf")) return LoadBytes(rtf, format);
  const std::string head =
      R"({\rtf1\ansi\deff0{\fonttbl{\f0 Arial;}{\f1 Times New Roman;}{\f2\fcharset2 Symbol;}})"
      R"({\colortbl;\red255\green0\blue0;\red0\green0\blue255;\red0\green0\blue0;})";
  return LoadBytes(head + std::string(rtf) + "}", format);
}

}  // namespace vexa
