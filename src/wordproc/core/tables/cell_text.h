// The text of a cell. Its first paragraph is the cell itself, but that one can be empty and the text stand in
// paragraphs below it: web pages have it so, and a first paragraph with a ground or frame, which would else
// be the whole cell's.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

class TParagraph;

// Moves the cell's own text into a new paragraph below the cell, which takes the look along.
void SetTextApart(TParagraph& cell);
bool HasTextApart(const TParagraph& cell);  // whether that has been done
// Whether a table stands in the cell.
bool HoldsTable(const TParagraph& cell);
// Whether nothing stands before the table in a cell that is merged with the next one. Other programs then
// merge cells of this table as well, so a saved file has a paragraph there.
bool BeginsMergedCell(const TParagraph& table);
// Whether it is the cell of a web page that has all its text in paragraphs, and no line itself.
bool OnlyHoldsParagraphs(const TParagraph& cell);
// Where the cursor goes that enters the cell: the cell itself, but for one that has no line.
TParagraph& FirstLineOf(TParagraph& cell);

// These pass over tables in the cell. They also take a paragraph that is no cell.
TParagraph* NextTextIn(const TParagraph& cell, const TParagraph& par);  // from one of its paragraphs on
// The first or last paragraph that says something; without any, the one that a text would go into.
TParagraph& FirstTextOf(TParagraph& cell);
const TParagraph& FirstTextOf(const TParagraph& cell);
TParagraph& LastTextOf(TParagraph& cell);
std::u16string TextOfCell(const TParagraph& cell);  // with line breaks between its paragraphs
// The text looks like the first one that it replaces. Undo is recorded where the cell's block records any.
void ReplaceTextOfCell(TParagraph& cell, std::u16string_view text);

}  // namespace vexa
