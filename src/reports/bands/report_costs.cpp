#include "reports/bands/report_costs.h"

#include <algorithm>

#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/engine/merge/repeated_values.h"

namespace vexa {
namespace {

constexpr int64_t kOfValue = 4;  // the bound of merged values counts in larger letters

}  // namespace

int64_t ReportCosts::OfTextFrom(const TParagraph* first) {
  int64_t letters = 0;
  for (const TParagraph* par = first; par; par = par->Next()) {
    const int length = par->CharCount();
    letters += length + kOfValue * (SizeInLetters(*par, 0, length) - length);
  }
  return letters;
}

// A host that does not know a group would be asked until the memory is full, and groups inside each other
// multiply their runs.
bool ReportCosts::CountRun(int number, int groupsAround) {
  constexpr int kMostRuns = 1'000'000;
  constexpr int kRun = 16;
  ++runs_;
  runsInEachOther_ += std::max(groupsAround, 1);
  mostRuns_ = std::max<int64_t>(mostRuns_, number);
  Add(kRun);
  return runsInEachOther_ <= kMostRuns;
}

// Many records make a long report. Three groups inside each other may print a row of a table for each run; in
// more of them, a template would make much of few records. A long template is printed as it is. A large logo
// may come with each record.
int64_t ReportCosts::Left() {
  constexpr int64_t kFewRecords = 40'000'000, kMost = 600'000'000, kRecord = 160'000, kRow = 2000;
  const int64_t record = kRecord + kOfValue * values.LongestAgain();
  const int64_t rows = std::min(runs_, mostRuns_ * mostRuns_ * mostRuns_);
  const int64_t left = std::min(std::max({kFewRecords, record * mostRuns_, kRow * rows}), kMost) - spent_ -
                       kOfValue * values.Again();
  if (left >= 0) return left;
  if (!ofPattern_) ofPattern_ = OfTextFrom(pattern_.FirstBodyPar());
  return left + *ofPattern_;
}

}  // namespace vexa
