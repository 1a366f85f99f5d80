// Appending the text of one document to another.
#pragma once

#include <cstdint>

#include "wordproc/core/document/bookmark_names.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/textobjects/text_object_types.h"

namespace vexa {

enum class ListsOfJoinedText : uint8_t {
  Kept,      // lists that both texts have go on counting
  StartNew,  // all lists have the numbers that they would have alone
  // Lists go on counting also where the same list came with another file, but not below numbered headings.
  GoOn,
};

struct JoinOptions {
  TQXTextObjTypes skipObjects = {};
  bool onNewPage = false;  // unless there was no text
  bool newSection = false;
  bool ownPaper = false;    // the section has the page size and the margins of the other document,
  bool ownHeaders = false;  // and its headers and footers
  ListsOfJoinedText lists = ListsOfJoinedText::Kept;
};

enum class ListsToStart : uint8_t { All, BelowHeadings };

// From this paragraph to the end of the text, lists have the numbers that they would have without what stands
// before.
void StartListsAnew(const TQXRTFDataCollectionBase& document, TParagraph& first, ListsToStart which);

struct JoinedText {
  TParagraph* first = nullptr;
  TQXRTFSectionProps* section = nullptr;  // that starts with it
  bool wasEmpty = false;
};

}  // namespace vexa
