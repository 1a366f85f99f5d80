// Whether a section turns the page because of its paper, also where it would go on with the text before.
#pragma once

#include <cstdlib>

#include "wordproc/core/properties/section_props.h"

namespace vexa {

// Programs round a paper size in different ways, and texts that were pasted together name them all.
inline bool HasOtherPaper(const TQXRTFSectionProps& section, const TQXRTFSectionProps& before) {
  constexpr int kRounding = 113;  // twips, 2 mm
  return section.Select().Has(qxsec_PageSize) &&
         (std::abs(section.PageWidth() - before.PageWidth()) > kRounding ||
          std::abs(section.PageHeight() - before.PageHeight()) > kRounding);
}

}  // namespace vexa
