#include "wordproc/core/document/block_index.h"

#include <algorithm>

#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/document/text_block.h"

namespace vexa {
namespace {

constexpr size_t kMaxNameNumberDigits = 10;

int64_t BlockUseKey(TQXPagePropertyKind kind, int sectionID) {
  return int64_t{sectionID} * 256 + kind;
}

// Blocks are only ever appended to a document, so their order is that of their IDs.
auto PlaceOfBlock(std::vector<TQXRTFDataBlock*>& list, const TQXRTFDataBlock& block) {
  return std::ranges::lower_bound(list, block.ID(), {}, &TQXRTFDataBlock::ID);
}

template <class Map>
void FileBlock(Map& lists, const typename Map::key_type& key, TQXRTFDataBlock& block) {
  auto& list = lists[key];
  list.insert(PlaceOfBlock(list, block), &block);
}

// A block may be missing in a list: memory may have been too short for all of them.
template <class Map>
void UnfileBlock(Map& lists, const typename Map::key_type& key, const TQXRTFDataBlock& block) {
  const auto found = lists.find(key);
  if (found == lists.end()) return;
  auto& list = found->second;
  if (const auto place = PlaceOfBlock(list, block); place != list.end() && *place == &block)
    list.erase(place);
  if (list.empty()) lists.erase(found);
}

template <class Map>
BlockIndex::Blocks FiledBlocks(const Map& lists, const typename Map::key_type& key) {
  const auto found = lists.find(key);
  return found == lists.end() ? BlockIndex::Blocks() : found->second;
}

}  // namespace

int64_t BlockIndex::Series::NumberOf(const TQXRTFDataBlock& block) const {
  const std::u16string_view name = block.Name();
  if (block.Kind() != kind || !StartsWithText(name, prefix)) return 0;
  return ParseInteger(name.substr(prefix.size(), kMaxNameNumberDigits)).value_or(0);
}

void BlockIndex::Add(TQXRTFDataBlock& block) {
  members_.insert(&block);
  FileBlock(byUse_, BlockUseKey(block.Kind(), block.UsedForSectionID()), block);
  FileBlock(byName_, FoldAscii(block.Name()), block);
  for (Series& series : series_) series.highest = std::max(series.highest, series.NumberOf(block));
}

bool BlockIndex::Remove(TQXRTFDataBlock& block) {
  if (members_.erase(&block) == 0) return false;
  UnfileBlock(byUse_, BlockUseKey(block.Kind(), block.UsedForSectionID()), block);
  try {
    UnfileBlock(byName_, FoldAscii(block.Name()), block);
  } catch (const std::bad_alloc&) {  // without the key
    for (auto& [name, blocks] : byName_) std::erase(blocks, &block);
  }
  std::erase_if(series_, [&](Series& series) {
    return series.highest > 0 && series.NumberOf(block) == series.highest && !FindsNextLower(series);
  });
  return true;
}

// Merged values bring a note and lose it again, in a text that may have thousands.
bool BlockIndex::FindsNextLower(Series& series) const {
  constexpr int kMostSteps = 10;
  const auto isOfKind = [&](const TQXRTFDataBlock* block) { return block->Kind() == series.kind; };
  try {
    for (int step = 0; step < kMostSteps; ++step)
      if (--series.highest == 0 ||
          std::ranges::any_of(OfName(series.prefix + IntToStr16(series.highest)), isOfKind))
        return true;
  } catch (const std::bad_alloc&) {
    // It is counted anew.
  }
  return false;
}

void BlockIndex::Remove(std::span<const std::unique_ptr<TQXRTFDataBlock>> blocks) {
  constexpr size_t kFew = 100;
  if (blocks.size() < kFew) {
    for (const auto& block : blocks) Remove(*block);
    return;
  }
  for (const auto& block : blocks) members_.erase(block.get());
  const auto unfile = [&](auto& lists) {
    for (auto& [key, list] : lists)
      std::erase_if(list, [&](const auto* block) { return !members_.contains(block); });
    std::erase_if(lists, [](const auto& entry) { return entry.second.empty(); });
  };
  unfile(byUse_);
  unfile(byName_);
  series_.clear();
}

BlockIndex::Blocks BlockIndex::OfUse(TQXPagePropertyKind kind, int sectionID) const {
  return FiledBlocks(byUse_, BlockUseKey(kind, sectionID));
}

BlockIndex::Blocks BlockIndex::OfName(std::u16string_view name) const {
  return FiledBlocks(byName_, FoldAscii(name));
}

int64_t BlockIndex::HighestNumber(TQXPagePropertyKind kind, std::u16string_view prefix) const {
  for (const Series& series : series_)
    if (series.kind == kind && series.prefix == prefix) return series.highest;
  Series& series = series_.emplace_back(Series{kind, std::u16string(prefix)});
  for (const TQXRTFDataBlock* block : members_)
    series.highest = std::max(series.highest, series.NumberOf(*block));
  return series.highest;
}

}  // namespace vexa
