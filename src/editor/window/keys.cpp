// The keys that move the cursor, delete, break paragraphs, and stand for commands.
#include <algorithm>

#include "editor/objects/editor_change.h"
#include "editor/window/keyboard.h"
#include "platform/text/unicode.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/tables/cell_text.h"

namespace vexa {

// Runs in a fixed order: the state is recorded, the handler is asked, the key acts, and FinishKey
// tidies up. The private methods read the modifiers from shift_, not from a parameter, so it has
// to be set before they run.
void Keyboard::KeyDown(int key, TShiftState shift) {
  keysDown_.insert(key);
  shift_ = shift;
  // Control and Shift may be pressed while a paragraph is being sized with the mouse; another key
  // ends the sizing.
  if (editor_.MouseSizePar() && key != kKeyControl && key != kKeyShift) {
    editor_.FrameLine(qxNoFrameLine, 0);
    Cursor().mouse.sizePar = nullptr;
  }
  // The handler can replace the key, and the code below goes by what it leaves. A key of 0 matches
  // no command.
  Fire(events_.OnKeyDown, key, shift);
  if (editor_.keyInLock || !engine_.HasData() || !editor_.CheckHasBody()) return;
  // When EditLinkTakes returns false the key ends here, without RunKey or FinishKey.
  if ((key == kKeySpace || key == kKeyTab || key == kKeyReturn) && !EditLinkTakes(key)) return;
  RunKey(key);
  FinishKey(key);
}

// A key whose press never arrived acts when it comes up.
void Keyboard::KeyUp(int key, TShiftState shift) {
  if (!keysDown_.contains(key)) KeyDown(key, shift);
  // Comes after the possible call of KeyDown, which enters the key in the set again.
  keysDown_.erase(key);
  Fire(events_.OnKeyUp, key, shift);
}

void Keyboard::RunKey(int key) {
  switch (key) {
    case kKeyBackspace: return Backspace();
    case kKeyTab: return Tab();
    case kKeyReturn: return Return();
    case kKeySpace: return Space();
    case kKeyPageUp:
    case kKeyPageDown: return MoveByPage(key == kKeyPageUp);
    case kKeyHome:
    case kKeyEnd: return MoveToEdge(key == kKeyHome);
    case kKeyLeft:
    case kKeyRight: return MoveSideways(key == kKeyLeft);
    case kKeyUp: return Move(qxmCUp, qxmLStart);
    case kKeyDown: return MoveDown();
    case kKeyInsert: return Insert();
    case kKeyDelete: return Delete();
    case kKeyEscape:
      EndAutomaticHyperlink();
      if (editor_.ExitEditor()) editor_.ShowCursor();
      return;
    default: return RunHotKey(key);
  }
}

void Keyboard::RunHotKey(int key) {
  // Redo is settled before the test for Ctrl alone, since Ctrl+Shift+Z would not get past it.
  const bool redo = (key == 'Z' && Exactly({ssCtrl, ssShift})) || (key == 'Y' && Exactly({ssCtrl}));
  if (redo && Has(qxActivateRedoHotkey)) editor_.Redo();
  if (!Exactly({ssCtrl})) return;
  if (key == 'A') editor_.SelectAll();
  if (key == kKeyMinus || key == kKeyPadMinus) ToggleSoftHyphen();
  if (key == 'Z' && Has(qxActivateUndoHotkey)) {
    editor_.Undo();
    editor_.typedHistory.Break();
  }
}

void Keyboard::FinishKey(int key) {
  // The comparisons rely on neighbouring key codes: left, up, right and down form one run, and
  // page up, page down, end and home another.
  if (key >= kKeyLeft && key <= kKeyDown) caret_.UpdatePos();
  editor_.LeaveClosedMarginText();
  if (key >= kKeyPageUp && key <= kKeyHome) editor_.InvalidatePreviewsLater();
  editor_.lastKeyTime = window_.Ticks();
}

// ---- Moves ----

void Keyboard::Move(TQXMoveMode how, std::optional<TQXMoveMode> elseSelectTo) {
  // Without Shift the selection goes before the cursor moves; with Shift the move extends it.
  if (!Held(ssShift)) editor_.HideSelection();
  engine_.CompleteSpellCheck();
  // If a selecting move fails, as with Shift+Up where there is no line above, the second mode
  // takes the selection to the edge of the line instead.
  if (!editor_.MovePosition(how, Held(ssShift)) && Held(ssShift) && elseSelectTo)
    editor_.MovePosition(*elseSelectTo, true);
  Cursor().GetCharAttr();
  editor_.RTFData()->NewUndolevel();
  editor_.typedHistory.Break();
}

void Keyboard::MoveSideways(bool left) {
  // Swapped before the mode is chosen, so that moves by word turn round as well as moves by
  // character.
  if (editor_.RTFData()->Has(qxWriteRightToLeft) && Has(qxSwapCursorKeysInRTLMode)) left = !left;
  Move(Held(ssCtrl) ? (left ? qxmWLeft : qxmWRight) : (left ? qxmCLeft : qxmCRight));
}

// A selection first runs to the end of the cell, and leaves it with the next step.
void Keyboard::MoveDown() {
  const auto [par, pos] = Cursor().Place();
  // The last line counts only if no text of the cell follows: the paragraph has no children, and
  // it is the cell itself or has no next paragraph.
  const bool inLastLineOfCell = par->Cell() && Cursor().ActiveLine() == par->LastLine() &&
                                !par->HasChildren() && (par->Has(paprIsTable) || !par->NextPar());
  // With 10 characters, position 4 selects to the end of the line, while position 9 goes on to the
  // move down.
  if (Held(ssShift) && inLastLineOfCell && pos < par->CharCount() - 1) return Move(qxmLEnd);
  Move(qxmCDown, qxmLEnd);
}

void Keyboard::MoveByPage(bool up) {
  // Ctrl alone scrolls and leaves the cursor where it is; the other combinations that get past
  // this line move it.
  if (Held(ssAlt) || (Held(ssShift) && Held(ssCtrl))) return;
  if (!Held(ssCtrl)) return Move(up ? qxmPagUp : qxmPagDown);
  editor_.ProcessScrollEvent(false, up ? ScrollCode::PageBack : ScrollCode::PageForward, 0);
  editor_.typedHistory.Break();
}

void Keyboard::MoveToEdge(bool start) {
  if (Held(ssAlt)) return;
  const auto [par, pos] = Cursor().Place();
  // Whether the cursor stands at the end of the text opposite to the one the key leads to.
  // Ctrl+Shift+Home at the very end, for instance, covers the whole text.
  const bool atOtherEdge =
      start ? pos >= par->CharCount() && par->IsLastPar() : pos == 0 && par->IsFirstPar();
  const TQXMoveMode toEdgeOfText = start ? qxmHome : qxmEnd;
  if (Held(ssCtrl) && Held(ssShift) && atOtherEdge) {
    editor_.MovePosition(toEdgeOfText);
    editor_.SelectAll();
    editor_.typedHistory.Break();
  } else {
    Move(Held(ssCtrl) ? toEdgeOfText : start ? qxmLStart : qxmLEnd);
  }
  editor_.ShowCursor();
}

// ---- Deleting ----

// Without a modifier it comes as a character.
void Keyboard::Backspace() {
  // Alt with Shift is tested first, because the test for Alt alone would also accept it.
  if (Held(ssAlt) && Held(ssShift) && Has(qxActivateRedoHotkey))
    editor_.Redo();
  else if (Held(ssAlt) && Has(qxActivateUndoHotkey))
    editor_.Undo();
  else if (!Held(ssAlt) && Held(ssCtrl) && editor_.Changing())
    DeleteWordBefore();
}

// Finds the start of the word, then sends as many backspaces through Input as typing them would
// take. In "one two  " with the cursor at 9, the blanks lead back to 7 and the letters to 4, so
// five go out. A line break stops both loops; right behind one, the minimum of one backspace
// removes the break itself.
void Keyboard::DeleteWordBefore() {
  const auto [par, pos] = Cursor().Place();
  int start = pos;
  while (start > 0 && par->IsSpace(start - 1) && !par->CharAtIs(start - 1, u'\n')) --start;
  while (start > 0 && par->CharItem(start - 1) > u' ' && !par->IsSpace(start - 1)) --start;
  const std::u16string_view word = par->CharItem().substr(start, pos - start);
  // A selection needs a single backspace. Otherwise a surrogate pair counts as one key, so its low
  // half is left out.
  const int keys = editor_.IsSelected() ? 1 : std::ssize(word) - std::ranges::count_if(word, IsLowSurrogate);
  editor_.RTFData()->NewUndolevel();
  Input(std::u16string(std::max(keys, 1), kBackspaceKey));
  editor_.typedHistory.Break();
}

// A word goes with the blanks on one of its sides.
void Keyboard::DeleteWordAtCursor() {
  const auto [par, start] = Cursor().Place();
  int end = start;
  const auto passOver = [&end, par = par](bool spaces) {
    while (par->InText(end) && par->IsSpace(end) == spaces) ++end;
  };
  // The kind of character at the cursor decides what is passed over first, blanks or letters.
  const bool onSpace = par->IsSpace(start);
  passOver(onSpace);
  // The other kind is added only if the cursor stands at a boundary. In "one two three", position
  // 4 deletes "two " and position 3 deletes " two", but position 5 deletes just "wo".
  if (par->IsSpace(start - 1) != onSpace) passOver(!onSpace);
  const std::u16string_view word = par->CharItem().substr(start, end - start);
  const int keys = std::ssize(word) - std::ranges::count_if(word, IsLowSurrogate);
  // At least one key is sent, so at the end of a paragraph, where the range is empty, it acts like
  // a plain Delete.
  Input(std::u16string(std::max(keys, 1), kDeleteKey));
}

void Keyboard::Delete() {
  if (!editor_.Changing()) return;
  editor_.RTFData()->NewUndolevel();
  if (!Held(ssShift) && !Held(ssCtrl)) return Input({&kDeleteKey, 1});
  // With a selection, Shift or Ctrl cuts it. Without one, Ctrl deletes a word and Shift does
  // nothing.
  if (editor_.IsSelected())
    editor_.CutToClipboard();
  else if (!Held(ssShift))
    DeleteWordAtCursor();
}

// ---- Inserting ----

void Keyboard::Insert() {
  if (Held(ssShift)) {
    if (editor_.Changing() && editor_.PasteFromClipboard()) editor_.ShowCursor();
    return;
  }
  if (Held(ssCtrl)) {
    editor_.CopyToClipboard();
    return;
  }
  // Insert on a report group adds an empty paragraph behind it and does not switch the typing
  // mode.
  if (TParagraph* group = Cursor().ActiveParagraph();
      group->ParagraphType() == qxIsReportGroup && editor_.Changing()) {
    const EditorChange change(editor_);
    TParagraph* par = group->SetNextPar(TParagraph::Create(group->RTFData()));
    // Saved once the paragraph is linked in, because undoing this step means deleting it.
    change.Save(par, qxuDeletePar);
    Cursor().MoveTo(par, 0);
    editor_.DelayedReformat(false);
    return editor_.ChangeApplied();
  }
  // With qxAlwaysInsert the key can switch inserting on but not off.
  if (!editor_.Inserting() || !Has(qxAlwaysInsert)) {
    editor_.SetInserting(!editor_.Inserting());
    editor_.DoUpdateEditState();
  }
  editor_.ShowCursor();
}

// Without a modifier it comes as a character.
void Keyboard::Space() {
  // Ctrl+Space only reports an update; Ctrl+Shift+Space types a no-break space.
  if (Exactly({ssCtrl})) editor_.StartUpdate(QXUPD_CTRLSPACE);
  if (!Exactly({ssCtrl, ssShift}) || !editor_.Changing()) return;
  EndAutomaticHyperlink();
  Input(u"\u00A0", engine_.codePage);
  editor_.RTFData()->NewUndolevel();
}

void Keyboard::Return() {
  char16_t lastChar = kReturnKey;
  // The handler may change lastChar, and the line below toggles a report group only if it is still
  // the return key.
  editor_.DoAfterCompleteWord(lastChar);
  // Stands before the test of Changing, since it serves text that is read-only.
  if (editor_.Readonly() && lastChar == kReturnKey) ToggleReportGroup(Cursor().ActiveParagraph());
  if (!editor_.input.wantReturns || !editor_.Changing()) return;
  EndAutomaticHyperlink();
  editor_.typedHistory.Add(kReturnKey);
  editor_.RTFData()->NewUndolevel();
  const bool inMargin = TQXPagePropertyKinds{qxIsHeader, qxIsFooter}.Has(editor_.ActiveText()->Kind());
  // Shift wins over Ctrl and gives a line break. Ctrl gives a page break, except in headers and
  // footers, where it ends the paragraph as usual.
  const char16_t key = Held(ssShift) ? u'\n' : Held(ssCtrl) && !inMargin ? kPageBreakKey : kReturnKey;
  Input({&key, 1});
}

void Keyboard::ToggleSoftHyphen() {
  const auto [par, pos] = Cursor().Place();
  // Changing is asked last, so no permission is sought for a key that would do nothing.
  if (!editor_.RTFData()->Has(qxUseHyphenation) || !par->InText(pos) || par->IsWordDelimiter(pos) ||
      !editor_.Changing())
    return;
  const EditorChange change(editor_);
  // The paragraph is saved before its attribute changes, or undo would restore the new state.
  change.Save(par, qxuReplaceParText);
  // Exclusive or: a second press at the same character removes the mark again.
  par->SetCharAttr(pos, par->CharAttr(pos) ^ kCharHyphen);
  par->MarkStale();
  editor_.DelayedReformat(true);
  editor_.ChangeApplied();
}

// ---- Tab ----

// False where the key has nothing to do with numbering.
bool Keyboard::ChangeNumberingLevel() {
  const auto [par, pos] = Cursor().Place();
  TQXSelectedTextAttrInterface& selection = editor_.SelectedTextAttr();
  const bool selected = editor_.IsSelected(), outwards = Exactly({ssShift});
  // A selection qualifies through its numbering, a bare cursor only at the start of a numbered
  // paragraph, so that Tab further on can still type a tab.
  const bool numbered =
      (selected && !selection.Numbering().Empty()) || (pos == 0 && par->NumberingLevel() > 0);
  if (!numbered || Has(qxTABDoesNotChangeNumlevel)) return false;
  const int level = par->NumberingLevel() + (outwards ? -1 : 1);
  // Returns true although nothing changes, so that Tab does not go on to insert a character.
  // Shift+Tab at level 1 would give 0 and ends here.
  if ((!selected && (level < 1 || level > kOutlineLevels)) || !editor_.Changing()) return true;
  if (selected) {
    editor_.RTFData()->NewUndolevel();
    outwards ? selection.DecNumberingLevel() : selection.IncNumberingLevel();
  } else {
    const EditorChange change(editor_);
    change.Save(par, qxuUpdateAttr, qxutChangeIndent);
    par->SetNumberingLevel(level);
    par->MarkStale();
  }
  editor_.DelayedReformat(false);
  editor_.ChangeApplied();
  return true;
}

void Keyboard::MoveToNeighbourCell(TParagraph& cell) {
  const bool back = Exactly({ssShift});
  TParagraph* target = back ? cell.PrevCell() : cell.NextCell();
  while (target && target->Has(paprColMerge)) target = back ? target->PrevCell() : target->NextCell();
  // Only a forward step past the last cell adds a row. The key is used up even if InsertRow fails.
  if (!target && !back && Has(qxAutoInsertRow) && editor_.Changing()) {
    if (editor_.InsertRow()) editor_.ChangeApplied();
    return;
  }
  if (const TParagraph* table = cell.ParentTable(); !target && table && !Has(qxNoEditOutsideTable))
    target = back ? table->PrevPar() : table->NextPar();
  // No cell and no paragraph beyond the table: cursor and selection stay as they are.
  if (!target) return;
  target = &FirstLineOf(*target);
  editor_.HideSelection();
  if (!Cursor().MoveTo(target, 0)) return;
  Cursor().GetCharAttr();
  editor_.typedHistory.Break();
  if (!Has(qxDontSelectCellOnSpreadsheetMovement) && target->CharCount() > 0) Cursor().SelectThisCell();
  editor_.ShowCursor();
}

void Keyboard::Tab() {
  constexpr uint32_t kTimeAfterFocus = 250;  // milliseconds; the key that has brought the focus is no input
  // ChangeNumberingLevel acts itself and returns true if it used the key, so it must not run with
  // Alt held.
  if (Held(ssAlt) || ChangeNumberingLevel()) return;
  if (Exactly({ssCtrl, ssShift})) return editor_.StartUpdate(QXUPD_CTRLSHIFTTAB);
  // Moving between fields comes before the test of wantTabs and so works without it.
  if (Has(qxTABMovesToNextEditField)) {
    Held(ssShift) ? editor_.MoveToPreviousField(false) : editor_.MoveToNextField(false);
    return;
  }
  if (!editor_.input.wantTabs || TimeSince(focusTime_) <= kTimeAfterFocus) return;
  EndAutomaticHyperlink();
  // Ctrl+Tab skips the movement between cells and reaches the branch that types a tab, even inside
  // a table.
  if (!Exactly({ssCtrl}) && Has(qxSpreadsheetCursorMovement) && editor_.InTable()) {
    if (TParagraph* cell = Cursor().ActiveParagraph()->Cell()) MoveToNeighbourCell(*cell);
  } else if (!editor_.Readonly() && editor_.Changing()) {
    editor_.RTFData()->NewUndolevel();
    Input(u"\t");
  }
}

}  // namespace vexa
