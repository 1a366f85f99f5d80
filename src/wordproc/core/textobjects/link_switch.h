// What the CParam of links and of fields says.
#pragma once

namespace vexa {

// The CParam of a field's first half where the result stands as text behind it.
constexpr int kFieldAroundResult = 0x46;

constexpr int kLinkSwitchBase = 1000;  // a link's CParam above it is the letter of a switch before the target
// The link leads to a bookmark of its document, whose name alone is its source.
constexpr int kLinkToBookmark = kLinkSwitchBase + 'l';

}  // namespace vexa
