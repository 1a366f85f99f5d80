// The trees in which readers look names and numbers up.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "pdf/objects/object.h"

namespace vexa {

struct LookupEntry {
  std::string key, value;
};

// The kind is "Names" or "Nums". The entries come sorted by their keys, as the node asks for them that holds
// them: its strings are enciphered with its number.
void WriteLookupTree(TQXCustomPDFType& tree, std::string_view kind, size_t count,
                     const std::function<LookupEntry(TQXCustomPDFType& node, size_t index)>& entry);

}  // namespace vexa
