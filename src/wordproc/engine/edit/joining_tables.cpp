// Makes one table of adjacent ones, and merged cells of those that differ in width.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/undo/document_undo.h"
#include "wordproc/engine/edit/engine_edit.h"

namespace vexa {
namespace {

// Returns how many of the tables that follow it directly were joined.
int JoinNextTables(TParagraph& table, int atMost, bool withUndo) {
  const auto isTable = [](const TParagraph* par) { return par && par->ParagraphType() == qxIsTable; };
  // Leaves before anything is saved for undo when there is nothing to join.
  if (!isTable(&table) || !isTable(table.NextPar())) return 0;
  if (withUndo) table.Document()->UndoBufferSaveTo(&table, qxuReplaceParTotal, qxutChangeTable);
  // The table as a whole has been saved above, so the block's own recording is off while the
  // children move.
  const BlockRecording paused(table.RTFData(), false);
  int joins = 0;
  for (; joins < atMost && isTable(table.NextPar()); ++joins) {
    TParagraph& next = *table.NextPar();
    // Must come before the children are unlinked, or the saved table would be empty.
    if (withUndo) table.Document()->UndoBufferSaveTo(&next, qxuInsertPar, qxutChangeTable);
    if (next.HasChildren()) table.AppendChildren(next.UnlinkChildren());
    // With this table gone, the one behind it becomes the next paragraph, which is how the loop
    // advances.
    next.DeleteParagraph();
  }
  table.IncludeProps({paprMustInit, paprMustReformat});
  return joins;
}

}  // namespace

// Without a start paragraph it begins at the first one, or with onlyThis at the table around the
// caret; if there is none, the result is 0. With onlyThis at most one following table is joined.
int TQXRTFEngineEdit::CombineAdjacentTables(TParagraph* startPar, bool onlyThis) {
  const TParagraph* caret = Cursor()->ActiveParagraph();
  if (!startPar) startPar = !onlyThis ? FirstPar() : caret ? caret->ParentTable() : nullptr;
  const bool withUndo = EditOptions().Has(qxActivateUndo);
  int joins = 0;
  {
    const UndoStep step(*RTFData(), withUndo);
    // A table takes in the whole run behind it, so three in a row count as 2 joins and the walk
    // goes on behind them.
    for (TParagraph* par = startPar; par; par = onlyThis ? nullptr : par->NextPar())
      joins += JoinNextTables(*par, onlyThis ? 1 : INT32_MAX, withUndo);
  }
  ReformatAll();
  return joins;
}

int TQXRTFEngineEdit::CreateMergeCells(TParagraph* startPar) {
  int changed = 0;
  {
    const UndoStep step(*RTFData(), EditOptions().Has(qxActivateUndo));
    for (TParagraph* par = startPar ? startPar : FirstPar(); par; par = par->Next())
      if (par->ParagraphType() == qxIsTable && par->CreateMergedCells()) ++changed;
  }
  // Runs after the undo step has closed, and just when a table was changed.
  if (changed > 0) ReformatAll();
  return changed;
}

}  // namespace vexa
