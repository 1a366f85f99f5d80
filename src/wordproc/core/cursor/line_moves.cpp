// Moving up and down. The caret comes back to the column or the x offset that it started from, however short
// the lines on its way are, and in a table it stays in its column.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/line_offsets.h"
#include "wordproc/core/cursor/text_walk.h"

namespace vexa {

namespace {

// In the nearest row that starts a cell in this column; a shorter row gives its last one.
TParagraph* CellInNeighbourRow(const TParagraph& cell, bool up) {
  for (const TParagraph* row = cell.ParentPar(); row && (row = up ? row->PrevPar() : row->NextPar());) {
    TParagraph* found = row->Children(std::min(cell.ColNr(), row->ChildrenCount() - 1));
    if (found && !found->Has(paprRowMerge)) return found;
  }
  return nullptr;
}

TParagraph* ParagraphBelow(TParagraph* par) {
  for (const TParagraph* cell = par->Cell(); cell && cell->LastInnerChild() == par;
       cell = cell->ParentCell()) {
    if (TParagraph* below = CellInNeighbourRow(*cell, false)) return below;
    const TParagraph* table = cell->ParentTable();
    if (!table) break;
    par = table->LastInnerChild();
  }
  return TextParagraphFrom(par->Next());
}

TParagraph* ParagraphAbove(TParagraph* par) {
  const TParagraph* table = par->Has(paprIsTable) ? par->ParentTable() : nullptr;
  if (table)
    if (const TParagraph* above = CellInNeighbourRow(*par, true)) return above->LastInnerChild();
  const TParagraph* from = table ? table : par;
  const TParagraph* before = from->PrevPar();
  const TParagraph* lastRow = before && before->ParagraphType() == qxIsTable ? before->LastChild() : nullptr;
  if (!lastRow || !lastRow->HasChildren()) return TextParagraphBackFrom(from->Prev());
  const TParagraph* cell =
      lastRow->Children(table ? std::min(par->ColNr(), lastRow->ChildrenCount() - 1) : 0);
  const TParagraph* start = cell->Has(paprRowMerge) ? CellInNeighbourRow(*cell, true) : nullptr;
  return (start ? start : cell)->LastInnerChild();
}

}  // namespace

bool TQXRTFDataCursor::MoveByLine(bool up) {
  if (switches.noManualChange) return false;
  if (!caret_) return FinishMove({});
  int line = ActiveLine();
  const bool byX = engine_ && !EngineHas(qxDisableXPosLineUpDown);
  const int column = std::max(switches.maxPosInLine, caret_.pos - caret_.par->LineOffset(line));
  const int x = byX ? std::max(switches.maxPosInLineX, CursorPosX()) : 0;

  TParagraph* par = caret_.par;
  if (up ? line > 0 : line < par->LastLine()) {
    line += up ? -1 : 1;
  } else {
    par = up ? ParagraphAbove(par) : ParagraphBelow(par);
    line = up && par ? par->LastLine() : 0;
  }
  if (!par) return FinishMove({});

  const CaretOffset offset =
      byX && par->LineCount() > 0 ? OffsetAtX(*par, line, x) : OffsetAtColumn(*par, line, column);
  // The end of one line and the start of the next are the same offset.
  const bool onlyShownElsewhere = caret_ == TextPlace{par, offset.pos};
  switches.showCAtLineEnd = offset.atLineEnd;
  const bool moved = FinishMove({par, offset.pos}) || onlyShownElsewhere;
  switches.maxPosInLine = column;
  switches.maxPosInLineX = x;
  return moved;
}

bool TQXRTFDataCursor::MoveDownLine() {
  return MoveByLine(false);
}

bool TQXRTFDataCursor::MoveUpLine() {
  return MoveByLine(true);
}

}  // namespace vexa
