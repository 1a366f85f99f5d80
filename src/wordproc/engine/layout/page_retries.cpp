#include "wordproc/engine/layout/page_retries.h"

#include <utility>

namespace vexa::layout {
namespace {

constexpr size_t kMostStarts = 4;

}  // namespace

bool PageRetries::MustGoBack(const TParagraph* next, const Position& at) const {
  const PageWish& wish = run_.pages.running.wish;
  if (wish.page < 0 || starts_.empty()) return false;
  return !next || at.stopped || at.slot.page != wish.page ||
         StartsPageOrColumns(run_.settings, *next, run_.pages.Page(at).ColumnCount());
}

TParagraph* PageRetries::GoBack(Position& at, const Area& area, bool& inChain) {
  PageFlow& pages = run_.pages;
  const int page = pages.running.wish.page;
  while (starts_.size() > 1 && starts_.back().page > page) starts_.pop_back();
  // One that began within the latest paragraph has none of its own yet.
  Start& start = starts_.back().page < page ? latest_ : starts_.back();
  const TQXVirtPage& from = pages.Page(start.attempt.at);
  const bool holds = start.attempt.at.slot.page <= page && from.FreeRectCount() == start.rectangles &&
                     from.ColumnCount() == start.columns;
  if (!holds && !at.stopped) {
    pages.RefuseWish();
    return nullptr;
  }
  if (holds) {
    pages.GrantWish(start.attempt, at, area);
    if (&start != &latest_) latest_ = start;
  } else {
    pages.RefuseWish();
    pages.TakeBack(latest_.attempt, at, area);  // it stopped for the wish
  }
  if (latest_.progress) run_.checkpoints->GoBackTo(*latest_.progress);
  inChain = latest_.inChain;
  return latest_.par;
}

void PageRetries::NoteStart(TParagraph& par, const Position& at, bool inChain, bool changedRectangles) {
  const TQXVirtPage& page = run_.pages.Page(at);
  Start now{.page = at.slot.page,
            .par = &par,
            .attempt = run_.pages.Begin(at),
            .inChain = inChain,
            .rectangles = page.FreeRectCount(),
            .columns = page.ColumnCount()};
  if (run_.checkpoints) now.progress = run_.checkpoints->Now();
  if (starts_.empty() || changedRectangles || starts_.back().page != at.slot.page) {
    // A page that began within the paragraph before goes back to the start of that one.
    const bool isTop = changedRectangles || starts_.empty() || page.LineCount() == 0;
    starts_.push_back(isTop ? now : latest_);
    starts_.back().page = at.slot.page;
    if (starts_.size() > kMostStarts) starts_.pop_front();
  }
  latest_ = std::move(now);
}

}  // namespace vexa::layout
