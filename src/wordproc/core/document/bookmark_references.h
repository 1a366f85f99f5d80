// Links and fields that name a bookmark, such as a page reference.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "wordproc/core/fwd.h"

namespace vexa {

// What links compare of a bookmark's name: A to Z in any case, and "_" for a blank.
std::u16string KeyOfBookmark(std::u16string_view name);

// What has been put behind the names of bookmarks, such as "_2" or nothing, by the keys of their old names.
using NewNameEnds = std::unordered_map<std::u16string, std::u16string>;

// The text with the new name in place of the old one, which stands between start and end.
std::u16string WithNewName(std::u16string text, size_t start, size_t end, const NewNameEnds& ends);
// A link or field that names such a bookmark gets its new name.
void FollowNewName(TQXTextObj& object, const NewNameEnds& ends);
// The same for all objects in the text from this paragraph on, and in all texts that were made after the
// block with that ID.
void FollowNewNames(TParagraph& first, int lastBlockID, const NewNameEnds& ends);

}  // namespace vexa
