// The editor's rules for moving the cursor, and jumps to tables, objects and breaks.
#include "editor/editor.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/cursor/text_walk.h"

namespace vexa {
namespace {

// When one of these moves leaves a field of a form, MoveInForm looks for the previous field
// instead of the next.
constexpr Set<TQXMoveMode> kBackwardMoves{
    qxmLStart,     qxmPagUp, qxmCLeft,      qxmCUp,     qxmWLeft,    qxmStartOfSelection,
    qxmFieldStart, qxmRowUp, qxmColumnLeft, qxmTableUp, qxmPrevLayer};

// Steps before it tests, so the character at the starting place is never the result. The place is
// empty when the text ends without a match.
template <class Test>
TextPlace NextCharacterWhere(TextPlace place, bool back, Test test) {
  while (TQXRTFDataCursor::CPMoveStep(back, place))
    if (test(place)) return place;
  return {};
}

// Tests the given paragraph too, so callers pass the neighbour of the one they start from.
template <class Test>
TextPlace FirstParagraphWhere(TParagraph* par, bool back, Test test) {
  while (par && !test(*par)) par = back ? par->Prev() : par->Next();
  return {par, 0};
}

TextPlace NextItem(TextPlace from, TQXMoveItemMode mode, bool back) {
  // Closing halves are passed over, so that an object with two halves is one stop and not two.
  const auto object = [&](TQXTextObjType type) {
    return NextCharacterWhere(from, back, [type](TextPlace place) {
      const TQXTextObj* found = ObjectAt(place);
      return found && found->ObjType() == type && !found->IsEndTag() &&
             (type != qxobjImage || found->IsImage());
    });
  };
  // The break of a row stands before the cell that the cursor was put into.
  const auto flagged = [&](TParOneProp flag) {
    // Without the second test, a search backwards from that cell would find the break of its own
    // row again.
    return FirstParagraphWhere(back ? from.par->Prev() : from.par->Next(), back, [&](TParagraph& par) {
      return par.Has(flag) && TextParagraphFrom(&par) != from.par;
    });
  };
  switch (mode) {
    case qxMoveHighlight:
      return NextCharacterWhere(from, back,
                                [](TextPlace place) { return place.par->CharAttr(place.pos) & kCharHot; });
    case qxMoveTable: {
      // Inside a table the search starts beside the whole table, so going back does not find the
      // one that holds the cursor.
      const TParagraph* start = from.par->ParentTable() ? from.par->ParentTable() : from.par;
      return FirstParagraphWhere(back ? start->Prev() : start->Next(), back,
                                 [](const TParagraph& par) { return par.ParagraphType() == qxIsTable; });
    }
    case qxMovePagebreak: return flagged(paprNewPage);
    case qxMoveSectionBreak: return flagged(paprNewSection);
    case qxMoveBookmark: return object(qxobjBookmark);
    case qxMoveImage: return object(qxobjImage);
    case qxMoveHyperlink: return object(qxobjHyperlink);
    case qxMoveAnnotation: return object(qxobjAnnotation);
    case qxMoveField: return object(qxobjMergeField);
    case qxMoveFootnote: return object(qxobjFootnote);
    default: return {};
  }
}

}  // namespace

bool EditorCommands::LeaveClosedMarginText() {
  const TQXRTFDataBlock* block = ActiveText();
  const bool closed = block && ((block->Kind() == qxIsHeader && Has(qxDontEnterHeaderOnClick)) ||
                                (block->Kind() == qxIsFooter && Has(qxDontEnterFooterOnClick)));
  if (closed) GotoBody();
  return closed;
}

bool EditorCommands::MovePosition(TQXMoveMode how, bool doSelection) {
  if (LeaveClosedMarginText()) return false;
  // These moves depend on lines and pages, so the layout has to be up to date before the cursor
  // moves.
  if (Set<TQXMoveMode>{qxmLStart, qxmLEnd, qxmPagUp, qxmPagDown, qxmCUp, qxmCDown}.Has(how)) UpdateLayout();
  return FormCompletion() ? MoveInForm(how, doSelection) : Memo()->c_move(how, doSelection);
}

TQXTextObj* EditorCommands::EnclosingField() const {
  return Memo()->OpenCodeAt(TextCursor()->ActiveParagraph(), ActivePosInPar(), {qxobjMergeField});
}

// Tries the ordinary move first. If that ends outside all fields, the cursor returns to the marker
// and jumps to a neighbouring field instead; Home asks for the next field counted from the start,
// End for the previous one counted from the end. The marker is dropped at the beginning and
// collected at the end, so a new early return between the two would leave it behind.
bool EditorCommands::MoveInForm(TQXMoveMode how, bool doSelection) {
  TQXRTFDataCursor& cursor = *TextCursor();
  // This method reports the change of field itself, once the final place is known, so the cursor
  // must not do so on the way.
  const Restored quiet(cursor.switches.dontCallOnEditFieldFocus, true);
  const int start = cursor.DropMarker();
  const auto goBack = [&] {
    HideSelection();
    cursor.SetSelectText(false);
    cursor.GotoMarker(start);
  };
  TQXTextObj* const left = EnclosingField();
  bool moved = Memo()->c_move(how, doSelection);
  if (!EnclosingField()) {
    goBack();
    if (kBackwardMoves.Has(how) || how == qxmEnd)
      MoveToPreviousField(how == qxmEnd);
    else
      MoveToNextField(how == qxmHome);
    moved = EnclosingField() != nullptr;
  }
  if (TQXTextObj* entered = EnclosingField(); entered != left) {
    bool abort = false;
    if (left) DoEditFieldFocus(left->Name(), false, left, abort);
    // The field is looked up again, because the handler for leaving may have moved the cursor. If
    // either handler aborts, the cursor returns to where it started.
    if ((entered = EnclosingField())) DoEditFieldFocus(entered->Name(), true, entered, abort);
    if (abort || !entered) goBack();
  }
  cursor.CollectMarker(start);
  return moved;
}

bool EditorCommands::CPMoveToItem(TQXMoveItemMode mode, bool previous) {
  // qxMoveNextItem repeats the kind used last. Before any other kind was used it stays as it is,
  // and NextItem then finds nothing.
  if (mode == qxMoveNextItem) mode = lastMoveToItem_;
  lastMoveToItem_ = mode;
  if (mode == qxMoveHeader || mode == qxMoveFooter)
    return MoveToMarginText(mode == qxMoveHeader ? qxIsHeader : qxIsFooter);
  const TextPlace from = TextCursor()->Place();
  return from && TextCursor()->MoveTo(NextItem(from, mode, previous));
}

bool EditorCommands::MoveToMarginText(TQXPagePropertyKind kind) {
  // With the cursor already in a text of this kind, or without an active text, the command goes on
  // to the next layer.
  if (!ActiveText() || ActiveText()->Kind() == kind) return MovePosition(qxmNextLayer);
  TQXRTFDataBlock* block = RTFData()->FindAny(
      {kind}, {qxraOnAllPages, qxraOnOddPages, qxraOnEvenPages, qxraOnFirstPage, qxraOnLastPage,
               qxraNotOnFirstAndLastPages, qxraNotOnLastPage, qxraNotOnFirstPage});
  if (block) SetActiveText(block);
  return block != nullptr;
}

// ---- Positions

TextPosition EditorCommands::GetPosition() {
  UpdateLayout();
  const TextPlace caret = TextCursor()->Place();
  if (!caret) return {};
  // Lines and paragraphs count from 0 over the whole text. With paragraphs of 3 and 2 lines before
  // it, a caret in the second line of the third paragraph gets lin 1 + 3 + 2 = 6 and par 2.
  TextPosition position{.pos = CPPosition(), .lin = caret.par->LineOfPos(caret.pos), .posInPar = caret.pos};
  for (const TParagraph* par = caret.par->Prev(); par; par = par->Prev(), ++position.par)
    position.lin += par->LineCount();
  return position;
}

void EditorCommands::SetPosition(TextPosition to) {
  if (to.pos != 0 || to == TextPosition{}) return SetCPPosition(to.pos);
  UpdateLayout();
  TextPlace place;
  int lines = 0, number = 0;
  for (TParagraph* par = FirstParOf(ActiveText()); par && !place; par = par->Next(), ++number) {
    if (to.lin != 0 && to.lin >= lines && to.lin < lines + par->LineCount())
      place = {par, par->LineOffset(to.lin - lines)};
    else if ((to.par != 0 || to.posInPar > 0) && number == to.par)
      place = {par, to.posInPar};
    else if (!par->Next())
      place = EndOfParagraph(par);
    lines += par->LineCount();
  }
  TextCursor()->MoveTo(place);
}

int EditorCommands::ActiveLineStart() {
  UpdateLayout();
  return ActiveParagraph() ? ActiveParagraph()->LineOffset(TextCursor()->ActiveLine()) : 0;
}

int EditorCommands::ActiveLineLen() {
  UpdateLayout();
  return ActiveParagraph() ? ActiveParagraph()->LineLength(TextCursor()->ActiveLine()) : 0;
}

}  // namespace vexa
