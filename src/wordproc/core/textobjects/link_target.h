// Where the link of a word processor leads, as its instruction says behind the name of the field:
//
//   "address"      "#mark"      \l "mark"      "address" \l "mark"
#pragma once

#include <string>

#include "wordproc/core/basics/string_builder.h"

namespace vexa {

struct AddressOrBookmark {
  std::u16string source;
  bool isBookmark = false;
};

// Our own files have the "#" of a bookmark also behind the switch.
AddressOrBookmark ReadLinkTarget(TQXStringBuilder& words, bool keepsSignOfBookmarks = false);

}  // namespace vexa
