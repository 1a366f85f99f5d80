// Links and page references find the first bookmark of a name. So a text that comes to a document gives up
// the names that are taken there, and its own links and references follow.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "wordproc/core/fwd.h"

namespace vexa {

// Of one document. Comparing is that of links: A to Z in any case, and "_" for a blank.
class BookmarkNames {
 public:
  void MayChange() { ++changes_; }  // a bookmark comes or gets another name
  void Goes(const TQXTextObj& bookmark);

 private:
  friend class ArrivingNames;
  void Note(const TQXTextObj& bookmark);
  std::unordered_map<const TQXTextObj*, std::u16string> bookmarks_;
  std::unordered_map<std::u16string, int> names_;        // and how many of those have each
  std::unordered_map<std::u16string, int> lastNumbers_;  // behind names that were taken
  int changes_ = 1, known_ = 0;                          // the names are those after so many changes
};

// Made before the text comes.
class ArrivingNames {
 public:
  explicit ArrivingNames(TQXRTFDataCollectionBase& document);
  // The text is there: the siblings from first to last, and all notes and boxes that were made since.
  void Settle(TParagraph* first, const TParagraph* last);

 private:
  template <class Visit>
  void ForNewObjects(Visit visit) const;
  void CollectOthers(BookmarkNames& names) const;
  bool IsNew(const TQXRTFDataBlock& block) const;

  TQXRTFDataCollectionBase& document_;
  const int lastBlockID_, changesBefore_;
  TParagraph* first_ = nullptr;
  const TParagraph* last_ = nullptr;
};

}  // namespace vexa
