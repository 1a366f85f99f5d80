// Makes the formatted pages of a document let go of paragraphs, text objects and blocks that die.
//
// A few deaths between two layouts search all pages. When more follow, an index of who points at what is
// built once, so that deleting a long stretch of laid-out text takes time in step with its size.
#pragma once

#include <limits>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "wordproc/core/fwd.h"

namespace vexa {

class PageReferences {
 public:
  explicit PageReferences(const TQXRTFDataCollectionBase& document) : document_(document) {}

  void PagesMayChange() {
    searches_ = 0;
    indexed_ = false;
  }
  void BeginFormatting() { ++formatting_; }  // pages change all the time until the end
  void EndFormatting();

  void Forget(const TParagraph* par);
  void Forget(const TQXTextObj* object);
  void Forget(const TQXRTFDataBlock* block);
  void PageDies(const TQXVirtPage* page) { alive_.erase(page); }

 private:
  // A page, or without one the layout record of a block.
  struct Holder {
    TQXVirtPage* page = nullptr;
    TQXRTFDataBlock* block = nullptr;
    // The lines of the page among which the paragraph has its own. A page may have 100,000 lines.
    int firstLine = 0, endLine = std::numeric_limits<int>::max();
  };
  template <class Visit>
  void ForEachHolder(Visit visit) const;
  template <class Visit>
  void ForHoldersOf(const void* target, Visit visit);
  void BuildIndex();

  const TQXRTFDataCollectionBase& document_;
  std::unordered_map<const void*, std::vector<Holder>> holders_;
  std::unordered_set<const void*> alive_;  // the indexed pages and blocks that are still there
  int searches_ = 0;
  int formatting_ = 0;
  bool indexed_ = false;
};

}  // namespace vexa
