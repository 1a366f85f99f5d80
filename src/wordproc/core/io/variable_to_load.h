// Where a variable of a file goes.
#pragma once

#include <string_view>

#include "wordproc/core/properties/extra_data.h"

namespace vexa {

// nullptr for one that the document does not take: it keeps its own, or has too many.
inline TQXRTFExtraDataItem* VariableToLoad(TQXRTFExtraDataCollection& variables, std::u16string_view name,
                                           TQXRTFExtraDataMode mode, bool mayAdd) {
  constexpr int kMostVariables = 5000;  // they are searched by name
  if (variables.Locked() || name.empty()) return nullptr;
  TQXRTFExtraDataItem* item = variables.Find(name, mode);
  if (!item) return mayAdd && variables.Count() < kMostVariables ? variables.Add(name, mode) : nullptr;
  return item->Options().Has(qxxLoadFromRTF) ? item : nullptr;
}

}  // namespace vexa
