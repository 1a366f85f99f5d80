// Counts the items of lists and outlines, in the order of the text.
#pragma once

#include <optional>

#include "wordproc/core/properties/outline_counters.h"

namespace vexa {

class TParagraph;
class TQXRTFDataCollectionBase;

class ListCounters {
 public:
  // Gives the paragraph its Number and NumGroup. Returns its numbering style, or null when it shows no
  // number. Items that nobody sees do not count.
  const TQXTextStyle* Count(const TQXRTFDataCollectionBase& document, TParagraph& par);
  void RestartOutline() { outlines_ = {}; }
  bool operator==(const ListCounters&) const = default;

 private:
  struct Start {
    const TQXTextStyle* style = nullptr;
    std::optional<int> number;
    bool operator==(const Start&) const = default;
  };

  const TQXTextStyle* CountNext(const TQXRTFDataCollectionBase& document, TParagraph& par);
  int CountSimple(const TQXRTFDataCollectionBase& document, const TParagraph& par, const TQXTextStyle& style,
                  std::optional<int> start);

  const TQXTextStyle* lastStyle_ = nullptr;  // of the last item that counted, in a list of either kind
  const TQXTextStyle* lastSimpleStyle_ = nullptr;
  bool afterNumbered_ = false;
  int simpleMode_ = 0;
  int simple_ = 0;
  int lastLevel_ = 0;
  OutlineCounters outlines_;
  Start hiddenStart_;  // the start that a hidden item sets, which the next one takes
};

}  // namespace vexa
