// Documents for tests, written in RTF.
#pragma once

#include "support/documents.h"

namespace vexa {

// Throws when the load fails or leaves an inconsistent document. Text that does not begin with "{\rtf" is put
// into a file with the fonts 0 Arial, 1 Times New Roman and 2 Symbol, and the colours 1 red, 2 blue, 3 black.
std::unique_ptr<TQXRTFDataCollectionBase> LoadRtf(std::string_view rtf, std::u16string_view format = u"RTF");
// Any bytes in any format, as they are.
std::unique_ptr<TQXRTFDataCollectionBase> LoadBytes(std::string_view bytes, std::u16string_view format);

}  // namespace vexa
