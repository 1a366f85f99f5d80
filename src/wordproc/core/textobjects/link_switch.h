// How a link tells that it leads to a bookmark of its document, whose name alone is its source.
#pragma once

namespace vexa {

constexpr int kLinkSwitchBase = 1000;  // a link's CParam above it is the letter of a switch before the target
constexpr int kLinkToBookmark = kLinkSwitchBase + 'l';

}  // namespace vexa
