// Each block of a web page has a frame of its own. Word processors draw one box round paragraphs that follow
// each other with equal frames.
#pragma once

#include "wordproc/core/paragraph/frame.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

// What two flags of a paragraph mean. Whoever wants to know asks here.

// Whether the paragraph has a frame of its own, also beside an equal one.
inline bool HasOwnFrame(const TParagraph& par) {
  return par.Has(qxstLoadedFromHTML);
}
inline bool TakesNoRoomWhenEmpty(const TParagraph& par) {
  return par.Has(qxstLoadedFromHTML);
}
// Whether the item comes from a web page: browsers show "1." where it has "1)" here.
inline bool HasUsualNumber(const TParagraph& item) {
  return item.Has(qxstLoadedFromHTML);
}
// Whether the columns of the table are as wide as their text, if it names no width.
inline bool FitsItsText(const TParagraph& table) {
  return table.Has(paprReadFromHTML);
}
// Whether the table, if it stands in a cell, has no room at all around it.
inline bool IsSeamless(const TParagraph& table) {
  return table.Has(paprReadFromHTML);
}
// Whether frames and grounds stand within the indents. A width in percent is then a share of the room between
// these.
inline bool StandsWithinIndents(const TParagraph& par) {
  return par.Has(qxstLoadedFromHTML) || par.Has(paprReadFromHTML);
}
// Whether the table is only there for a frame or ground around some blocks of a web page, which stand in its
// one cell. To the author of the page it is no table.
inline bool IsFrameOfBlocks(const TParagraph& table) {
  const TParagraph* row = table.ChildPar();
  const TParagraph* cell = row ? row->ChildPar() : nullptr;
  return table.Has(paprReadFromHTML) && cell && !row->NextPar() && !cell->NextPar();
}

// Whether a saved file must say that the paragraph has a frame of its own, for when it is loaded again.
inline bool TellsOfOwnFrame(const TParagraph& par) {
  return HasOwnFrame(par) && par.CharCount() > 0 && !par.ParentTable() && BorderFlagsOf(par) != 0;
}

// Other programs draw no lines between paragraphs with equal ones, also where these only stand below or above
// the text, as in a form. So that they tell them apart, every second one is written with lines a hair wider.
class FramesInTurn {
 public:
  void Next(const TParagraph& par) {
    isWider_ = !isWider_ && HaveEqualFrames(par.PrevPar(), &par) && !FrameRunOf(par).beganBefore;
  }
  bool IsWider() const { return isWider_; }

 private:
  bool isWider_ = false;
};

}  // namespace vexa
