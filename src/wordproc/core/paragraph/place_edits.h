// What belongs to a place and not to the paragraph or row that stands there: page, column and section breaks,
// the marks of cells that are merged downwards, the line below a table, and which rows repeat as headings.
// Whoever inserts, copies, moves or removes paragraphs or rows hands it on with these, which record
// themselves for undo.
#pragma once

#include <array>
#include <optional>

#include "wordproc/core/cursor/text_place.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

constexpr TParProp kVerticalMerge{paprRowMerge, paprRowMergeFirst};

// Where the page or section that begins with a paragraph is marked: for a table at its first row. Columns are
// marked at the table itself.
TParagraph& HolderOfBreaks(TParagraph& par);
inline bool StartsSection(const TParagraph& par) {
  return par.Has(paprNewSection) && par.SectionID() != 0;
}
// The break before one paragraph comes to stand before the other, which keeps a section of its own.
void MoveBreaks(TParagraph& from, TParagraph& to);
void DropBreaks(TParagraph& par);  // records nothing
// The columns that begin with a paragraph: their number, gap, look and height.
using ColumnsStart = std::array<std::optional<int>, 4>;
ColumnsStart ColumnsOf(const TParagraph& par);
void SetColumns(TParagraph& par, const ColumnsStart& columns);  // changes what they name, records nothing
// Gives the cells of a row a bottom line. That of a merged cell belongs to its first one.
void DrawLineBelow(const TParagraph& row);
bool HasLineBelow(const TParagraph& row);
// Another row comes to stand at this side. Where the row's line is the one that ends its table there, it
// becomes the one between rows, if the table around likeRow says what that is.
void TakeLineBetweenRows(TParagraph& row, TOneBorderType side, const TParagraph& likeRow);
// After rows have changed their places: the frame of the table does not go along. Either may be nullptr.
void KeepFrame(TParagraph* formerFirst, TParagraph* formerLast);

// From a cell that goes to the one that was merged into it. Records nothing.
void HandOverContents(TParagraph& from, TParagraph& to);

// A copy beside it. One of a row is a heading where it stands among headings, and lengthens the merged cells
// that it parts.
TParagraph& InsertCopy(TParagraph& paragraphOrRow, const DuplicateOptions& options);
// Before it goes: its breaks stay, and so does the text of cells that go on below it. Links, fields and
// bookmarks that reach beyond it end before it, or begin behind it.
void LeavePlace(TParagraph& paragraphOrRow);
// These do the same for pairs alone, before all text goes: also that of the paragraphs below, or only its
// own.
void KeepPairsOutside(TParagraph& par);
void KeepPairsOutsideText(TParagraph& par);
// Before a part of a paragraph's text goes: pairs of which one half is in it end before it, or begin behind
// it, and a half alone takes its partner along. Returns where that part is now.
TextSpan KeepPairsWhole(TextSpan withinParagraph);
void SwapWithNext(TParagraph& paragraphOrRow);

inline bool HasLine(const TParagraph* cell, int side) {
  return (WithSidesOfBox(AGetDef(cell, attr::BorderFlags, 0)) & side) != 0;
}
inline bool ContinuesDown(const TParagraph* cell) {
  return cell && cell->Has(paprRowMerge);
}
inline bool ContinuesRight(const TParagraph* cell) {
  return cell && cell->Has(paprColMerge);
}

}  // namespace vexa
