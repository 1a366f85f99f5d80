// Links and page references find the first bookmark of a name. So a text that comes to a document gives up
// the names that are taken there, and its own links and references follow.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "wordproc/core/fwd.h"

namespace vexa {

// The names of a document's bookmarks, as links compare them (KeyOfBookmark).
class BookmarkNames {
 public:
  void MayChange() { ++changes_; }  // a bookmark comes or gets another name
  void Goes(const TQXTextObj& bookmark);

 private:
  friend class ArrivingNames;
  void Note(const TQXTextObj& bookmark);
  std::unordered_map<const TQXTextObj*, std::u16string> bookmarks_;
  std::unordered_map<std::u16string, int> names_;        // how many bookmarks have each name
  std::unordered_map<std::u16string, int> lastNumbers_;  // the last number that was put behind a taken name
  int changes_ = 1;                                      // how often bookmarks may have changed
  int collectedAfter_ = 0;  // after how many of these changes the names were collected
};

// Gives the bookmarks of an arriving text new names where theirs are taken. It is made before the text is
// there.
class ArrivingNames {
 public:
  explicit ArrivingNames(TQXRTFDataCollectionBase& document);
  // Called when the text is there: the siblings from first to last, and all notes and boxes that were made
  // since.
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
