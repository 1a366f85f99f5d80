// What the return key and the page break key do, in text, lists, reports and tables.
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/headings.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/tables/cell_places.h"
#include "wordproc/engine/edit/typist.h"

namespace vexa {
namespace {

// Beside such a neighbour of a table there is no other way to get a paragraph.
bool TakesNoText(const TParagraph* neighbour) {
  return !neighbour || neighbour->ParagraphType() == qxIsTable ||
         neighbour->ParagraphType() == qxIsReportGroup || IsReportBand(neighbour);
}

// Itself, or with the cells below that are merged into it.
bool ReachesLastRow(const TParagraph& cell) {
  // Follows the merged cells down to the lowest one and asks whether that one's row is the last.
  // In a table of three rows, a cell of row 2 that is merged with the one below it in row 3 counts
  // as reaching the end.
  const TParagraph* part = &cell;
  while (const TParagraph* below = MergedCellBelow(*part)) part = below;
  return !part->ParentPar()->NextPar();
}

bool EndsList(const TParagraph& par) {
  return par.ParagraphType() == qxIsHTML_LI && !par.NextPar() && par.ParentPar() &&
         par.ParentPar()->ParagraphType() == qxIsHTML_UOL;
}

// Other programs put a bookmark round each heading that a table of contents names. What is
// typed behind the heading belongs to neither.
int BehindMarksOfHeading(const TParagraph& par, int pos) {
  // The place moves only in a heading, and only if nothing but bookmarks stands between it and the
  // end. With seven letters and bookmarks at 7 and 8, place 7 becomes 9, while place 3 stays 3
  // because a letter follows.
  const TQXRTFStyleElement* style = par.ABaseStyleElement();
  if (HeadingLevel(par) == 0 && !(style && IsHeadingStyle(*style))) return pos;
  int end = pos;
  for (const TQXTextObj* mark; (mark = par.GetObjectRef(end)) && mark->ObjType() == qxobjBookmark;) ++end;
  return end == par.CharCount() ? end : pos;
}

}  // namespace

// False means that the input was refused. True also covers the cases where NewParagraph returns
// null because it made no paragraph, as when a page break in a cell only toggles the flag of its
// row.
bool Typist::BreakParagraph(bool pageBreak) {
  const TProtectProp protection = engine_.ProtectedProp();
  // At the end of a paragraph this protection setting lets a new one be inserted without asking
  // RefusedInput, unless editing after protected text is forbidden as well.
  const bool free =
      AtEnd() && protection.Has(ppInsertBetweenProtectedPar) && !protection.Has(ppNoEditAfterProtection);
  if (!free && RefusedInput(qxNoInsertPar).Has(qxNoInsertPar)) return false;

  // This comes before the split, which then works on a paragraph that has already lost its number.
  if (!engine_.editOptionsEx3.Has(qxDontClearNumberingInEmptyPar)) EndEmptyNumbering();
  // Both values are read before NewParagraph changes the paragraph that they describe.
  const bool endsHidden = EndsHidden(Par());
  const Colour ground = GroundOf(Par());
  TParagraph* created = NewParagraph(pageBreak);
  // NewParagraph sets split_ only for a plain return that splits text. After the other cases,
  // including those that create nothing, everything is formatted anew.
  if (!split_) state_.needFullReformat = true;
  if (!created) return true;
  if (endsHidden && !pageBreak && created->CharCount() > 0 && HidesEachCharacter(*created))
    created->SetHidden(true);
  cursor_.switches.showCAtLineEnd = true;
  // A search also finds text in cells that are merged away, where no move leads. Typing goes on there.
  const TParagraph* cell = created->Cell();
  const bool isMergedAway = cell && cell->Has(paprColMerge);
  // Where the cursor cannot move to the new paragraph, its place is set directly, so that typing
  // goes on in the new paragraph all the same.
  if (isMergedAway || !cursor_.MoveTo(created, 0)) cursor_.SetPlace({created, 0});
  cursor_.LeaveGround(ground);
  created->SetLoadedCharAttr(document_.DefaultAttr()->CharAttr());
  return true;
}

// Return in a numbered paragraph without text takes the number away. Merge fields, hyperlinks and
// bookmarks do not count as text here.
void Typist::EndEmptyNumbering() {
  TParagraph& par = Par();
  if (!par.AGet(attr::NumberStyle) ||
      !par.Empty({.exceptForObjects = {qxobjMergeField, qxobjHyperlink, qxobjBookmark}}))
    return;
  Save(par, qxuUpdateAttr, qxutInput);
  par.ADel(attr::NumberStyle);
  par.ADel(attr::NumberLevel);
  par.MarkStale();
  // Without a left indent of its own the paragraph keeps its first line indent too. Otherwise the
  // first line indent is folded into the left one: 720 with a first line of -360 becomes 360.
  const std::optional<int> left = par.AGet(attr::IndentLeft);
  if (!left) return;
  const int first = par.IndentFirst();
  par.ADel(attr::IndentFirst);
  if (first == *left)
    par.ADel(attr::IndentLeft);
  else
    par.SetIndentLeft(*left + first);
}

// Called when the paragraph already stands in the document, because undoing an insertion means
// deleting it. Null passes through without a record.
TParagraph* Typist::Inserted(TParagraph* par) {
  if (par) Save(*par, qxuDeletePar, qxutInput);
  return par;
}

// The cases are tried from the most special to the plain split, and their order matters: the place
// beside a table has to be tested before the return is taken as one inside a cell. Null means that
// no paragraph was made.
TParagraph* Typist::NewParagraph(bool pageBreak) {
  TParagraph& par = Par();
  TQXRTFDataBlock* block = par.RTFData();
  // If something stands before the group, the new paragraph becomes its first child; a group that
  // comes first gets the paragraph in front of it.
  if (par.ParagraphType() == qxIsReportGroup)
    return Inserted(par.PrevPar() ? par.PrependChildren(TParagraph::Create(block))
                                  : par.SetPrevPar(TParagraph::Create(block)));
  if (TParagraph* beside = ParagraphBesideTable()) return beside;
  if (par.ParagraphType() == qxIsTableRow) return BreakRow(pageBreak);
  if (par.IsTable()) return nullptr;
  if (pageBreak && par.ParentRow()) {
    TogglePageBreakOfRow(*par.ParentRow());
    return nullptr;
  }

  const int pos = BehindMarksOfHeading(par, Pos());
  const bool atEnd = pos >= par.CharCount();
  // Return at the end of the last item splits the list around it instead of the item, which leads
  // out of the list. In a table the item is split like other text.
  if (!pageBreak && atEnd && EndsList(par) && !par.ParentTable()) return par.ParentPar()->SplitAt(0);
  TParagraph* second = par.SplitAt(pos);
  if (pageBreak)
    second->Include(paprNewPage);
  else
    split_ = &par;
  // A paragraph begun at the end of another one in a cell does not take over its borders.
  if (atEnd && par.ParentTable()) second->ADelAllFromTo(attr::kFirstBorder, attr::BorderFlags);
  return second;
}

// Makes a paragraph before the table when the caret is at the very start of its first cell, or
// behind it when the caret is at the end of its last one. If the neighbour there can take text,
// the result is null and return acts inside the cell.
TParagraph* Typist::ParagraphBesideTable() {
  const TParagraph& cell = Par();
  TParagraph* table = cell.Has(paprIsTable) ? cell.ParentTable() : nullptr;
  if (!table || betweenText || engine_.EditOptions().Has(qxNoEditOutsideTable)) return nullptr;
  const TParagraph& row = *cell.ParentPar();
  if (Pos() == 0 && !cell.PrevPar() && !row.PrevPar() && TakesNoText(table->PrevPar()))
    return Inserted(table->SetPrevPar(TParagraph::Create(table->RTFData())));
  if (AtEnd() && !cell.HasChildren() && !cell.NextPar() && ReachesLastRow(cell) &&
      TakesNoText(table->NextPar()))
    return Inserted(table->SetNextPar(TParagraph::Create(table->RTFData())));
  return nullptr;
}

// Depending on the option, return on a row either splits the table, which needs a row below, or
// duplicates the row and goes on in the first cell of the copy.
TParagraph* Typist::BreakRow(bool pageBreak) {
  TParagraph& row = Par();
  if (engine_.EditOptions().Has(qxBreakTableOnReturnInRow))
    return row.NextPar() ? TextParagraphFrom(row.SplitTable(false)) : nullptr;
  TParagraph* copy = Inserted(row.Duplicate());
  // Put also clears the flag, so a plain return does not hand on a page break that the original
  // row has.
  copy->Put(paprNewPage, pageBreak);
  return copy->ChildPar();
}

void Typist::TogglePageBreakOfRow(TParagraph& row) {
  TParagraph* table = row.ParentTable();
  // For a header row or row 0 the break belongs to the table as a whole.
  TParagraph* holder = table && (row.IsHeaderRow() || row.RowLogNr() == 0) ? table : &row;
  // The new state is worked out once, from the holder, so that the holder and its first text
  // paragraph end up the same even if they differed before.
  const bool breaks = !holder->Has(paprNewPage);
  for (TParagraph* par : {holder, TextParagraphFrom(holder)}) {
    Save(*par, qxuUpdatePROP, qxutInput);
    par->Put(paprNewPage, breaks);
    par->MarkStale();
  }
}

}  // namespace vexa
