/*
 * Lets text dragged from this editor or another one land in the document. While the drag goes on,
 * Over answers whether a drop is welcome and moves the cursor along to show the place. On release,
 * Text repeats the checks, and Transfer copies or moves the text. Both paths use AcceptedEditor,
 * Target and CursorAccepts, so that they judge the source and the place by the same rules. What
 * they share is the state of the editor and its cursor, since nothing about the drag is stored
 * here.
 */
#include "editor/window/drop.h"

#include "editor/objects/editor_change.h"
#include "wordproc/core/document/contents.h"

namespace vexa {

TQXCustomRtfEdit* Drop::AcceptedEditor(TObject* source) const {
  const TQXClipboardOptions options = editor_.clipboardOptions;
  auto* editor = As<TQXCustomRtfEdit>(source);
  // The last test also refuses a source that is no editor at all, because a null pointer differs
  // from this editor too.
  const bool refused = editor_.Readonly() || options.Has(qxcoNoInternalDragAndDrop) ||
                       (options.Has(qxcoNoDragAndDropFromOutside) && editor != &editor_);
  return refused || !editor_.CheckHasBody() ? nullptr : editor;
}

PositionHit Drop::Target(TQXPoint point) {
  // This fills mousePlace, which the hit test below reads, so it has to come first.
  editor_.CalcMousePageAtXY(point);
  TQXRTFPositionAtXYModes modes;
  modes.Put(qxRTFData_HasPriority, Has(qxAllowDrawDropBetweenTextBlocks));
  return engine_.GetRTFPositionAtXY(editor_.mousePlace.twips, true, modes);
}

// The cursor cannot follow there, since it would lose the selection.
bool Drop::LeadsToOtherText(const TQXCustomRtfEdit& source, const PositionHit& target) const {
  return Has(qxAllowDrawDropBetweenTextBlocks) && &source == &editor_ && target.place &&
         target.block != editor_.ActiveText() && !target.block->Readonly();
}

// ---- While it is dragged ----

bool Drop::Over(TObject* source, TQXPoint point) {
  const TQXCustomRtfEdit* from = AcceptedEditor(source);
  bool accept = from != nullptr;
  if (from) {
    const PositionHit target = Target(point);
    // Both cases accept without moving the cursor: the view is scrolling, or the point lies in
    // another text block.
    if (editor_.CheckAutoScroll(point) || LeadsToOtherText(*from, target)) return true;
    accept = Has(qxAllowDrawDropBetweenTextBlocks) || !target.block || target.block == editor_.ActiveText();
  }
  if (accept && !editor_.clipboardOptions.Has(qxcoDontMoveCursorDuringDrag)) {
    const Restored quiet(Cursor().switches.dontCallShowCursor, true);
    Cursor().SetSelectText(false);
    // The cursor is kept inside its data block when source and target share one document.
    accept = editor_.CPMoveTo(point, from->RTFData() == editor_.RTFData()) && CursorAccepts(*from);
  }
  // The event is asked about refused drags only, and a handler that sets accept has the last word.
  if (!accept) Fire(events_.OnDragOver, source, point, accept);
  return accept;
}

bool Drop::CursorAccepts(const TQXCustomRtfEdit& source) {
  TQXTextObj* field = editor_.FieldAtCP(true);
  // With field names shown, the cursor moves to the field itself. The exchange also clears the
  // local pointer, so the rules for text inside a field no longer apply.
  if (field && editor_.ShowMergeFieldNames()) Cursor().MoveTo(std::exchange(field, nullptr));
  if (engine_.IsProtected(Cursor().ActiveParagraph(), Cursor().ActivePosInPar(), true).Has(qxNoInsertChar))
    return false;
  if (!field) return true;
  // The options point in opposite directions: images are welcome in a field unless forbidden,
  // while merge fields are refused unless enabled.
  const TQXSelectionContents dragged = source.TextCursor()->SelectionContents();
  return !Has(qxDontAllowDragTextInFields) &&
         !(dragged.Has(qxImages) && Has(qxDontAllowDragImagesInFields)) &&
         !(dragged.Has(qxMergeFields) && !Has(qxEnableDragFieldsInFields));
}

// ---- When it is let go ----

void Drop::Text(TObject* source, TQXPoint point) {
  StopAutoScroll();
  bool handled = false;
  Fire(events_.OnDragDrop, source, point, handled);
  TQXCustomRtfEdit* from = handled ? nullptr : AcceptedEditor(source);
  if (!from || !from->IsSelected()) return;
  bool abort = false;
  Fire(events_.BeforeDropText, point, Target(point).place, *from, abort);
  if (abort) return;

  // The place is looked up again, so that changes made by a BeforeDropText handler are taken into
  // account.
  const PositionHit target = Target(point);
  if (LeadsToOtherText(*from, target)) {
    if (!engine_.IsProtected(target.place.par, target.place.pos, false).Has(qxNoInsertChar) &&
        editor_.MayLeaveRTFDataBlock(target.block) && editor_.Changing())
      Transfer(*from, target.place);
    return;
  }
  const bool sameDocument = from->RTFData() == editor_.RTFData();
  if (target.block && target.block != editor_.ActiveText() && !Has(qxAllowDrawDropBetweenTextBlocks)) return;
  Cursor().SetSelectText(false);
  if (!editor_.CPMoveTo(point, sameDocument || editor_.BodyIsActiveAndRestricted())) return;
  // Text dropped onto its own selection stays as it is.
  if (!CursorAccepts(*from) || (sameDocument && Cursor().InsideSelection(true)) || !editor_.Changing())
    return;
  // This changes the source's selection, so it must run before Transfer reads that selection.
  if (!editor_.clipboardOptions.Has(qxcoNoAutoSelSpaceExtension)) TakeSpaceAlong(*from->TextCursor());
  Transfer(*from, Cursor().Place());
}

// Whole words that land at the start or the end of a word bring the blank that is missing there.
void Drop::TakeSpaceAlong(TQXRTFDataCursor& source) const {
  // Take "big" from "a big dog". Dropped right before "cat" in "the cat", it has a blank only on
  // its left, so the selection grows at its end to "big ". Dropped right after "the", it has a
  // blank only on its right, so the start moves back to give " big". Both give "the big cat".
  // Inside a word or between two blanks both neighbours are alike, and nothing is added.
  const auto [start, end] = source.Selection();
  if (!start || source.HasFieldSelection() || source.ParBlockCount() > 0) return;
  const bool wholeWords = start.par->IsSpace(start.pos - 1) && !start.par->IsSpace(start.pos) &&
                          !ObjectAt(start) && !end.par->IsSpace(end.pos - 1) && end.par->IsSpace(end.pos);
  const auto [par, pos] = Cursor().Place();
  if (!wholeWords || par->IsSpace(pos) == par->IsSpace(pos - 1)) return;
  par->IsSpace(pos) ? source.SelectionShiftStart(-1) : source.SelectionExtend(1);
}

void Drop::RemoveDraggedText(TQXCustomRtfEdit& source) {
  TQXRTFDataCursor& cursor = *source.TextCursor();
  const TQXSelectionContents contents = cursor.SelectionContents();
  if (TParagraph* cell = cursor.Selection().start.par;
      cell && cursor.ParBlockCount() > 0 && contents.Has(qxSelCompleteTable)) {
    if (cursor.IsSelectionProtected()) return;
    source.HideSelection();
    // DeleteTable takes no argument, so the cursor is first put into a cell of the table that is
    // meant.
    cursor.SetPlace({cell, 0});
    source.DeleteTable();
    return;
  }
  // Protection is overridden only when merge fields are dragged within this editor, where Transfer
  // inserts them again.
  const bool takesFields = contents.Has(qxMergeFields) && source.Has(ppIsInsertpoint) && &source == &editor_;
  source.ClearSelection({.overrideProtection = takesFields});
}

void Drop::Transfer(TQXCustomRtfEdit& source, TextPlace to) {
  const bool withinEditor = &source == &editor_, wereFields = Cursor().HasFieldSelection();
  // Within one editor a drop moves the text. From another editor it copies, unless the option asks
  // for deletion and the source agrees to be changed.
  const bool moves =
      withinEditor || (editor_.clipboardOptions.Has(qxcoAlwaysDeleteInDragSource) && source.Changing());
  const std::u16string_view format = withinEditor ? kNativeFormatName : kNativeFileFormatName;
  // The text is taken out as a string before anything is removed; if it is empty, neither editor
  // is touched.
  const std::string text = source.AsANSIString(format, {.onlySelection = true});
  if (text.empty()) return;
  source.TextCursor()->SetLockSelection(false);
  editor_.NewUndolevel();
  {
    const UndoStep step(*editor_.RTFData(), Has(qxActivateUndo));
    // The marker keeps the landing place while the removal shifts the text: if 4 characters before
    // position 10 of the same paragraph go, the text must land at 6.
    const TextMarker target(Cursor(), to);
    if (moves) RemoveDraggedText(source);
    editor_.HideSelection();
    if (target.Place()) {
      editor_.SetActiveText(target.Place().par->RTFData());
      Cursor().SetPlace(PlaceInText(target.Place()));
    }
    const int start = editor_.CPPosition();
    editor_.LoadFromString(text, format, false);
    // The inserted text ends up selected: with the cursor at 20 before loading and at 25 after it,
    // 5 characters from 20 on.
    if (const int length = editor_.CPPosition() - start; withinEditor && length > 0) {
      editor_.SetSelPosLen(start, length);
      Cursor().SetHasFieldSelection(wereFields);
    }
  }
  editor_.ChangeApplied();
  editor_.ReformatAll({}, true);
}

}  // namespace vexa
