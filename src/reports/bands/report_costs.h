// Bounds what a run of a report may cost in all, whatever it does: templates may come from strangers, and few
// records must neither take minutes nor fill the memory.
//
// Everything counts as letters that are printed. Thirty-two million of them take some 8 seconds, until they
// are on their pages, and what counts as so many letters takes some 500 MB.
#pragma once

#include <cstdint>
#include <optional>

#include "wordproc/core/fwd.h"
#include "wordproc/engine/merge/repeated_values.h"

namespace vexa {

class ReportCosts {
 public:
  explicit ReportCosts(const TQXRTFDataCollectionBase& pattern) : pattern_(pattern) {}

  static int64_t OfTextFrom(const TParagraph* first);  // to the end of its text

  // The run of a group, from 1. False when they are too many.
  bool CountRun(int number, int groupsAround);
  void Add(int64_t letters) { spent_ += letters; }
  int64_t Left();

  ReadValues values;  // those that come again pay for being read

 private:
  const TQXRTFDataCollectionBase& pattern_;
  std::optional<int64_t> ofPattern_;
  int64_t spent_ = 0;
  int64_t runs_ = 0;             // of all groups
  int64_t runsInEachOther_ = 0;  // each counted once for every group around it, at least once
  int64_t mostRuns_ = 0;         // of one group
  int mostAround_ = 0;           // groups around another
};

}  // namespace vexa
