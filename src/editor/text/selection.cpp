// Selecting, and deleting what is selected. The selection itself is the cursor's.
#include <algorithm>
#include <climits>

#include "editor/editor.h"
#include "editor/objects/editor_change.h"
#include "platform/runtime/scope_exit.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {
namespace {

// Makes the cursor's range that of the cells which are marked.
void SpanSelectedCells(TQXRTFDataCursor& cursor, const TParagraph& table) {
  TParagraph *first = nullptr, *last = nullptr;
  int count = 0;
  // Rows are the children of the table and cells those of the rows, so first and last follow
  // reading order.
  for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
    for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) {
      if (!cell->Has(paprCellIsSelected)) continue;
      if (count++ == 0) first = cell;
      // The range has to end in the innermost last paragraph of the cell, not at the cell itself.
      last = cell->LastInnerChild();
    }
  }
  // With no cell marked, both ends are null and the count is 0, which leaves no range.
  cursor.SetBlockS({first, 0});
  cursor.SetBlockE({last, last ? last->CharCount() : 0});
  cursor.SetBlockReverse(false);
  cursor.SetParBlockCount(count);
}

}  // namespace

// Also stores the start in selStart_, from which SetSelLength measures.
int EditorText::SelStart() {
  return selStart_ = TextCursor()->IsSelected() ? TextCursor()->SelStart() : CPPosition();
}

void EditorText::SetSelStart(int position) {
  selStart_ = position;
  SetCPPosition(position);
}

// Selects from selStart_, so SelStart() or SetSelStart() has to come first. A negative length
// reaches back: start 10 and length -4 put the cursor at 6.
void EditorText::SetSelLength(int length) {
  if (length == 0 && IsSelected()) {
    HideSelection();
    return;
  }
  // Added in 64 bits, because a start of 10 with a length of INT_MAX would overflow an int.
  SetCPPosition(static_cast<int>(std::clamp<int64_t>(int64_t{selStart_} + length, 0, INT_MAX)));
  const TextPlace end = TextCursor()->Place();
  TextCursor()->SetSelPosLen(selStart_, length);
  // Puts the cursor back at the far end, whatever place SetSelPosLen left it at.
  TextCursor()->SetPlace(end);
}

void EditorText::SetSelPosLen(int pos, int len, bool updateDisplay) {
  CheckHasBody();
  HideSelection();
  TextCursor()->SetSelPosLen(pos, len);
  if (updateDisplay) Repaint();
}

TextSpan EditorText::GetSelStartEnd() const {
  const TextPlace start = TextCursor()->GetBlockStart();
  return start ? TextSpan{start, TextCursor()->GetBlockEnd()} : TextSpan{};
}

void EditorText::EndTableSizing() {
  // MouseSizePar() also forgets a paragraph that has left its data block, so the rest runs only
  // for a live one.
  if (!MouseSizePar()) return;
  Self().FrameLine(qxNoFrameLine, 0);
  TextCursor()->mouse.sizePar = nullptr;
}

bool EditorText::HideSelection() {
  Memo()->desktopMarks.selectionBy2FingerTab = false;
  if (!Behaviour().IsSizingWithMouse()) EndTableSizing();
  // True only when there was a selection to hide; without one the painted buffer stays valid and
  // nothing is redrawn.
  if (!TextCursor()->HideSelection()) return false;
  Memo()->dBufferIsValid = false;
  Invalidate();
  return true;
}

ClearedText EditorText::ClearSelection(SelectionClearing how) {
  EndTableSizing();
  TQXRTFDataCursor& cursor = *TextCursor();
  TQXRTFDataBlock* block = cursor.RTFData();
  if (!block) return {};
  SaveChanging();

  const TQXSelectionContents contents = cursor.SelectionContents();
  // Some cells, but not the whole table. Such a selection is cleared only for a cut or to make
  // room; otherwise the result stays empty, though the layout is still asked for.
  const bool partOfTable = contents.Has(qxSelTableCells) && !contents.Has(qxSelCompleteTable);
  ClearedText cleared;
  if (inCutToClipboard_ || how.makesRoom || !partOfTable) {
    Document& document = *RTFData();
    const bool asStream = Has(qxActivateUndo) && clipboardOptionsEx.Has(qxcoUndoModeIsSaveAsStream);
    const UndoStep step(document, asStream);
    if (asStream) {
      // In this mode the whole document is stored once, and recording is then turned off so that
      // the deletions are not recorded a second time.
      document.UndoBufferSaveTo(nullptr, qxuStoreCursorPosAbsoluteIndex, qxutPaste);
      document.UndoStoreComplete(true);
      document.UndoDisable();
    }
    // Runs on every way out, even after an exception. Locals end in reverse order: first the
    // block's recording, then this, and the undo step last.
    const ScopeExit recordAgain([&] {
      if (asStream) document.UndoEnable();
    });
    const BlockRecording recording(block, block->ActivateUNDO() || Has(qxActivateUndo));
    cleared = cursor.ClearSelection(how);
    Memo()->dBufferIsValid = false;
  }
  DelayedReformat(false);
  ChangeApplied();
  return cleared;
}

