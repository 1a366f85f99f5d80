// Appending the text of one document to another.
#pragma once

#include "wordproc/core/document/bookmark_names.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/textobjects/text_object_types.h"

namespace vexa {

struct JoinOptions {
  TQXTextObjTypes skipObjects = {};
  bool onNewPage = false;  // unless there was no text
  bool newSection = false;
  bool ownPaper = false;    // the section has the page size and the margins of the other document,
  bool ownHeaders = false;  // and its headers and footers
  bool newLists = false;    // which go on with the numbers of the text before otherwise
};

struct JoinedText {
  TParagraph* first = nullptr;
  TQXRTFSectionProps* section = nullptr;  // that starts with it
  bool wasEmpty = false;
};

}  // namespace vexa
