// What recorded changes do to a record of character attributes.
#pragma once

#include <span>

#include "wordproc/core/attributes/apply_rec.h"
#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// What a list of changes concerns.
struct ChangeKinds {
  explicit ChangeKinds(std::span<const TQXTextStyleApplyRec> changes);

  bool paragraphs = false;
  bool values = false;  // of characters
  bool clearsCharacters = false;
  bool styleClearsCharacters = false;  // a change of the paragraphs that reaches their text
  bool flags = false;                  // of attribute words
  bool dependsOnParagraph = false;     // equal records may come out differently in two paragraphs
};

// Plays the changes that concern character values. An increment of a code that the record lacks starts from
// the paragraph, which may be missing, and a size from that of plain text.
void PlayCharChanges(std::span<const TQXTextStyleApplyRec> changes, TQXCharAttr& ca, const TParagraph* par,
                     const TQXCharAttr& plainText);

}  // namespace vexa
