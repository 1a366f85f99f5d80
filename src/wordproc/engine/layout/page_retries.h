// Lays a page out again that has an open wish (page_wishes.h). When the flow leaves it, the page is taken
// back to its start, or that of its last set of columns, and laid out with the room kept free.
//
// The rows of a table, whose cells lie side by side like columns, do the same by themselves (table_rows.cpp).
#pragma once

#include <deque>
#include <optional>

#include "wordproc/engine/layout/format_run.h"

namespace vexa::layout {

// Of the block's own flow.
class PageRetries {
 public:
  explicit PageRetries(FormatRun& run) : run_(run) {}

  // Before a paragraph, and with null behind the last one. Columns that end there learn whether they are to
  // be made even.
  bool MustGoBack(const TParagraph* next, const Position& at) const;
  // Returns the paragraph to go on with, which StartParagraph has dealt with already.
  TParagraph* GoBack(const TParagraph* next, Position& at, const Area& area, bool& inChain);
  // Before the lines of a paragraph that StartParagraph has dealt with. It may have changed the rectangles.
  void NoteStart(TParagraph& par, const Position& at, bool inChain, bool changedRectangles);

 private:
  // From where the later part of a page, or the whole of it, can be laid out again.
  struct Start {
    int page = 0;
    TParagraph* par = nullptr;
    Attempt attempt;
    bool inChain = false;
    std::optional<Checkpoints::Progress> progress;
  };

  FormatRun& run_;
  std::deque<Start> starts_;  // of the last few pages
  Start latest_;              // before the paragraph that was laid out last
};

}  // namespace vexa::layout
