/*
 * Sorts a span into one of four cases: the whole block, a table covered exactly, a single
 * character, or anything else, which DeleteAcross() handles. There the objects that must outlive
 * the text are chosen first, unlinked from each piece just before it is cut, and put back at the
 * gap after the ends have been joined. chosen_ and survivors_ carry them between these steps, so
 * the order matters. Undo goes through Record() while the block's own recording is paused; the few
 * calls that rely on that recording switch it on for themselves. The caret is read before the
 * cutting and placed after it.
 */
#include "wordproc/core/cursor/range_deletion.h"

#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/paragraph/place_edits.h"

namespace vexa {

namespace {

// An object that is neither a start nor an end tag gives an empty place, which callers take as
// having no partner.
TextPlace PartnerOf(const TQXTextObj* object) {
  if (IsStartTag(object)) return object->GetEndTag();
  return IsEndTag(object) ? object->GetStartTag() : TextPlace{};
}

// The table whose text the span covers exactly.
TParagraph* CoveredTable(TextSpan span) {
  // The span has to start at offset 0 of the table's first text paragraph and stop at the very end
  // of its subtree. A span inside one paragraph does not count, so clearing the text of a table's
  // only cell leaves the table standing.
  TParagraph* table = span.start.pos == 0 ? span.start.par->ParentTable() : nullptr;
  if (!table || span.start.par == span.end.par || span.end != SubtreeSpan(*table).end) return nullptr;
  return TextParagraphFrom(table) == TextParagraphFrom(span.start.par) ? table : nullptr;
}

// A span that ends at the start of a table does not cut into it, and one that starts with a table and ends
// inside it starts in its first cell.
TextSpan WithoutTableEdges(TextSpan span) {
  // A table at the start with the end behind it is left alone here, so that DeleteAcross() removes
  // it whole.
  if (span.start.par->IsTable() &&
      (span.start.par->ParagraphType() == qxIsTableRow || span.start.par->Contains(span.end.par)))
    span.start = {TextParagraphFrom(span.start.par), 0};
  // Only for a table that the start lies outside of. From offset 1 of "abc" to the start of the
  // table behind it, the end moves back to offset 3 of "abc", and the table is not touched.
  TParagraph* table = span.end.pos == 0 ? span.end.par->ParentTable() : nullptr;
  if (!span.start || !table || table->Contains(span.start.par) || table == span.start.par) return span;
  if (TextParagraphFrom(table) == TextParagraphFrom(span.end.par))
    span.end = EndOfParagraph(TextParagraphBackFrom(table->Prev()));
  return span;
}

// Tables and rows show no text of their own. Nowhere when the block holds nothing else.
TextPlace NearestTextPlace(TextPlace place) {
  if (!place.par->IsTable()) return place;
  if (TParagraph* behind = TextParagraphFrom(place.par)) return {behind, 0};
  return EndOfParagraph(TextParagraphBackFrom(place.par));
}

uint32_t FirstAttrOf(TextPlace start) {
  return start.par->CharCount() == 0 ? 0 : CharAttrIndex(start.par->GetCharAttr(start.pos));
}

}  // namespace

// Members die in reverse order, so the pause in recording ends before the undo step does.
RangeDeletion::RangeDeletion(TQXRTFDataCursor& cursor, TQXRTFDataBlock& block, TextClearing how)
    : cursor_(cursor),
      block_(block),
      how_(how),
      step_(cursor.DataCollection(), how.withUndo),
      paused_(&block, false) {}

RangeDeletion::~RangeDeletion() = default;

// The type names what undoes the change: qxuInsertPar for a paragraph about to go, qxuDeletePar
// for one just created. Text must therefore be recorded before it is changed, a new paragraph
// after it is made.
void RangeDeletion::Record(TParagraph& par, TQXUndoType type) const {
  if (how_.withUndo) cursor_.DataCollection().UndoBufferSaveTo(&par, type, qxutDeleteText);
}

ClearedText RangeDeletion::Delete(TextSpan span) {
  if (span.Empty()) return {};
  ClearedText cleared{.done = true, .firstAttr = FirstAttrOf(span.start)};
  if (CoversBlock(span) && (how_.overrideProtection || !HoldsKeptStructure(span))) {
    DeleteAllText();
    return cleared;
  }
  span = WithoutTableEdges(span);
  // Moving the edges can leave nothing: from the end of a paragraph to the start of the table
  // behind it, both ends meet, and the result says that nothing was done.
  if (!span || !PlaceIsBefore(span.start, span.end)) return {};
  if (TParagraph* table = CoveredTable(span)) {
    DeleteTable(*table);
    return {.done = true};
  }
  // Read again because the start may have moved into a cell.
  cleared.firstAttr = FirstAttrOf(span.start);
  const bool oneCharacter = span.start.par == span.end.par && span.end.pos == span.start.pos + 1;
  // In DeleteAcross() half of a pair normally survives and is put back, so deleting just that
  // character would change nothing. Here it goes together with its partner.
  if (oneCharacter && !how_.overrideProtection && !HoldsKeptStructure(span))
    DeleteWithPartner(span.start);
  else
    DeleteAcross(span);
  return cleared;
}

// ---- Pairs of objects

void RangeDeletion::DeleteCharacter(TextPlace place) {
  // A caret at 5 goes to 4 when the character at 3 is deleted; a caret at 3 stays.
  const TextPlace caret = cursor_.Place();
  Record(*place.par, qxuReplaceParText);
  place.par->DeleteChar(place.pos);
  if (caret.par == place.par && caret.pos > place.pos) cursor_.SetActivePosInPar(caret.pos - 1);
}

void RangeDeletion::DeleteWithPartner(TextPlace place) {
  const TextPlace partner = PartnerOf(ObjectAt(place));
  if (!partner) return DeleteCharacter(place);
  // The later half goes first. With halves at 2 and 7 of one paragraph, deleting 2 first would
  // shift the other to 6 and make its offset wrong.
  const TextSpan pair = OrderedSpan(place, partner);
  DeleteCharacter(pair.end);
  DeleteCharacter(pair.start);
}

void RangeDeletion::DeletePartnersOutside(TextSpan span) {
  // Each partner's place is looked up just before its deletion, as earlier deletions may have
  // shifted it.
  for (const TQXTextObj* half : LoneHalves(span))
    if (const TextPlace partner = PartnerOf(half)) DeleteCharacter(partner);
}

bool RangeDeletion::HoldsKeptStructure(TextSpan span) const {
  if (!cursor_.EngineHas(ppBookmarkKeepStructure) && !cursor_.EngineHas(ppInsertpointKeepStructure))
    return false;
  return std::ranges::any_of(ObjectsIn(span),
                             [&](const TQXTextObj* object) { return cursor_.IsKeptStructure(object); });
}

// Returns the halves that are to die with their partners instead.
std::vector<TQXTextObj*> RangeDeletion::ChooseSurvivors(TextSpan span) {
  // Doomed halves go into chosen_ as well. They outlive the cut, so that DeleteAcross() can still
  // find each one in the text at the end and delete it with its partner.
  std::vector<TQXTextObj*> doomed;
  chosen_.clear();
  for (TQXTextObj* half : LoneHalves(span)) {
    chosen_.push_back(half);
    if (how_.overrideProtection ||
        (cursor_.EngineHas(qxDontPreserveObjectsAgainstDeletion) && !cursor_.IsKeptStructure(half)))
      doomed.push_back(half);
  }
  for (const TQXTextObj* object : ObjectsIn(span))
    if (!how_.overrideProtection && cursor_.IsKeptStructure(object)) chosen_.push_back(object);
  // TakeSurvivors() searches by bisection. A lone half that is also kept structure may be in
  // twice, which does not disturb the search.
  std::ranges::sort(chosen_);
  return doomed;
}

void RangeDeletion::TakeSurvivors(TParagraph& par, int from, int to) {
  for (int pos = from; !chosen_.empty() && pos < to; ++pos) {
    // Only the object leaves; its character stays until the caller deletes the range, so the
    // offsets hold throughout the loop.
    TQXTextObj* object = par.GetObjectRef(pos);
    if (!object || !std::ranges::binary_search(chosen_, object)) continue;
    const uint32_t attr = CharAttrIndex(par.CharAttr(pos));
    survivors_.push_back({object->Unlink(), attr});
  }
}

// How many stand before what takes the place of the text. In a merge field that it was not wholly in, merging
// would delete it.
int RangeDeletion::SurvivorsBeforeText() const {
  // Counts closing halves whose opening half is not among the survivors. For a closing half
  // followed by an opening one, depth runs -1, 0 and the result is 1: the text goes between the
  // two fields. A lone opening half gives 0, and the text goes in front of it.
  int depth = 0, lowest = 0, before = 0;
  for (int i = 0; i < std::ssize(survivors_); ++i) {
    const TQXTextObj& half = *survivors_[i].object;
    if (half.ObjType() != qxobjMergeField) continue;
    depth += half.IsStartTag() ? 1 : -1;
    if (depth < lowest) lowest = depth, before = i + 1;
  }
  return before;
}

// Returns their number.
int RangeDeletion::PutSurvivorsBack(TextPlace place) {
  const int count = static_cast<int>(survivors_.size());
  for (Survivor& survivor : survivors_) {
    const char16_t placeholder = survivor.object->IsStartTag() ? kOpeningObjectChar : kClosingObjectChar;
    // Each insertion continues behind the previous one, which keeps the survivors in their old
    // order.
    place.pos = place.par->Insert(place.pos, std::move(survivor.object), survivor.attr, placeholder);
  }
  survivors_.clear();
  return count;
}

// ---- Text and paragraphs

void RangeDeletion::Cut(TParagraph& par, int from, int to) {
  if (from >= to) return;
  // Recorded while the objects are still in place, before TakeSurvivors() unlinks them.
  Record(par, qxuReplaceParText);
  TakeSurvivors(par, from, to);
  par.DeleteChars(from, to - from);
  par.MarkStale();
}

void RangeDeletion::Remove(TParagraph& par) {
  Record(par, qxuInsertPar);
  // The paragraph takes its children with it, so survivors are collected from the whole subtree
  // first.
  if (!chosen_.empty())
    ForEachPiece(SubtreeSpan(par),
                 [&](TParagraph& each, int from, int to) { TakeSurvivors(each, from, to); });
  par.DeleteParagraph();
}

void RangeDeletion::EmptyCell(TParagraph& cell) {
  // The cell itself remains as an empty paragraph; only its text and its children go.
  Cut(cell, 0, cell.CharCount());
  while (cell.HasChildren()) Remove(*cell.ChildPar());
}

// Rows and cells are the frame of a table that the span only reaches into, and stay.
void RangeDeletion::RemoveBetween(TParagraph* first, const TParagraph& end) {
  for (TParagraph* par = first; par && par != &end;) {
    // Fetched before the paragraph can be removed. It skips the subtree, which goes along with the
    // paragraph; a row, or a paragraph that contains the end, is entered with Next() instead.
    TParagraph* const after = par->NextAfter();
    if (par->Contains(&end) || par->ParagraphType() == qxIsTableRow) {
      Cut(*par, 0, par->CharCount());
      par = par->Next();
      continue;
    }
    par->Has(paprIsTable) ? EmptyCell(*par) : Remove(*par);
    par = after;
  }
}

bool RangeDeletion::Join(TParagraph& start, TParagraph& end) {
  // The two must follow each other directly, as childless start and next sibling or as parent and
  // first child. A cell does not swallow the cell beside it.
  const bool siblings = start.NextPar() == &end && !start.HasChildren() && !start.Has(paprIsTable);
  if ((!siblings && start.ChildPar() != &end) || start.IsTable() || end.IsTable()) return false;
  const BlockRecording recording(&block_, how_.withUndo);
  return start.DeleteParagraphEnd();
}

void RangeDeletion::DeleteAcross(TextSpan span) {
  const auto [start, end] = span;
  const TextPlace caret = cursor_.Place();
  const bool caretInside =
      caret && caret.par->RTFData() == &block_ && !PlaceIsBefore(caret, start) && !PlaceIsBefore(end, caret);
  // A caret at 9 with the span's end at 4 is 5 behind it, and is later set 5 behind the gap and
  // the survivors.
  const int caretBehind = caret.par == end.par ? caret.pos - end.pos : 0;
  const bool withinTable =
      start.par->Cell() != end.par->Cell() && start.par->ParentParentTable() == end.par->ParentParentTable();
  const std::vector<TQXTextObj*> doomed = ChooseSurvivors(span);

  // The gap has two ends until Join() succeeds: what is left of the start, and offset 0 of the end
  // paragraph, whose head is cut.
  TextPlace gapStart = start, gapEnd{end.par, 0};
  if (start.par == end.par) {
    Cut(*start.par, start.pos, end.pos);
    gapEnd = start;
  } else if (start.par->ParagraphType() == qxIsTable) {
    RemoveBetween(start.par, *end.par);
    // The table at the start is removed itself, so no place in it may be used any more.
    gapStart = gapEnd;
  } else {
    Cut(*start.par, start.pos, start.par->CharCount());
    RemoveBetween(start.par->Next(), *end.par);
  }
  if (start.par != end.par) Cut(*end.par, 0, end.pos);
  if (gapStart.par != gapEnd.par && Join(*gapStart.par, *gapEnd.par)) gapEnd = gapStart;
  // What is put back, and what is typed next, needs a paragraph that shows it.
  if (!NearestTextPlace(gapEnd))
    Record(*gapEnd.par->FirstLevelPar()->SetNextPar(TParagraph::Create(&block_)), qxuDeletePar);
  gapStart = NearestTextPlace(gapStart);
  gapEnd = NearestTextPlace(gapEnd);
  // The insertion below is not recorded by the block, so the paragraph is saved before the
  // survivors go in.
  if (!survivors_.empty()) Record(*gapEnd.par, qxuReplaceParText);
  if (withinTable) gapStart = gapEnd;
  // Places the caret among the survivors, where new text stays outside merge fields that were only
  // partly in the span.
  if (how_.makesRoom && gapStart == gapEnd) gapStart.pos += SurvivorsBeforeText();
  const int survivors = PutSurvivorsBack(gapEnd);

  if (caretBehind > 0)
    cursor_.SetPlace({gapEnd.par, gapEnd.pos + survivors + caretBehind});
  else if (caretInside)
    cursor_.SetPlace(gapStart);
  else if (caret.par == gapEnd.par && caret.pos >= gapEnd.pos)
    cursor_.SetActivePosInPar(caret.pos + survivors);
  // Comes last because deleting a pair corrects the caret, which has to be in its final paragraph
  // by then.
  for (const TQXTextObj* half : doomed) DeleteWithPartner(PlaceOfObject(half));
}

void RangeDeletion::DeleteAllText() {
  TParagraph& first = *block_.FirstPar();
  constexpr TQXPagePropertyKinds kKeepAttributes{qxIsHeader, qxIsFooter, qxIsFootnote, qxIsOwnerSelected};
  const bool keepsAttributes = !how_.withUndo || cursor_.EngineHas(qxClearSelectionDontRemoveParAttr) ||
                               kKeepAttributes.Has(block_.Kind());
  // The look is copied out before Clear(), after which the first paragraph is fetched anew.
  TQXTextStyle kept(first.RTFProps());
  if (keepsAttributes && !first.IsTable()) kept.TakeLook(first);
  kept.ADel(attr::ParProtected);  // nothing could be typed any more
  const bool hadCaret = cursor_.RTFData() == &block_;
  // Remembers indices and not places, since clearing the block invalidates the places; the size is
  // checked again before use.
  std::vector<size_t> markers;
  for (size_t i = 0; i < cursor_.markers_.size(); ++i)
    if (const TextPlace place = cursor_.markers_[i].place; place && place.par->RTFData() == &block_)
      markers.push_back(i);

  Record(first, cursor_.EngineHas(qxNeverMoveTextToUndoButCopy) ? qxuReplaceCompleteText
                                                                : qxuReplaceCompleteTextDontCopy);
  block_.Clear(true);
  TParagraph* left = block_.FirstPar();
  left->SetWords(kept.Words());
  left->SetTabWords(kept.TabWords());
  if (keepsAttributes) left->SetStyleNr(kept.Style());
  if (hadCaret) cursor_.SetPlace({left, 0});
  for (const size_t i : markers)
    if (i < cursor_.markers_.size()) cursor_.markers_[i].place = {left, 0};
  left->Put(paprHasDroppedMarker, !markers.empty());
}

// ---- Tables

void RangeDeletion::DeleteTable(TParagraph& table) {
  // Has to come first: the halves inside the table lead to their partners outside.
  DeletePartnersOutside(SubtreeSpan(table));
  // The caret needs a place, and so does the text that is typed next.
  if (!table.NextPar() && !(table.ParentPar() && table.ParentPar()->Has(paprIsTable)))
    Record(*table.SetNextPar(TParagraph::Create(&block_)), qxuDeletePar);
  if (!table.NextPar() && table.Contains(cursor_.ActiveParagraph()))
    cursor_.SetPlace(EndOfParagraph(TextParagraphBackFrom(table.Prev())));
  HandOnPlace(table);
  Remove(table);
}

void RangeDeletion::HandOnPlace(TParagraph& par) {
  // Nothing is saved through Record() here, so the block records for itself during the call.
  const BlockRecording recording(&block_, how_.withUndo);
  LeavePlace(par);
}

void RangeDeletion::DeleteRow(TParagraph& row) {
  DeletePartnersOutside(SubtreeSpan(row));
  // The caret goes to the next row, or to the previous one when the last row is deleted.
  if (row.Contains(cursor_.ActiveParagraph()))
    cursor_.SetPlace({TextParagraphFrom(row.NextPar() ? row.NextPar() : row.PrevPar()), 0});
  HandOnPlace(row);
  Remove(row);
}

void RangeDeletion::ClearCell(TParagraph& cell) {
  DeletePartnersOutside(SubtreeSpan(cell));
  EmptyCell(cell);
}

}  // namespace vexa
