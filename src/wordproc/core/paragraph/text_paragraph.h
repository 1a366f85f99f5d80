// Which paragraphs hold text, and whose text nobody is to see.
#pragma once

#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

// Those of documents and those of web pages, such as their headings and the items of their lists. Tables,
// rows, markup, text boxes and the bands of reports only hold others.
constexpr TQXParagraphTypes kTextParagraphTypes{qxIsSTDPar, qxIsHTML_DIV, qxIsHTML_LI, qxIsHTML_CODE};

inline bool IsTextParagraph(const TParagraph& par) {
  return kTextParagraphTypes.Has(par.ParagraphType());
}

// The paragraph is hidden, or the row, table or band that it stands in. Files must hide its text too, since
// other programs know only hidden characters.
bool IsOutOfSight(const TParagraph& par);
bool IsHiddenRow(const TParagraph* row);  // by itself or with its table
// A character that does not say so is hidden by what is around it: AGetCharProps of its paragraph.
bool IsHidden(const TParagraph& par, int pos, const TQXCharAttr& around);
// Each of its characters is hidden by itself, or there are none.
bool HidesEachCharacter(const TParagraph& par);
bool EndsHidden(const TParagraph& par);  // as where a file hides the paragraph as a whole
// As what is left behind the last field of a paragraph.
bool HoldsOnlyEndsOfPairs(const TParagraph& par);

}  // namespace vexa
