// The bargaining for room on pages that are full. Something on a page can need room that is taken already: a
// footnote whose mark stands in a later column or cell than the one that has filled the page, a floating
// object that reaches above its own paragraph, columns that would be even only if all but the last ended
// earlier. It says so here. The page, or the row, is then laid out again, and this tells the flow what it
// must keep free.
//
//   of a row    asked, and kept as soon as the row is filled again (table_rows.cpp), until it stands
//   of a page   one open wish at a time; granted, when the page is laid out again, or refused
//               (page_retries.h)
#pragma once

#include <map>
#include <vector>

#include "wordproc/core/pages/page.h"
#include "wordproc/engine/layout/flow.h"
#include "wordproc/engine/layout/settings.h"

namespace vexa::layout {

class PageFlow;

// A floating object, as it was placed.
struct FloatingBox {
  TQXTextObj* object = nullptr;
  TQXRect box;
  TQXVirtPageImageMode mode;
  int moves = 0;  // with its paragraph, since it was first foreseen
};

// Columns whose lines cannot be moved are balanced by ending all but the last of them earlier.
struct ColumnEnd {
  int first = 0;  // their first rectangle
  int count = 0;
  int height = 0;
  int tries = 0;
};

struct PageWish {
  int page = -1;  // the first that has one; -1 for none
  ColumnEnd columns;
  int footnoteRoom = 0;
  std::vector<FloatingBox> objects;
  const TQXTextObj* misplaced = nullptr;  // was foreseen there, but its paragraph has moved to another page
};

class PageWishes {
 public:
  PageWishes(const Settings& settings, PageFlow& pages) : settings_(settings), pages_(pages) {}

  // ---- What is kept free

  int RoomForFootnotes(int page) const;  // for all of them, also those that are there
  int HeightOfColumn(Slot slot) const;   // kUnlimited for one that may fill its rectangle
  bool KeepsRoomForRow(int page) const { return ofRow_.contains(page); }
  // For a line that even an empty page cannot hold beside that room. Returns whether there was any.
  bool GiveUpRoom(int page);
  // Floating objects that the lines above them must go round.
  void PlaceForeseenObjects(int page);
  TQXVirtPageImage* ForeseenObject(const Position& at, const TQXTextObj& object);  // or null
  // Whether the text of the page has no place for its paragraph any more once it goes round the object.
  bool PushesItsParagraphOff(int page, const TQXTextObj& object) const;

  // ---- For a row

  void AskForFootnote(const Position& at, int height, int atMost);
  bool KeepWhatWasAsked();  // returns whether any was asked for since the last call
  void ReleaseRow();

  // ---- For a page

  const PageWish& Open() const { return open_; }
  void TakeBackTo(const PageWish& before) { open_ = before; }  // with all else that the flow did since
  bool MayWish(int page) const;
  // The line with the mark must then still be on the page, or nothing is wished for.
  bool WishForFootnote(const Position& at, int height, int lineBottom);
  void WishForEvenColumns(const Position& at);  // at the end of a set
  void WishForObject(const Position& at, const TQXVirtPageImage& image);
  // From now on the room is kept. So many pages will be laid out again.
  void Grant(int pagesAgain);
  void Refuse();

 private:
  struct Granted {
    int footnoteRoom = 0;
    std::vector<FloatingBox> objects;
    std::vector<const TQXTextObj*> refused;
    std::vector<ColumnEnd> columns;
    int retries = 0;
  };

  bool MayLayOutAgain(int page) const;
  const Granted* GrantedOn(int page) const;

  const Settings& settings_;
  PageFlow& pages_;
  std::map<int, int> askedByRow_, ofRow_;  // for all the footnotes of a page, by its index
  PageWish open_;
  std::map<int, Granted> granted_;  // by page
  int pagesAgain_ = 0;              // laid out once more for a wish
  bool isOver_ = false;
};

}  // namespace vexa::layout
