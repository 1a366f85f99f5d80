// How many pages each section of a text has. Fields ask for it on page after page, while layout still changes
// them.
#pragma once

#include <limits>
#include <unordered_map>
#include <vector>

#include "wordproc/core/fwd.h"

namespace vexa {

class SectionPages {
 public:
  void PageMayChange(int index);
  int Count(const TQXRTFDataBlock& body, int sectionID);

 private:
  static constexpr int kUnknown = std::numeric_limits<int>::min();
  void Forget(int index);

  std::vector<int> sections_;  // of the pages that were counted
  std::vector<int> unknown_;   // pages among them that may have changed since
  std::unordered_map<int, int> counts_;
};

}  // namespace vexa
