// Links and fields that name a bookmark, such as a page reference.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "wordproc/core/fwd.h"

namespace vexa {

// As links compare names: A to Z in any case, and "_" for a blank.
std::u16string KeyOfBookmark(std::u16string_view name);

// What bookmarks have got behind their old names, such as "_2", or nothing, by the keys of those.
using NewNameEnds = std::unordered_map<std::u16string, std::u16string>;

// The name stands in a part of the text; what is around it stays.
std::u16string WithNewName(std::u16string text, size_t start, size_t end, const NewNameEnds& ends);
void FollowNewName(TQXTextObj& object, const NewNameEnds& ends);
// In the text from a paragraph on, and in all texts that were made later than a block.
void FollowNewNames(TParagraph& first, int lastBlockID, const NewNameEnds& ends);

}  // namespace vexa
