// Finds the text blocks of a document without a walk over all of them: there may be thousands of footnotes,
// text boxes and headers. A block must leave the index while its kind, name or section changes.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class BlockIndex {
 public:
  using Blocks = std::span<TQXRTFDataBlock* const>;  // in the document's order; valid until the next change

  void Add(TQXRTFDataBlock& block);
  bool Remove(TQXRTFDataBlock& block);  // false for one that was not in it
  void Remove(std::span<const std::unique_ptr<TQXRTFDataBlock>> blocks);
  bool Contains(const TQXRTFDataBlock* block) const { return members_.contains(block); }

  Blocks OfUse(TQXPagePropertyKind kind, int sectionID) const;
  Blocks OfName(std::u16string_view name) const;  // in any case of A to Z
  // The highest number that follows the prefix in the names of this kind; 0 for none.
  int64_t HighestNumber(TQXPagePropertyKind kind, std::u16string_view prefix) const;

 private:
  // Names with a common prefix, which somebody has asked about.
  struct Series {
    TQXPagePropertyKind kind;
    std::u16string prefix;
    int64_t highest = 0;

    int64_t NumberOf(const TQXRTFDataBlock& block) const;
  };

  bool FindsNextLower(Series& series) const;

  std::unordered_set<const TQXRTFDataBlock*> members_;
  std::unordered_map<int64_t, std::vector<TQXRTFDataBlock*>> byUse_;
  std::unordered_map<std::u16string, std::vector<TQXRTFDataBlock*>> byName_;
  mutable std::vector<Series> series_;
};

}  // namespace vexa