bool EditorText::IsWholeTableSelected() const {
  const TQXRTFDataCursor& cursor = *TextCursor();
  return cursor.ParBlockCount() != 1 && cursor.SelectionContents().Has(qxSelCompleteTable);
}

void EditorText::LeaveRoomOfTable() {
  TQXRTFDataCursor& cursor = *TextCursor();
  TParagraph* const room = cursor.ActiveParagraph();
  // The paragraph is removed only when it is empty and another follows, which gives the cursor a
  // place to go.
  if (!room || !room->IsEmpty() || room->HasChildren() || !room->NextPar()) return;
  if (!room->PrevPar() || room->PrevPar()->ParagraphType() != qxIsTable) return;
  // Fetched before the removal, after which room can no longer be asked for its neighbour.
  TParagraph* const behind = room->NextPar();
  EditorChange(*this).RemoveParagraph(*room);
  cursor.SetPlace({behind, 0});
}

void EditorText::SelectAll() {
  if (Has(qxDisableSelectAll) || !CheckHasBody()) return;
  if (FormCompletion())
    TextCursor()->SelectThisField();
  else
    SetSelPosLen(0, INT_MAX);
}

void EditorText::SelectLine() {
  UpdateLayout();
  TextCursor()->SelectLine();
}

void EditorText::SelectWord() {
  TQXRTFDataCursor& cursor = *TextCursor();
  TParagraph* par = cursor.ActiveParagraph();
  if (!par) return;
  const auto inWord = [par](int pos) { return par->InText(pos) && !par->IsWordDelimiter(pos); };
  int start = cursor.ActivePosInPar();
  while (inWord(start - 1)) --start;
  // Between words, one delimiter is skipped: in "a  b" with the cursor at 2, start becomes 3 and
  // "b" is selected. With a further delimiter there, the selection stays empty.
  if (!inWord(start) && par->InText(start)) ++start;
  int end = start;
  while (inWord(end)) ++end;
  cursor.SelectFromHere(par, start);
  cursor.SetPlace({par, end});
  cursor.SelectToHere(par, end);
}

// Without a cell it takes the one the cursor is in; a paragraph outside any table changes nothing.
void EditorText::SelectCell(TParagraph* cell, bool add) {
  TQXRTFDataCursor& cursor = *TextCursor();
  if (!cell) cell = cursor.ActiveParagraph();
  if (cell) cell = cell->Cell();
  const TParagraph* table = cell ? cell->ParentTable() : nullptr;
  if (!table) return;

  const TParagraph* anchor = cursor.BlockS().par;
  // Even when adding, a selection begun in another table is dropped, so that the marks stay within
  // one table.
  if (!add || (anchor && anchor->ParentTable() != table)) cursor.HideSelection();
  if (cell->Has(paprCellIsSelected))
    cell->ExcludeProps({paprCellIsSelected, paprIsSelected});
  else
    cursor.SelectCell(cell, {.continueSelection = true});
  // Worked out afresh from the marks after either branch, as unmarking a cell may move either end
  // of the range.
  SpanSelectedCells(cursor, *table);
  Repaint();
}

bool EditorText::SelectPages(int startPage, int endPage) {
  if (!CheckHasBody()) return false;
  UpdateLayout();
  const TextPlace start = Memo()->GetFirstParOnPage(startPage);
  if (!start) return false;
  TextCursor()->MoveTo(start);
  TextCursor()->SelectFromHere(start.par, start.pos);

  TParagraph* last = Memo()->LastPar();
  // The selection ends where the next page begins: pages 1 to 2 of five, counted from 0, end at
  // the first paragraph of page 3. For the last page it is the end of the text.
  const TextPlace end = endPage < Memo()->PaintPageCount() - 1 ? Memo()->GetFirstParOnPage(endPage + 1)
                                                               : TextPlace{last, last->CharCount()};
  if (end) return TextCursor()->SelectToHere(end.par, end.pos);
  // The start has already been set, so a selection without an end is taken back.
  HideSelection();
  return false;
}

}  // namespace vexa
