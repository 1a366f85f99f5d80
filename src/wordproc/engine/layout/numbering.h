// Counts the paragraphs of lists and outlines in the order in which they are laid out.
#pragma once

#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/properties/outline_counters.h"
#include "wordproc/engine/layout/settings.h"

namespace vexa::layout {

class ListCounters {
 public:
  // Gives the paragraph its Number and NumGroup. Returns its numbering style, or null when it shows no
  // number.
  const TQXTextStyle* Count(const Settings& settings, TParagraph& par);
  void RestartOutline() { outlines_ = {}; }
  bool operator==(const ListCounters&) const = default;

 private:
  int CountSimple(const Settings& settings, const TQXTextStyle& style, std::optional<int> start);

  const TQXTextStyle* lastStyle_ = nullptr;  // of either kind
  const TQXTextStyle* lastSimpleStyle_ = nullptr;
  bool afterNumbered_ = false;
  int simpleMode_ = 0;
  int simple_ = 0;
  int lastLevel_ = 0;
  OutlineCounters outlines_;
};

}  // namespace vexa::layout
