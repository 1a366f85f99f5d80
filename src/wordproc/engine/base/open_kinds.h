// The kinds of special text that are open where a line begins, as its record on the page tells them.
#pragma once

#include <cstdint>
#include <utility>

#include "wordproc/core/pages/page_records.h"
#include "wordproc/core/properties/special_text.h"

namespace vexa {

constexpr std::pair<TQXSpecialCharacterAttrKind, uint32_t> kFlagsOfKinds[] = {
    {qxTableOfContents, lineflag::TableOfContents},
    {qxAutomaticText, lineflag::AutomaticText},
    {qxHyperlink, lineflag::Hyperlink},
    {qxLinkWithOwnLook, lineflag::LinkWithOwnLook},
    {qxBookmarkedText, lineflag::Bookmarked},
    {qxProtectedText, lineflag::Protected},
};

inline uint32_t FlagsOfOpenKinds(TQXSpecialCharacterAttrKinds kinds) {
  uint32_t flags = 0;
  for (const auto& [kind, flag] : kFlagsOfKinds)
    if (kinds.Has(kind)) flags |= flag;
  return flags;
}

inline TQXSpecialCharacterAttrKinds OpenKindsOf(const TQXVirtPageImageLineRef& line) {
  TQXSpecialCharacterAttrKinds kinds;
  for (const auto& [kind, flag] : kFlagsOfKinds) kinds.Put(kind, line.Has(flag));
  return kinds;
}

}  // namespace vexa
