// Finding, making and deleting the text blocks of a document.
#include <algorithm>

#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/page_references.h"

namespace vexa {
namespace {

constexpr size_t kMaxNameNumberDigits = 10;

int64_t BlockUseKey(TQXPagePropertyKind kind, int sectionID) {
  return int64_t{sectionID} * 256 + kind;
}

}  // namespace

std::unique_ptr<TQXRTFDataBlock> TQXRTFDataCollectionBase::NewBlock() {
  return std::make_unique<TQXRTFDataBlock>(*this);
}

const std::vector<TQXRTFDataBlock*>& TQXRTFDataCollectionBase::BlocksOf(TQXPagePropertyKind kind,
                                                                        int sectionID) const {
  static const BlockList none;
  const auto found = blocksByUse_.find(BlockUseKey(kind, sectionID));
  return found == blocksByUse_.end() ? none : found->second;
}

// Blocks are only ever appended, so their order is that of their IDs.
void TQXRTFDataCollectionBase::FileBlock(TQXRTFDataBlock& block) {
  BlockList& list = blocksByUse_[BlockUseKey(block.Kind(), block.UsedForSectionID())];
  list.insert(std::ranges::lower_bound(list, block.ID(), {}, &TQXRTFDataBlock::ID), &block);
}

void TQXRTFDataCollectionBase::UnfileBlock(TQXRTFDataBlock& block) {
  BlockList& list = blocksByUse_[BlockUseKey(block.Kind(), block.UsedForSectionID())];
  const auto place = std::ranges::lower_bound(list, block.ID(), {}, &TQXRTFDataBlock::ID);
  if (place != list.end() && *place == &block) list.erase(place);
}

void TQXRTFDataCollectionBase::RefileBlock(TQXRTFDataBlock& block, TQXPagePropertyKind kind, int sectionID) {
  UnfileBlock(block);
  block.kind_ = kind;
  block.usedForSectionID_ = sectionID;
  if (FindItemID(block.ID())) FileBlock(block);
}

int TQXRTFDataCollectionBase::IndexOf(const TQXRTFDataBlock* block) const {
  // From both ends: the body is among the first, and what a load has made among the last.
  for (int low = 0, high = Count() - 1; low <= high; ++low, --high) {
    if (blocks_[low].get() == block) return low;
    if (blocks_[high].get() == block) return high;
  }
  return -1;
}

TQXRTFDataBlock* TQXRTFDataCollectionBase::Find(TQXPagePropertyKind kind, TQXPagePropertyRange range,
                                                std::u16string_view name, int sectionID) {
  const bool anyName = name == u"*";
  for (TQXRTFDataBlock* block : BlocksOf(kind, sectionID)) {
    if (kind != qxIsBody && block->Range() != range) continue;
    if (anyName || (block->Name().size() == name.size() && SameText(block->Name(), name))) return block;
  }
  if (kind == qxIsFooter && range == qxraOnLastPage) state.lastPageFootHeight = 0;
  return nullptr;
}

TQXRTFDataBlock* TQXRTFDataCollectionBase::FindAny(TQXPagePropertyKinds kinds,
                                                   TQXPagePropertyRanges ranges) const {
  for (const auto& block : blocks_)
    if (kinds.Has(block->Kind()) && ranges.Has(block->Range())) return block.get();
  return nullptr;
}

TQXRTFDataBlock* TQXRTFDataCollectionBase::FindAnyName(std::u16string_view name) const {
  for (const auto& block : blocks_)
    if (SameText(block->Name(), name)) return block.get();
  return nullptr;
}

TQXRTFDataBlock* TQXRTFDataCollectionBase::FindItemID(int id) const {
  const auto found = std::ranges::lower_bound(blocks_, id, {}, &TQXRTFDataBlock::ID);
  return found != blocks_.end() && (*found)->ID() == id ? found->get() : nullptr;
}

TQXRTFDataBlock* TQXRTFDataCollectionBase::Get(TQXPagePropertyKind kind, TQXPagePropertyRange range,
                                               std::u16string_view name, int sectionID) {
  if (TQXRTFDataBlock* found = Find(kind, range, name, sectionID)) return found;
  TQXRTFDataBlock* block = Append(kind, range, name, sectionID);
  ReformatAll();
  return block;
}

TQXRTFDataBlock* TQXRTFDataCollectionBase::Get(TQXPagePropertyKind kind, TQXPagePropertyRange range,
                                               int sectionID) {
  for (TQXRTFDataBlock* block : BlocksOf(kind, sectionID))
    if (block->Range() == range) return block;
  return Append(kind, range, {}, sectionID);
}

TQXRTFDataBlock* TQXRTFDataCollectionBase::Append(TQXPagePropertyKind kind, TQXPagePropertyRange range,
                                                  std::u16string_view name, int sectionID) {
  TQXRTFDataBlock* block = blocks_.emplace_back(NewBlock()).get();
  block->kind_ = kind;
  block->range_ = range;
  block->name_ = name;
  block->usedForSectionID_ = sectionID;
  block->transactionID_ = openTransactionID_;
  FileBlock(*block);
  BroadcastToEngines(EngineMessage::BlockCreated, block);
  return block;
}

std::u16string TQXRTFDataCollectionBase::UniqueName(TQXPagePropertyKind kind,
                                                    std::u16string_view prefix) const {
  int64_t highest = 0;
  for (const auto& block : blocks_) {
    const std::u16string_view name = block->Name();
    if (block->Kind() == kind && StartsWithText(name, prefix))
      highest = std::max(highest, ParseInteger(name.substr(prefix.size(), kMaxNameNumberDigits)).value_or(0));
  }
  return std::u16string(prefix) + IntToStr16(highest + 1);
}

void TQXRTFDataCollectionBase::DeleteBlock(int index) {
  // Out of the lists first: whoever hears of its end may add or delete other blocks.
  const std::unique_ptr<TQXRTFDataBlock> block = std::move(blocks_[index]);
  blocks_.erase(blocks_.begin() + index);
  UnfileBlock(*block);
  BroadcastToEngines(EngineMessage::BlockDestroyed, block.get());
  cursor_->BlockDies(*block);
  pageReferences_->Forget(block.get());
}

void TQXRTFDataCollectionBase::DeleteBlocks(const std::function<bool(const TQXRTFDataBlock&)>& goes) {
  for (int index = Count() - 1; index >= 0; index = std::min(index, Count()) - 1)
    if (goes(*blocks_[index])) DeleteBlock(index);
}

void TQXRTFDataCollectionBase::DeleteText(TQXPagePropertyKind kind, TQXPagePropertyRange range,
                                          int sectionID) {
  for (TQXRTFDataBlock* block : BlocksOf(kind, sectionID))
    if (block->Range() == range) return DeleteRTFData(block);
}

void TQXRTFDataCollectionBase::DeleteTexts(int sectionID) {
  DeleteBlocks([&](const TQXRTFDataBlock& block) { return block.UsedForSectionID() == sectionID; });
}

void TQXRTFDataCollectionBase::DeleteTexts(TQXPagePropertyKind kind, int sectionID) {
  DeleteBlocks([&](const TQXRTFDataBlock& block) {
    return block.Kind() == kind && block.UsedForSectionID() == sectionID;
  });
}

void TQXRTFDataCollectionBase::DeleteRTFData(TQXRTFDataBlock* block) {
  if (block && cursor_->RTFData() == block) cursor_->HideSelection();
  if (const int index = IndexOf(block); index >= 0) DeleteBlock(index);
}

bool TQXRTFDataCollectionBase::VerifyPar(const TParagraph* par) const {
  return std::ranges::any_of(blocks_, [&](const auto& block) { return block->Validate(par); });
}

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
