// The pages of a run: moves flows from rectangle to rectangle, takes attempts back, and measures what a flow
// would need without touching a page.
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <vector>

#include "wordproc/core/cursor/text_place.h"
#include "wordproc/core/document/list_counters.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/special_text.h"
#include "wordproc/engine/layout/flow.h"
#include "wordproc/engine/layout/page_wishes.h"
#include "wordproc/engine/layout/settings.h"

namespace vexa::layout {

// A footnote, or the rest of one, for the bottom of the next page.
struct WaitingFootnote {
  TQXRTFDataBlock* text = nullptr;
  TQXTextObj* mark = nullptr;
  int part = 0;  // the page of its block that comes next
};

// What goes on in the order of the text, through all cells.
struct TextState {
  ListCounters lists;
  int footnoteCount = 0;
  TQXSpecialCharacterAttrKinds openKinds;  // links, bookmarks and fields that have begun and not ended
};
struct RunningState : TextState {
  PageStart next;
  std::vector<WaitingFootnote> waitingFootnotes;
  int textStart = 0;    // the first page of this text, or of the one that was appended last
  int restartPage = 0;  // from which the pages of lines and bookmarks count
  int tablePieces = 0;  // numbers them as they are made
};

// How a page began. Footnotes and further sets of columns change its rectangles afterwards.
struct PageOpening {
  PageStart start;
  uint64_t rectangles = 0;  // their hash
};

uint64_t HashOfRectangles(const TQXVirtPage& page);

// What a run notes of its pages on the way.
struct PageNotes {
  struct Bookmark {
    const TQXTextObj* object;
    PageOfBookmark page;
  };
  std::deque<PageOpening> openings;  // by page; growing copies none of them
  std::vector<Bookmark> bookmarks;
  std::vector<TParagraph*> tables;
};

// All that it takes to return to an earlier moment of the run.
struct Attempt {
  Position at;
  RunningState running;
  PageMark page;
  ColumnMark columns;
  PageWish wish;
  int pageCount = 0;
  size_t revisits = 0;
  size_t bookmarks = 0;
  size_t tables = 0;
  int sectionID = 0;
};

struct Measurement {
  int height = 0;
  int footnotes = 0;     // the room that they take besides
  bool tooHigh = false;  // for a rectangle of its own
};

class PageFlow {
 public:
  explicit PageFlow(const Settings& settings) : wishes(settings, *this), settings_(settings) {}
  PageFlow(const PageFlow&) = delete;
  PageFlow& operator=(const PageFlow&) = delete;

  RunningState running;
  PageWishes wishes;

  Position Start();
  // Adds pages for footnotes that still wait, and hands the bookmarks and tables to block and document.
  void Finish(Position& at);
  void DropUnusedPages();

  // In place of Start, both keep the block's pages up to an earlier moment of the last run. Resume is for a
  // run that may end before the text does, GoOn for one that leaves all that a run from the start would.
  Position Resume(Attempt attempt);
  Position GoOn(const Attempt& attempt, PageNotes notes);
  bool Resumed() const { return resumed_; }
  bool BookmarksMoved() const { return bookmarksMoved_; }  // in a resumed run, which publishes none
  // The block's pages behind the current one stay as they are; the flow goes on on sheets that nobody sees.
  void SpareLaterPages(bool spare) { sparing_ = spare; }
  // The pages of the block that the run has written to.
  int FirstPage() const { return firstPage_; }
  int FurthestPage() const { return furthestPage_; }
  int PageCount() const { return static_cast<int>(pages_.size()); }
  PageNotes TakeNotes() { return std::move(notes_); }

  TQXVirtPage& Page(const Position& at) { return Page(at.slot); }
  TQXVirtPage& Page(Slot slot) { return measuring_ ? scratch_ : *pages_[slot.page]; }
  const TQXVirtPagePrintRect& Rect(Slot slot) { return Page(slot).FreeRects()[slot.rect]; }
  int Width(const Position& at, const Area& area) {
    return area.w == Area::kWholeRectangle ? Rect(at.slot).w - area.x : area.w;
  }
  // From the start of a column to that of the next, or the width of a label; kUnlimited for other text.
  int ColumnStep(Slot slot);
  // The lowest y that the flow may reach.
  int Bottom(Slot slot, const Area& area);
  int BottomAboveFootnotes(Slot slot, const Area& area);  // the same, were no room kept for those to come
  int HeightOfEmpty(const Position& at) {
    return settings_.onLabels ? Rect(at.slot).maxhmax : Page(at).Device().TextHeight();
  }
  bool Fits(const Position& at, const Area& area, int height) {
    return at.y + height <= Bottom(at.slot, area);
  }
  int PageNumber(const Position& at) const { return std::max(at.slot.page - running.restartPage, 0); }

  bool CanBreak() const { return settings_.hasPages && !measuring_; }
  // Whether it is worth laying something out a second time further on. In deeply nested tables it is not, as
  // every level would double the work.
  bool CanRetry(const Position& at, const Area& area) const;
  // Both stop a flow that cannot break. The text is what goes on there.
  void NextRectangle(Position& at, const Area& area, PageBreakReason reason, TextPlace text);
  // On a sheet: the next label.
  void NextPage(Position& at, const Area& area, PageBreakReason reason, TextPlace text);

  // Only for the block's own flow, between paragraphs.
  void BalanceColumns(Position& at);
  void StartColumns(Position& at);             // those that running.next names
  void EndText(Position& at, TextPlace next);  // whose footnotes take pages before the next one

  int AddRecord(const Position& at, const TQXVirtPageImageLineRef& record);
  void NoteBookmark(const TQXTextObj& bookmark, const Position& at);
  void NoteTable(TParagraph& table);

  Attempt Begin(const Position& at);
  void Revisit(Slot slot);  // before adding to a page that the flow has left
  void TakeBack(const Attempt& attempt, Position& at, const Area& area);
  // Does so for the open wish, whose room is kept from now on.
  void GrantWish(const Attempt& attempt, Position& at, const Area& area);

  bool Measuring() const { return measuring_; }
  // Lets layOut fill an empty rectangle like the current one, and puts the running state back.
  Measurement Measure(const Position& at, const std::function<void(Position&)>& layOut);

 private:
  struct RevisitedPage {
    int page;
    PageMark mark;
  };

  TQXVirtPage& EmptyPage(int index);
  void OpenPage(PageBreakReason reason);
  void TurnPage(Position& at, PageBreakReason reason);
  void EnterRectangle(Position& at, const Area& area);

  const Settings& settings_;
  std::vector<TQXVirtPage*> pages_;      // those in use; the block may still hold more from the last run
  std::vector<RevisitedPage> revisits_;  // how full pages were when a further cell of a row came to them
  PageNotes notes_;
  TQXVirtPage scratch_{nullptr};
  bool measuring_ = false;
  int measuredColumnStep_ = kUnlimited;  // of the rectangle that the one to measure in stands for
  bool resumed_ = false;
  bool bookmarksMoved_ = false;
  bool sparing_ = false;
  int firstPage_ = 0;
  int furthestPage_ = -1;
  std::vector<std::unique_ptr<TQXVirtPage>> spareSheets_;
};

}  // namespace vexa::layout
