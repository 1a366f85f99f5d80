// A document that was saved and read again.
#pragma once

#include "support/rtf.h"
#include "wordproc/core/document/document.h"

namespace vexa {

inline std::unique_ptr<TQXRTFDataCollectionBase> SavedAndLoaded(TQXRTFDataCollectionBase& document,
                                                                std::u16string_view format = u"RTF") {
  return LoadBytes(document.AsANSIString(format), format);
}

}  // namespace vexa
