// Finding, making and deleting the text blocks of a document.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/page_references.h"
#include "wordproc/core/undo/margin_texts_undo.h"

namespace vexa {

// These methods create, look up and delete the text blocks that the document owns through blocks_,
// a list kept in ascending ID order so that an ID can be found by binary search. A second
// structure, blockIndex_, groups the same blocks by use and by name and has to change in step with
// the list. Append files a new block before the engines hear of it. Deletion takes a block out of
// both structures first and announces its death while the object still exists.
std::unique_ptr<TQXRTFDataBlock> TQXRTFDataCollectionBase::NewBlock() {
  return std::make_unique<TQXRTFDataBlock>(*this);
}

// A block that is being deleted has left the index, and stays out of it.
void TQXRTFDataCollectionBase::RefileBlock(TQXRTFDataBlock& block, const std::function<void()>& change) {
  // The block leaves the index under its old kind, section and name; once change() has altered
  // them, its old entries could no longer be looked up by its values.
  const bool filed = blockIndex_.Remove(block);
  change();
  if (filed) blockIndex_.Add(block);
}

// Returns -1 for null or for a block that is not in the list. The fallback search compares
// addresses only, so it never reads through a pointer that failed Verify.
int TQXRTFDataCollectionBase::IndexOf(const TQXRTFDataBlock* block) const {
  // One that memory was too short to file is found among them all.
  const auto place = Verify(block)
                         ? std::ranges::lower_bound(blocks_, block->ID(), {}, &TQXRTFDataBlock::ID)
                         : std::ranges::find(blocks_, block, &std::unique_ptr<TQXRTFDataBlock>::get);
  return place == blocks_.end() ? -1 : static_cast<int>(place - blocks_.begin());
}

// The name "*" matches any name, and for a body block the range is ignored. A header must match in
// kind, range, section and name.
TQXRTFDataBlock* TQXRTFDataCollectionBase::Find(TQXPagePropertyKind kind, TQXPagePropertyRange range,
                                                std::u16string_view name, int sectionID) {
  const bool anyName = name == u"*";
  BlockIndex::Blocks candidates = blockIndex_.OfUse(kind, sectionID);
  // Scanning the shorter list saves work: with 40 blocks of this use and 2 of this name, only the
  // 2 are tried. Blocks found by name may have another kind or section, so the loop checks both
  // again.
  if (!anyName && candidates.size() > 1)
    candidates =
        std::min(candidates, blockIndex_.OfName(name), [](auto a, auto b) { return a.size() < b.size(); });
  for (TQXRTFDataBlock* block : candidates) {
    if (block->Kind() != kind || block->UsedForSectionID() != sectionID) continue;
    if ((kind == qxIsBody || block->Range() == range) && (anyName || SameText(block->Name(), name)))
      return block;
  }
  return nullptr;
}

// The list is in ID order, so among several matches the one with the lowest ID wins.
TQXRTFDataBlock* TQXRTFDataCollectionBase::FindAny(TQXPagePropertyKinds kinds,
                                                   TQXPagePropertyRanges ranges) const {
  for (const auto& block : blocks_)
    if (kinds.Has(block->Kind()) && ranges.Has(block->Range())) return block.get();
  return nullptr;
}

TQXRTFDataBlock* TQXRTFDataCollectionBase::FindAnyName(std::u16string_view name) const {
  const BlockIndex::Blocks named = blockIndex_.OfName(name);
  return named.empty() ? nullptr : named.front();
}

// lower_bound stops at the first ID that is not smaller, so a gap needs the equality test: with
// IDs 3, 5 and 9, asking for 6 lands on 9 and gives null.
TQXRTFDataBlock* TQXRTFDataCollectionBase::FindItemID(int id) const {
  const auto found = std::ranges::lower_bound(blocks_, id, {}, &TQXRTFDataBlock::ID);
  return found != blocks_.end() && (*found)->ID() == id ? found->get() : nullptr;
}

// A block that had to be created causes a reformat, while one that was found leaves the layout
// alone.
TQXRTFDataBlock* TQXRTFDataCollectionBase::Get(TQXPagePropertyKind kind, TQXPagePropertyRange range,
                                               std::u16string_view name, int sectionID) {
  if (TQXRTFDataBlock* found = Find(kind, range, name, sectionID)) return found;
  TQXRTFDataBlock* block = Append(kind, range, name, sectionID);
  ReformatAll();
  return block;
}

// Unlike the overload with a name, this one accepts any name, compares the range even for a body
// block, and starts no reformat after creating a block.
TQXRTFDataBlock* TQXRTFDataCollectionBase::Get(TQXPagePropertyKind kind, TQXPagePropertyRange range,
                                               int sectionID) {
  for (TQXRTFDataBlock* block : blockIndex_.OfUse(kind, sectionID))
    if (block->Range() == range) return block;
  return Append(kind, range, {}, sectionID);
}

// Kind, range, name and section are set before the block is filed, because the index reads them.
// The new block goes to the end of the list, which therefore relies on new IDs being higher than
// those already there.
TQXRTFDataBlock* TQXRTFDataCollectionBase::Append(TQXPagePropertyKind kind, TQXPagePropertyRange range,
                                                  std::u16string_view name, int sectionID) {
  TQXRTFDataBlock* block = blocks_.emplace_back(NewBlock()).get();
  block->kind_ = kind;
  block->range_ = range;
  block->name_ = name;
  block->usedForSectionID_ = sectionID;
  block->transactionID_ = openTransactionID_;
  try {
    blockIndex_.Add(*block);
  } catch (...) {
    // The new block is still the last one here, so this undoes the emplace_back and leaves no
    // block in the list that the index does not know.
    DeleteBlock(Count() - 1);
    throw;
  }
  BroadcastToEngines(EngineMessage::BlockCreated, block);
  return block;
}

// Counts on from the highest number in use and does not fill gaps: if 2 and 7 are taken for the
// prefix "Box", the result is "Box8".
std::u16string TQXRTFDataCollectionBase::UniqueName(TQXPagePropertyKind kind,
                                                    std::u16string_view prefix) const {
  return std::u16string(prefix) + IntToStr16(blockIndex_.HighestNumber(kind, prefix) + 1);
}

// Out of the lists first: whoever hears of a death may add or delete other blocks.
void TQXRTFDataCollectionBase::DeleteBlock(int index) {
  // The local pointer keeps the block alive until the function returns, so the receivers in
  // TellOfDeath can still read it. The index must be valid; it is not checked.
  const std::unique_ptr<TQXRTFDataBlock> block = std::move(blocks_[index]);
  blocks_.erase(blocks_.begin() + index);
  blockIndex_.Remove(*block);
  TellOfDeath(*block);
}

void TQXRTFDataCollectionBase::TellOfDeath(TQXRTFDataBlock& block) {
  BroadcastToEngines(EngineMessage::BlockDestroyed, &block);
  cursor_->BlockDies(block);
  pageReferences_->Forget(&block);
}

// Together, since each would move all those behind it.
void TQXRTFDataCollectionBase::DeleteTexts(const std::function<bool(const TQXRTFDataBlock&)>& goes) {
  const auto stays = [&](const auto& block) { return !goes(*block); };
  std::vector<std::unique_ptr<TQXRTFDataBlock>> gone;
  // Also true for an empty list, where the swap changes nothing.
  if (std::ranges::none_of(blocks_, stays)) {
    gone.swap(blocks_);  // takes no memory: a document may end since there is none
  } else {
    // The room is made before anything moves, so a failed allocation leaves the list as it was. Of
    // 5 blocks with 3 staying, 2 places are made. The predicate runs more than once per block and
    // must give the same answer each time.
    gone.resize(Count() - std::ranges::count_if(blocks_, stays));
    // Stable, because the blocks that stay must keep their ID order for the binary searches.
    const auto tail = std::ranges::stable_partition(blocks_, stays);
    std::ranges::move(tail, gone.begin());
    blocks_.erase(tail.begin(), tail.end());
  }
  blockIndex_.Remove(gone);
  // Each block is destroyed right after its own announcement, from the last to the first. The
  // receivers may change blocks_ meanwhile, since this loop walks only the local list.
  for (; !gone.empty(); gone.pop_back()) TellOfDeath(*gone.back());
}

void TQXRTFDataCollectionBase::DeleteText(TQXPagePropertyKind kind, TQXPagePropertyRange range,
                                          int sectionID) {
  // Removal goes through the undo object instead of DeleteBlock. Returning at once matters, as the
  // list being walked comes from the index that the removal changes.
  for (TQXRTFDataBlock* block : blockIndex_.OfUse(kind, sectionID))
    if (block->Range() == range) return MarginTextsUndo(*this, {kind}).Remove(*block);
}

void TQXRTFDataCollectionBase::DeleteTexts(int sectionID) {
  DeleteTexts([&](const TQXRTFDataBlock& block) { return block.UsedForSectionID() == sectionID; });
}

void TQXRTFDataCollectionBase::DeleteTexts(TQXPagePropertyKind kind, int sectionID) {
  DeleteTexts([&](const TQXRTFDataBlock& block) {
    return block.Kind() == kind && block.UsedForSectionID() == sectionID;
  });
}

// The selection is hidden while the block still exists. Null or a block that is not in the list
// deletes nothing.
void TQXRTFDataCollectionBase::DeleteRTFData(TQXRTFDataBlock* block) {
  if (block && cursor_->RTFData() == block) cursor_->HideSelection();
  if (const int index = IndexOf(block); index >= 0) DeleteBlock(index);
}

bool TQXRTFDataCollectionBase::VerifyPar(const TParagraph* par) const {
  return std::ranges::any_of(blocks_, [&](const auto& block) { return block->Validate(par); });
}

// Only body, header and footer texts count, so a document whose sole text is of another kind is
// still empty, as is one without blocks.
bool TQXRTFDataCollectionBase::Empty() const {
  constexpr TQXPagePropertyKinds kShownKinds = {qxIsBody, qxIsHeader, qxIsFooter};
  return std::ranges::all_of(
      blocks_, [&](const auto& block) { return !kShownKinds.Has(block->Kind()) || block->Empty(); });
}

TParagraph* TQXRTFDataCollectionBase::FirstPar() const {
  for (const auto& block : blocks_)
    if (block->_FirstPar()) return block->_FirstPar();
  return nullptr;
}

// Stops at the first body block even if it has no paragraph and then returns null, whereas
// FirstPar goes on to the next block.
TParagraph* TQXRTFDataCollectionBase::FirstBodyPar() const {
  for (const auto& block : blocks_)
    if (block->Kind() == qxIsBody) return block->_FirstPar();
  return nullptr;
}

void TQXRTFDataCollectionBase::SelectBody() {
  BroadcastToEngines(EngineMessage::SelectBody);
  cursor_->SetRTFData(Body());
}

}  // namespace vexa
