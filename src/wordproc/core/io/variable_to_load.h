// Where a variable of a file goes.
#pragma once

#include <string_view>

#include "wordproc/core/properties/extra_data.h"

namespace vexa {

// nullptr where the document keeps its own.
inline TQXRTFExtraDataItem* VariableToLoad(TQXRTFExtraDataCollection& variables, std::u16string_view name,
                                           TQXRTFExtraDataMode mode, bool mayAdd) {
  if (variables.Locked() || name.empty()) return nullptr;
  TQXRTFExtraDataItem* item = variables.Find(name, mode);
  if (!item) return mayAdd ? variables.Add(name, mode) : nullptr;
  return item->Options().Has(qxxLoadFromRTF) ? item : nullptr;
}

}  // namespace vexa
