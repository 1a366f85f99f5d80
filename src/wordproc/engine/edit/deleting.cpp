// The backspace and delete keys, and deleting a page.
#include <unordered_set>
#include <utility>

#include "platform/runtime/restored.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/place_edits.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/tables/cell_places.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/engine/base/shown_alignment.h"
#include "wordproc/engine/edit/typist.h"

namespace vexa {
namespace {

// Bands and groups refer to each other, so the whole block is kept for undo.
class ReportUndo {
 public:
  // The pointer stays null when undo is not wanted or the document is not recording, so the
  // destructor closes a stream only if this constructor opened it.
  ReportUndo(TQXRTFDataCollectionBase& document, bool wanted)
      : document_(wanted && document.UndoState().Recording() ? &document : nullptr) {
    if (document_) document_->UndoStreamStart(qxutDeleteText);
  }
  ~ReportUndo() {
    if (document_) document_->UndoStreamEnd();
  }

 private:
  TQXRTFDataCollectionBase* document_;
};

// Both halves of a surrogate pair go together. Returns where the character started.
int DeleteCodePoint(TParagraph& par, int pos) {
  // First steps back from the second half of a pair to the first, then removes two units if a pair
  // starts there. For a pair at 4 and 5, a call with 5 moves to 4, deletes twice at 4 and returns
  // 4.
  if (SplitsCharacter({&par, pos})) --pos;
  if (SplitsCharacter({&par, pos + 1})) par.DeleteChar(pos);
  par.DeleteChar(pos);
  return pos;
}

using Paragraphs = std::unordered_set<const TParagraph*>;

// Gives the page's characters the deletion mark, but for halves of pairs that reach beyond it.
Paragraphs MarkTextOf(const TQXVirtPage& page) {
  Paragraphs marked;
  std::unordered_set<const TQXTextObj*> objects;
  for (const TQXVirtPage::Line& line : page.Lines()) {
    if (!line.par || line.par->IsTable() || line.Has(lineflag::Box | lineflag::Inactive)) continue;
    TParagraph& par = *line.par;
    const int from = par.LineOffset(line.lineNr), to = from + par.LineLength(line.lineNr);
    // An empty line of a text paragraph counts as well, so that an empty paragraph on the page
    // disappears with the rest.
    if (to > from || IsTextParagraph(par)) marked.insert(&par);
    par.AddFlagAttr(from, to, kCharDeleteMark);
    for (int pos = from; pos < to && par.HasObjects(); ++pos)
      if (par.IsCharObject(pos)) objects.insert(par.GetObjectRef(pos));
  }
  // A start or end tag whose partner lies outside the page loses its mark again. Deleting it would
  // leave the other half alone in the text.
  for (const TQXTextObj* object : objects) {
    const TQXTextObj* partner = object->IsStartTag() ? object->EndTag()
                                : object->IsEndTag() ? object->StartTag()
                                                     : nullptr;
    const TextPlace place = PlaceOfObject(object);
    if (partner && !objects.contains(partner))
      place.par->DelFlagAttr(place.pos, place.pos + 1, kCharDeleteMark);
  }
  return marked;
}

// Merged cells have no lines of their own: the one that they continue shows the text.
const TParagraph* ShownCell(const TParagraph* cell) {
  while (ContinuesRight(cell) && cell->PrevPar()) cell = cell->PrevPar();
  // From the cell where the horizontal merge begins, climbs as long as the part continues the one
  // above. A missing cell above ends the climb at the last part found.
  for (const TParagraph* part = cell; part; part = ContinuesDown(part) ? CellAbove(*part) : nullptr)
    cell = part;
  return cell;
}

// A row whose cells have all been emptied, or a table without any other.
bool IsUsedUp(const TParagraph& par, const Paragraphs& marked) {
  // A table goes once it has no rows left, which depends on its rows having been handled before
  // it.
  if (par.ParagraphType() == qxIsTable) return !par.HasChildren();
  for (const TParagraph* cell = par.ChildPar(); cell; cell = cell->NextPar())
    if (cell->CharCount() > 0 || cell->HasChildren()) return false;
  // An empty row alone is no reason to delete it: at least one of its cells must have been shown
  // on the page.
  bool wasOnPage = false;
  for (const TParagraph* cell = par.ChildPar(); cell; cell = cell->NextPar()) {
    const TParagraph* shown = ShownCell(cell);
    const bool onPage = marked.contains(shown);
    // A cell that shows its own text but was not on the page keeps the row. A merged cell shown
    // elsewhere does not keep it, since its text belongs to the other cell.
    if (shown == cell && !onPage) return false;
    wasOnPage |= onPage;
  }
  return wasOnPage;
}

void DeleteMarkedText(TQXRTFDataBlock& block, Paragraphs marked) {
  for (TParagraph* before = block.LastPar()->LastInnerChild(); before;) {
    // The predecessor is fetched before the body runs, because the paragraph may be gone by the
    // end of it.
    TParagraph* par = std::exchange(before, before->Prev());
    // Rows and tables are never marked by MarkTextOf, so they are tested ahead of the check for
    // marked paragraphs.
    if (par->IsTable() && IsUsedUp(*par, marked)) {
      LeavePlace(*par);
      par->DeleteParagraph();
      continue;
    }
    if (!marked.contains(par)) continue;
    par->DeleteMarkedChar();
    if (par->CharCount() > 0) continue;
    // A table cell is not deleted by itself, as that would change the columns of its row; rows go
    // as a whole through IsUsedUp.
    if (par->Has(paprIsTable)) {
      par->DeleteParagraphEnd();
    } else if (!par->HasChildren()) {
      // The parent joins the marked set so that the walk, which reaches it later, can remove it
      // too if nothing is left in it. Parents that belong to a table are left to IsUsedUp.
      if (TParagraph* parent = par->ParentPar(); parent && !parent->Has(paprIsTable)) marked.insert(parent);
      LeavePlace(*par);
      par->DeleteParagraph();
    }
  }
}

}  // namespace

// ---- The keys

bool Typist::RemoveFlag(TParagraph& par, TParOneProp flag) {
  // Takes a break off the paragraph in place of deleting text. The old properties are saved before
  // the change, and the assignment in the last line both asks for a reformat and returns true.
  if (!par.Has(flag) || !Refused(par, -1).Empty()) return false;
  Save(par, qxuUpdatePROP, qxutDeleteText);
  par.Exclude(flag);
  par.MarkStale();
  return state_.needFullReformat = true;
}

// Only a centred or right aligned paragraph that does not run from right to left qualifies; for
// others the key goes on to its next step.
bool Typist::RemoveAlignment() {
  TParagraph& par = Par();
  if ((par.Align() != kAlignedCentre && par.Align() != kAlignedRight) || par.Has(paprRightToLeft) ||
      !Refused(par, -1).Empty())
    return false;
  Save(par, qxuUpdateAttr, qxutChangeAlignment);
  par.ADel(attr::Alignment);
  par.MarkStale();
  // The caret keeps its place in the text but is shown elsewhere once the alignment is gone, so
  // the engines are told.
  document_.BroadcastToEngines(EngineMessage::CursorMoved, &par);
  return state_.needFullReformat = true;
}

// A field that shows its name is one character to the user; a protected one is stepped over.
bool Typist::TakeFieldAsWhole(TQXTextObj* half, bool back) {
  // Backspace meets the closing half of a field first and Delete the opening half; with any other
  // object the caller goes on with its normal deletion.
  if (!half || half->ObjType() != qxobjMergeField || !half->Has(back ? qxobjIsClosing : qxobjIsOpening))
    return false;
  const bool isProtected = engine_.ProtectedProp().Has(ppIsInsertpoint);
  // While names are hidden, a field is treated as a whole only if both the insert point and the
  // merged text are protected.
  if (!engine_.showMergeFieldNames && !(isProtected && engine_.ProtectedProp().Has(ppIsMergedText)))
    return false;
  const TextPlace start = PlaceOfObject(back ? half->StartTag() : half);
  // The offset of 1 puts the end behind the closing half, so the range includes both halves.
  const TextPlace end = PlaceOfObject(back ? half : half->EndTag(), 1);
  if (!start || !end) return false;
  if (isProtected) {
    // A protected field keeps its text: the caret lands on the far side, at the start for
    // backspace and at the end for delete.
    cursor_.MoveTo(back ? start : end);
  } else {
    cursor_.SetPlace(start);
    cursor_.ClearTextInbetween(start.par, start.pos, end.par, end.pos, {.withUndo = undo_});
  }
  return state_.needFullReformat = true;
}

bool Typist::Backspace() {
  if (undo_) document_.UndoBufferSaveTo(nullptr, qxuStoreCursorPos, qxutDeleteText);
  if (Pos() == 0) {
    // The result is not used: after a page break has been taken off, the key still goes on to the
    // alignment and to the step back. A removed alignment, by contrast, ends it.
    RemoveFlag(Par(), paprNewPage);
    if (RemoveAlignment()) return true;
  }
  if (TakeFieldAsWhole(cursor_.ObjBeforeCP(), true)) return true;
  // In a form the step may lead into another field, where nothing is to be deleted.
  return cursor_.MoveBack() && !cursor_.switches.positionedAtField &&
         !Refused(Par(), Pos()).Has(qxNoDeleteChar) && DeleteOne(state_.needFullReformat);
}

bool Typist::Delete() {
  TParagraph& par = Par();
  cursor_.switches.showCAtLineEnd = false;
  const bool atEndOfText = AtEnd() && !par.Next();
  // At the very end of the text there is nothing to join, so the option lets the key take away the
  // spacing after the paragraph. This does not end the key; the reformat is requested separately
  // from the result.
  if (atEndOfText && engine_.EditOptionsEx2().Has(qxDeleteAtEOFRemovesSpaceAfter) &&
      par.AGet(attr::SpaceAfter) && Refused(par, -1).Empty()) {
    Save(par, qxuUpdateAttr, qxutChangeSpacing);
    par.ADel(attr::SpaceAfter);
    par.MarkStale();
    state_.needFullReformat = true;
  }
  if (par.CharCount() == 0 && !par.ParentTable() && RemoveAlignment()) return true;
  if (TakeFieldAsWhole(cursor_.ObjAtCP(), false)) return true;
  // The first of these that succeeds ends the key: the paragraph's own column break, then the page
  // break of the next one, then the end of a report group. The paragraphs are joined only by a
  // later key press.
  if (AtEnd() && (RemoveFlag(par, paprNewColumn) ||
                  (par.NextPar() && RemoveFlag(*par.NextPar(), paprNewPage)) || DeleteEndOfReportGroup()))
    return true;
  return !atEndOfText && !Refused(par, Pos()).Has(qxNoDeleteChar) && DeleteOne(state_.needFullReformat);
}

bool Typist::DeleteEndOfReportGroup() {
  TParagraph& par = Par();
  // Either the group itself or an empty paragraph in it, but no table cell. The next test also
  // requires it to be the last among its siblings.
  const bool goes =
      par.ParagraphType() == qxIsReportGroup || (par.IsEmpty() && par.ParentGroup() && !par.Has(paprIsTable));
  if (par.NextPar() || !goes || Refused(par, -1).Has(qxNoDeleteChar)) return false;
  Remove(par);
  return state_.needFullReformat = true;
}

// ---- One deletion

void Typist::Remove(TParagraph& par) {
  TQXRTFDataBlock& block = *par.RTFData();
  // The only paragraph of a block gets a fresh successor first, so that the block still has a
  // paragraph for the cursor after the deletion.
  if (block._FirstPar() == &par && !par.NextPar()) Inserted(par.SetNextPar(TParagraph::Create(&block)));
  par.DeleteParagraph();
  // The cursor may have stood in the deleted paragraph; without a place it would leave the
  // following operations nothing to work on.
  if (!cursor_.Place()) cursor_.SetPlace({block.FirstPar(), 0});
}

bool Typist::DeleteOne(bool& needFullReformat) {
  const ReportUndo reportUndo(document_, undo_ && Par().ParentGroup());
  // Declared after the undo stream, so it is released first: the stream is closed with the old
  // lock state back in force.
  const Restored locked(state_.lockGUI, true);
  if (cursor_.IsSelected(true) || cursor_.ParBlockCount() > 0) {
    needFullReformat = true;
    // Asked before the selection is cleared, because afterwards there is no selected text to judge
    // by. If it holds, new typing takes the attributes of the first deleted character.
    const bool typesLikeText = cursor_.TypesLikeText();
    const ClearedText cleared = cursor_.ClearSelection();
    if (cleared.firstAttr && typesLikeText)
      cursor_.TypeLike(document_.RTFProps()->Attributes().GetCharAttr(*cleared.firstAttr));
    return cleared.done;
  }
  if (Par().IsTable()) return false;
  // A plain character is the only single deletion here that does not ask for a full reformat;
  // objects and paragraph ends do.
  if (!AtEnd() && !cursor_.ObjAtCP()) return DeleteCharacter();
  const bool deleted = !AtEnd()                                  ? DeleteObject(*cursor_.ObjAtCP())
                       : Par().IsEmpty() && !Par().ParentTable() ? DeleteEmptyParagraph()
                                                                 : JoinNextParagraph();
  if (deleted) needFullReformat = true;
  return deleted;
}

bool Typist::DeleteEmptyParagraph() {
  TParagraph& par = Par();
  TParagraph* next = par.NextPar();
  // A paragraph without siblings counts as the only one if it has no parent, or if its parent is
  // just the ParentSubPar that holds it. Such a paragraph stays.
  const bool isOnly = !next && !par.PrevPar() && (!par.ParentPar() || par.ParentPar() == par.ParentSubPar());
  if (isOnly || Refused(par, -1).Has(qxNoDeletePar) || !document_.MayDeletePar(&par, par.ParagraphType()))
    return false;
  // Page and column breaks move to the next paragraph, or they would vanish with the empty one.
  if (next) MoveBreaks(par, *next);
  Remove(par);
  return true;
}

bool Typist::JoinNextParagraph() {
  TParagraph& par = Par();
  // Rows directly below a paragraph outside a table show that it is a table without its type.
  // Restoring the type counts as the deletion, and the caret moves into text.
  if (!par.Has(paprIsTable) && par.CharCount() == 0 && par.HasChildren() &&
      par.ChildPar()->ParagraphType() == qxIsTableRow) {
    Save(par, qxuReplaceParText, qxutDeleteText);
    par.SetParagraphType(qxIsTable);  // it was one, and has lost its type
    cursor_.SetPlace({TextParagraphFrom(&par), 0});
    return true;
  }
  // A cell or a paragraph with children is followed by its first child, any other paragraph by its
  // sibling.
  TParagraph* next = par.Has(paprIsTable) || par.HasChildren() ? par.ChildPar() : par.NextPar();
  if (!next || Refused(*next, -1).Has(qxNoDeletePar)) return false;
  if (engine_.ProtectedProp().Has(ppNoEditAfterProtection) && RefusedInput(qxNoDeletePar).Has(qxNoDeletePar))
    return false;
  if (!document_.MayDeletePar(next, next->ParagraphType())) return false;
  // A report band is not merged with what follows; it is removed as a whole.
  if (IsReportBand(&par)) {
    Remove(par);
    return true;
  }
  return par.DeleteParagraphEnd();
}

bool Typist::DeleteCharacter() {
  TParagraph& par = Par();
  if (Refused(par, Pos()).Has(qxNoDeleteChar)) return false;
  // The returned position is used, as it lies one lower if the caret stood between the halves of a
  // pair.
  cursor_.SetActivePosInPar(DeleteCodePoint(par, Pos()));
  engine_.SpellcheckPar(&par, false, false);
  if (const auto& tell = engine_.Events().BeforeInitializePar) tell(par.RTFData(), par);
  return true;
}

bool Typist::DeleteObject(TQXTextObj& object) {
  if (Refused(Par(), Pos()).Has(qxNoDeleteChar)) return false;
  // Without the option, only objects that have no ObjRef may go by default. The handler gets this
  // as a proposal and can turn it either way.
  bool mayDelete = engine_.EditOptions().Has(qxObjectDeletion) || !object.ObjRef();
  if (engine_.OnTextObjectDelete) engine_.OnTextObjectDelete(object, mayDelete);
  // The handler may have changed the text or moved the cursor, so the object must still be at the
  // cursor before anything is deleted.
  if (!mayDelete || cursor_.ObjAtCP() != &object) return false;

  TextPlace place = cursor_.Place();
  if (const TextPlace partner = document_.TextObjects()->FindSibling(place)) {
    partner.par->DeleteChar(partner.pos);
    // Removing the partner shifts what follows it in the same paragraph. With tags at 3 and 8 and
    // the cursor at 8, deleting at 3 brings the object to 7.
    if (partner.par == place.par && partner.pos < place.pos) --place.pos;
  }
  place.par->DeleteChar(place.pos);
  cursor_.SetPlace(place);
  return true;
}

// ---- The engine's operations

bool TQXRTFEngineEdit::DeleteOne(bool& needFullReformat) {
  if (!CursorOnText() || !Cursor()->Place()) return false;
  return Typist(*this, false, qxutDeleteText).DeleteOne(needFullReformat);
}

// Works without undo, reformatting or spell checking; the caller has to see to these. The position
// before the caret may be the second half of a pair, which DeleteCodePoint then takes together
// with the first.
bool TQXRTFEngineEdit::DeleteLast() {
  const TextPlace caret = InsideText(Cursor()->Place());
  Cursor()->SetPlace(caret);
  if (!caret || caret.pos == 0 || caret.par->IsTable() ||
      IsProtected(caret.par, caret.pos - 1, false).HasAny({qxNoOverwrite, qxNoDeleteChar}))
    return false;
  RTFData()->state.textWasManuallyEdited = true;
  Cursor()->SetActivePosInPar(DeleteCodePoint(*caret.par, caret.pos - 1));
  return true;
}

void TQXRTFEngineEdit::DeletePage(int paintPage) {
  const TQXVirtPage* page = GetPaintPage(paintPage);
  TQXRTFDataBlock* block = DisplayedText();
  if (!page || !FirstParOf(block)) return;
  TQXRTFDataCollectionBase& document = *RTFData();
  document.state.textWasManuallyEdited = true;
  Cursor()->HideSelection();
  // The complete text is saved once up front, so undo brings the page back in a single step.
  if (block->ActivateUNDO() || EditOptions().Has(qxActivateUndo))
    document.UndoBufferSaveTo(block->FirstPar(), qxuReplaceCompleteText, qxutDeleteText);
  {
    // The single deletions are not recorded, since the saved text already covers them; recording
    // comes back at the end of this scope.
    const BlockRecording paused(block, false);
    DeleteMarkedText(*block, MarkTextOf(*page));
    // If the page held everything, the block has no paragraph left and is set up anew before the
    // cursor asks for its first one.
    if (!block->_FirstPar()) block->Clear();
  }
  if (CursorOnText() == block && !Cursor()->Place()) Cursor()->SetPlace({block->FirstPar(), 0});
  ReformatAll();
}

}  // namespace vexa
