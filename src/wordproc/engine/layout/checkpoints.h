// Lays the body out again from the page of a change.
//
// A run leaves a checkpoint before the first free paragraph of each page: all that it takes to go on from
// there. A later run starts at the last checkpoint before the change. If it knows that only one paragraph has
// changed and comes to an old checkpoint behind it in the very same state, it has caught up: the rest of the
// pages holds as it is.
#pragma once

#include <deque>
#include <memory>
#include <unordered_map>
#include <unordered_set>

#include "wordproc/engine/layout/page_flow.h"

namespace vexa {
namespace layout {

struct Checkpoint {
  Attempt attempt;
  PageInfo page;
  int freeHeight = 0;  // that footnotes have left
  int displayOrder = 0;
};

// The text before a paragraph with a checkpoint, and all else that its layout has read (fingerprint.h).
struct TextMark {
  TParagraph* par;
  int page;
  uint64_t hashBefore;
};

}  // namespace layout

struct FormatterMemory {
  std::unordered_map<const TParagraph*, layout::Checkpoint> checkpoints;
  // These three are complete after a layout of the whole text only, and no mark is left by any other.
  layout::PageNotes notes;
  std::vector<layout::TextMark> marks;
  uint64_t hashOfSurroundings = 0;  // with which the first mark began
  int pageCount = 0;
  bool showsParagraphNumbers = false;
};

namespace layout {

class Checkpoints {
 public:
  // Takes the memory out of the block, so that a run that fails leaves none.
  Checkpoints(const Settings& settings, PageFlow& pages);

  // Returns the paragraph to go on with, at `at`, or null when everything must be laid out. The changed one
  // may have been split in two.
  TParagraph* Resume(TParagraph& changed, Position& at);
  // Likewise from a paragraph with a checkpoint, before which all is as it was. The run then goes on to the
  // end.
  TParagraph* GoOnFrom(TParagraph& unchanged, Position& at);
  // Before each paragraph of the top level. Returns whether the run can end here.
  bool Reach(TParagraph& par, const Position& at, bool keptWithPrevious);
  // What has been decided depends on this paragraph, so no run can start or end before it is placed.
  void NoteLookAhead(const TParagraph& par) { lookedAt_.insert(&par); }
  // A field that counts the paragraphs before it can change however far away it is.
  void NoteParagraphNumber() { memory_->showsParagraphNumbers = true; }
  void Store();

  // To return to an earlier moment of the run.
  struct Progress {
    std::unordered_set<const TParagraph*> lookedAt;
    const TParagraph* previous = nullptr;
    const TParagraph* changed = nullptr;
    int lastPage = -1;
    size_t made = 0;
    int caughtUpOn = -1;
  };
  Progress Now() const { return {lookedAt_, previous_, changed_, lastPage_, made_.size(), caughtUpOn_}; }
  void GoBackTo(const Progress& progress, const TParagraph* next);  // next: after what has been laid out

 private:
  bool IsInStep(const Checkpoint& old, const Position& at);
  bool HoldsAsItWas(const Position& at);
  void ShiftLineNumbers(TParagraph& first);

  const Settings& settings_;
  PageFlow& pages_;
  std::shared_ptr<FormatterMemory> memory_;
  std::unordered_set<const TParagraph*> lookedAt_;
  const TParagraph* previous_ = nullptr;
  const TParagraph* changed_ = nullptr;  // the last one that the change concerns, until it has been placed
  bool resumed_ = false;
  int lastPage_ = -1;                    // that has got a checkpoint
  std::vector<const TParagraph*> made_;  // those with a checkpoint of this run
  int caughtUpOn_ = -1;
  int addedLines_ = 0;
};

}  // namespace layout
}  // namespace vexa
