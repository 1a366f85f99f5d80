#include "reports/bands/report_costs.h"

#include <algorithm>

#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/engine/merge/repeated_values.h"

namespace vexa {

int64_t ReportCosts::OfTextFrom(const TParagraph* first) {
  int64_t letters = 0;
  for (const TParagraph* par = first; par; par = par->Next())
    letters += SizeInLetters(*par, 0, par->CharCount());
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
  mostAround_ = std::max(mostAround_, groupsAround);
  Add(kRun);
  return runsInEachOther_ <= kMostRuns;
}

// Each record may fill two pages with a table and bring a large logo. Records that bring nothing new have an
// end, since a host may never end a group that it does not know, and groups inside each other may print the
// same ones again and again. Three of these may print a row of a table for each run; in more of them, a
// template would make much of few records. A long template is printed as it is.
int64_t ReportCosts::Left() {
  constexpr int64_t kFewRecords = 32'000'000, kRecord = 80'000, kMostAlike = 7500;
  constexpr int64_t kRow = 2000, kMostRowsAlike = 100'000, kRowsOfValue = 5;
  const int64_t record = kRecord + values.LongestAgain();
  const int64_t records = std::min(mostRuns_, std::max(kMostAlike, values.Different()));
  int64_t runsInside = mostRuns_;
  for (int around = 0; around < std::min(mostAround_, 2); ++around) runsInside *= mostRuns_;
  const int64_t rows =
      std::min({runs_, runsInside, std::max(kMostRowsAlike, kRowsOfValue * values.Different())});
  const int64_t left = std::max({kFewRecords, record * records, kRow * rows}) - spent_ - values.Again();
  if (left >= 0) return left;
  if (!ofPattern_) ofPattern_ = OfTextFrom(pattern_.FirstBodyPar());
  return left + *ofPattern_;
}

}  // namespace vexa
