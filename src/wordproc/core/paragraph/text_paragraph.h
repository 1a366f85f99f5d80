// Which paragraphs hold text, and whose text nobody is to see.
#pragma once

#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

// Paragraphs that hold text: those of documents, and those of web pages, such as headings and the items of
// lists. Tables, rows, markup, text boxes and the bands of reports only hold other paragraphs.
constexpr TQXParagraphTypes kTextParagraphTypes{qxIsSTDPar, qxIsHTML_DIV, qxIsHTML_LI, qxIsHTML_CODE};

inline bool IsTextParagraph(const TParagraph& par) {
  return kTextParagraphTypes.Has(par.ParagraphType());
}

// The paragraph is hidden, or the row, table or band that it stands in. Files must hide its text too, since
// other programs know only hidden characters.
bool IsOutOfSight(const TParagraph& par);
bool IsHiddenRow(const TParagraph* row);  // by itself or with its table
// Whether a character is hidden. If it does not say so itself, `around` decides, which AGetCharProps of its
// paragraph has filled.
bool IsHidden(const TParagraph& par, int pos, const TQXCharAttr& around);
// Each of its characters is hidden by itself, or there are none.
bool HidesEachCharacter(const TParagraph& par);
bool EndsHidden(const TParagraph& par);  // the end is hidden, as in a file that hides the whole paragraph
// Whether the paragraph holds only closing halves, as does what is split off behind its last field.
bool HoldsOnlyEndsOfPairs(const TParagraph& par);

}  // namespace vexa
