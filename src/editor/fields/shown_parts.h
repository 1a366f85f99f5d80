// The pictures, footnotes and text boxes that a document shows. It keeps those that it has lost until it is
// cleared, so a template that is merged again and again would gather the values of all its letters.
#pragma once

#include <unordered_set>

#include "wordproc/core/fwd.h"

namespace vexa {

class ShownParts {
 public:
  explicit ShownParts(TQXRTFDataCollectionBase& document);

  // After a change of the texts. While undo may bring them back, they all stay.
  void ReleaseLostOnes(TQXRTFDataCollectionBase& document);

 private:
  std::unordered_set<TQXObject*> pictures_;
  std::unordered_set<int> texts_;
};

}  // namespace vexa
