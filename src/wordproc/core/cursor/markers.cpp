// The stack of markers, and how every place that the cursor holds survives changes of the text.
#include <algorithm>

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/finder.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/cursor_attr.h"
#include "wordproc/core/interfaces/selection_attr.h"

namespace vexa {

// The cursor may have no block; the marker then records that, and GotoMarker brings the state
// back. With a block but no paragraph at the caret, the block is kept without a place, and going
// there fails.
int TQXRTFDataCursor::DropMarker() {
  const int marker = DropMarkerAt(block_ ? caret_.par : nullptr, caret_.pos);
  if (!markers_.back().block) markers_.back().block = block_;
  return marker;
}

int TQXRTFDataCursor::DropMarkerAt(TParagraph* par, int pos) {
  markers_.push_back({par ? par->RTFData() : nullptr, InsideText({par, pos})});
  if (par) par->Include(paprHasDroppedMarker);
  // Markers are numbered from 1, so the new size is the number of the one just added and 0 is free
  // to mean none.
  return static_cast<int>(markers_.size());
}

int TQXRTFDataCursor::DropMarkerAtSelStart() {
  const TextPlace start = GetBlockStart();
  return start ? DropMarkerAt(start.par, start.pos) : 0;
}

int TQXRTFDataCursor::DropMarkerAtSelEnd() {
  const TextPlace end = GetBlockEnd();
  return end ? DropMarkerAt(end.par, end.pos) : 0;
}

bool TQXRTFDataCursor::GotoMarker(bool collect, int marker) {
  const int count = static_cast<int>(markers_.size());
  // Negative numbers count from the top of the stack: with 3 markers, -1 is 3 and -3 is 1, while
  // -4 becomes 0 and is refused.
  if (marker < 0) marker += count + 1;
  if (marker < 1 || marker > count) return false;
  // A copy, because CollectMarker may remove the entry before it is used.
  const TQXDroppedTextMarkers entry = markers_[marker - 1];
  if (collect) CollectMarker(marker);
  if (!entry.block) {
    SetRTFData(nullptr);
    return true;
  }
  if (!owner_.Verify(entry.block) || !entry.place) return false;
  // The block is asked of the paragraph and not of the entry, as the paragraph may have changed
  // blocks since the marker was dropped.
  SetRTFData(entry.place.par->RTFData());
  return MoveTo(entry.place);
}

void TQXRTFDataCursor::CollectMarker(int marker) {
  // Drops the marker and all above it: collecting 2 of 5 leaves only the first.
  if (marker >= 1 && marker <= std::ssize(markers_)) markers_.resize(marker - 1);
}

void TQXRTFDataCursor::MoveMarker(int marker, TextPlace place) {
  if (!place || marker < 1 || marker > std::ssize(markers_)) return;
  markers_[marker - 1].place = InsideText(place);
  // The flag has to be set wherever a marker lands, since ChangePlacesIn passes over the markers
  // of a paragraph without it.
  place.par->Include(paprHasDroppedMarker);
}

// Its paragraph may have moved into another block since.
TextPlace TQXRTFDataCursor::MarkerPlace(int marker) const {
  if (marker < 1 || marker > std::ssize(markers_)) return {};
  const TextPlace place = markers_[marker - 1].place;
  return place && place.par->Document() == &owner_ ? place : TextPlace{};
}

int TQXRTFDataCursor::DropMarkerPosition(int marker) const {
  const TextPlace place = MarkerPlace(marker);
  // A position counts within the active block, so a marker in another one gives -1.
  return place && place.par->RTFData() == block_ ? block_->GetPosition(place.par, place.pos) : -1;
}

// ---- Following the text

// All places but the markers.
std::array<TextPlace*, 14> TQXRTFDataCursor::OwnPlaces() {
  // A place that the cursor gains has to be listed here, or it would keep pointing to a paragraph
  // after that has died.
  return {&caret_,
          &anchor_,
          &reach_,
          &snap_.origin,
          &snap_.lastReach,
          &hot.start,
          &hot.end,
          &fields.located,
          &fields.focused,
          &lockedCharAttrPlace_,
          &currentPar_->fixed_,
          &finder_->start_,
          &finder_->end_,
          &finder_->limit_};
}

template <class Change>
void TQXRTFDataCursor::ChangePlacesIn(TParagraph& par, Change change) {
  // The caret and the ends of the selection follow the text only where host.textLeads is set;
  // markers do so in either case.
  for (TextPlace* place : {&caret_, &anchor_, &reach_})
    if (host.textLeads && place->par == &par) change(*place);
  if (!par.Has(paprHasDroppedMarker)) return;
  // Taken off first and put back through each changed marker, because the change may carry a
  // marker into another paragraph, which then needs the flag instead.
  par.Exclude(paprHasDroppedMarker);
  for (TQXDroppedTextMarkers& marker : markers_) {
    if (marker.place.par != &par) continue;
    change(marker.place);
    marker.place.par->Include(paprHasDroppedMarker);
  }
}

void TQXRTFDataCursor::KeepInside(const TParagraph& par) {
  for (TextPlace* place : OwnPlaces())
    if (place->par == &par) *place = InsideText(*place);
  selectedText_->SetNeedReadCA();
}

// The places are worked out from where they were before the change, whatever that does to them on its way.
void TQXRTFDataCursor::RewriteText(TParagraph& par, const std::function<void()>& change,
                                   const std::function<int(int)>& newOffset) {
  std::vector<std::pair<TextPlace*, int>> own;
  for (TextPlace* place : OwnPlaces())
    if (place->par == &par) own.emplace_back(place, newOffset(place->pos));
  std::vector<std::pair<size_t, int>> marked;
  // Markers are remembered by index and not by address, since the change may add or remove some
  // and so move the entries.
  for (size_t i = 0; par.Has(paprHasDroppedMarker) && i < markers_.size(); ++i)
    if (markers_[i].place.par == &par) marked.emplace_back(i, newOffset(markers_[i].place.pos));
  change();
  for (const auto& [place, pos] : own) *place = InsideText({&par, pos});
  for (const auto& [index, pos] : marked)
    if (index < markers_.size()) markers_[index].place = InsideText({&par, pos});
}

// What comes in behind a selection does not belong to it.
void TQXRTFDataCursor::TextInserted(TParagraph& par, int pos, int count) {
  const TextPlace here{&par, pos};
  const TextPlace* end = nullptr;
  // Looks for the later end of the selection, and only when one of its ends lies at the insertion.
  // Selected cells are left out.
  if (host.textLeads && cellCount_ == 0 && anchor_ && reach_ && (anchor_ == here || reach_ == here))
    end = PlaceIsBefore(anchor_, reach_) ? &reach_ : &anchor_;
  ChangePlacesIn(par, [&](TextPlace& place) {
    // With 2 to 5 selected, 3 characters put in at 5 leave the end at 5 while a marker there goes
    // to 8. Put in at 2, they move the selection to 5 to 8.
    if (place.pos >= pos && !(&place == end && place == here)) place.pos += count;
  });
}

void TQXRTFDataCursor::TextErased(TParagraph& par, int pos, int count) {
  // Erasing 3 characters at 4 takes a place at 9 to 6 and one at 5 to 4; one at 2 stays.
  ChangePlacesIn(par, [&](TextPlace& place) { place.pos -= std::clamp(place.pos - pos, 0, count); });
  KeepInside(par);
}

void TQXRTFDataCursor::TailMoved(TParagraph& from, int pos, TParagraph& to, int toPos) {
  ChangePlacesIn(from, [&](TextPlace& place) {
    // A place right at the split goes along with the tail. Splitting at 5 with toPos 0 turns 7
    // into 2.
    if (place.pos >= pos) place = {&to, toPos + place.pos - pos};
  });
  // What did not follow the tail may now lie behind the shortened text.
  KeepInside(from);
}

void TQXRTFDataCursor::TextReplaced(TParagraph& par) {
  ChangePlacesIn(par, [](TextPlace& place) { place = InsideText(place); });
  KeepInside(par);
}

void TQXRTFDataCursor::ParagraphLeaves(TParagraph& par, bool withChildren) {
  // Covers paragraphs nested in the leaving one only when they go with it.
  const auto leaves = [&](const TextPlace& place) {
    return place.par == &par || (place && withChildren && place.par->HasParent(&par));
  };
  const auto refuge = [&]() -> TextPlace {
    // The start of the text that follows is preferred, then the end of what comes before. With the
    // children leaving too, NextAfter is used so that the refuge is not sought among them.
    if (TParagraph* after = TextParagraphFrom(withChildren ? par.NextAfter() : par.Next())) return {after, 0};
    return EndOfParagraph(TextParagraphBackFrom(par.Prev()));
  };
  if (leaves(anchor_) || leaves(reach_)) {
    UnmarkAll();
    DropSelectionEnds();
  }
  // The caret is moved before the loop below, which would otherwise clear it like the other
  // places.
  if (leaves(caret_)) caret_ = refuge();
  for (TextPlace* place : OwnPlaces())
    if (leaves(*place)) *place = {};
  // A child can hold a marker without the flag on its parent, so only a paragraph without children
  // may skip the stack.
  if (!par.Has(paprHasDroppedMarker) && !par.HasChildren()) return;
  for (TQXDroppedTextMarkers& marker : markers_) {
    if (!leaves(marker.place)) continue;
    marker.place = refuge();
    if (marker.place) marker.place.par->Include(paprHasDroppedMarker);
  }
}

// Clears instead of moving: a place in the paragraph becomes nowhere. To keep the caret and the
// markers in the text, ParagraphLeaves has to run first.
void TQXRTFDataCursor::ParagraphDies(const TParagraph& par) {
  if (anchor_.par == &par || reach_.par == &par) DropSelectionEnds();
  for (TextPlace* place : OwnPlaces())
    if (place->par == &par) *place = {};
  // Not by the flag, which callers may have overwritten with the others. The stack is short.
  for (TQXDroppedTextMarkers& marker : markers_)
    if (marker.place.par == &par) marker.place = {};
  if (mouse.sizePar == &par) mouse.sizePar = nullptr;
  if (mouse.selectCell == &par) mouse.selectCell = nullptr;
  std::erase_if(needRepaintParLin, [&](const TQXNeedRepaintParLin& line) { return line.par == &par; });
}

void TQXRTFDataCursor::TextObjectDies(const TQXTextObj& object) {
  if (assignedObject_ == &object) assignedObject_ = nullptr;
  if (mouse.textObjectUnderMouse == &object) mouse.textObjectUnderMouse = nullptr;
}

void TQXRTFDataCursor::BlockCleared(const TQXRTFDataBlock& block) {
  // Reads the block from the paragraphs, so they must still exist when this is called.
  const auto inBlock = [&](const TextPlace& place) { return place && place.par->RTFData() == &block; };
  if (inBlock(anchor_) || inBlock(reach_)) DropSelectionEnds();
  for (TextPlace* place : OwnPlaces())
    if (inBlock(*place)) *place = {};
  for (TQXDroppedTextMarkers& marker : markers_)
    if (inBlock(marker.place)) marker.place = {};
}

// A marker keeps the block's address, which is only ever compared: going to it fails, where one without a
// block would succeed.
void TQXRTFDataCursor::BlockDies(const TQXRTFDataBlock& block) {
  BlockCleared(block);
  if (block_ == &block) block_ = nullptr;
}

}  // namespace vexa
