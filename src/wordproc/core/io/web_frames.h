// Each block of a web page has a frame of its own. Word processors draw one box round paragraphs that follow
// each other with equal frames.
#pragma once

#include "wordproc/core/paragraph/frame.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

// What two flags of a paragraph mean. Whoever wants to know asks here.

// It is its own, also beside an equal one.
inline bool HasOwnFrame(const TParagraph& par) {
  return par.Has(qxstLoadedFromHTML);
}
inline bool TakesNoRoomWhenEmpty(const TParagraph& par) {
  return par.Has(qxstLoadedFromHTML);
}
// Its page counted "1." what is "1)" here.
inline bool HasUsualNumber(const TParagraph& item) {
  return item.Has(qxstLoadedFromHTML);
}
// The columns of a table that names no width are as wide as their text.
inline bool FitsItsText(const TParagraph& table) {
  return table.Has(paprReadFromHTML);
}
// A table in a cell lies there without a hair of room around it.
inline bool IsSeamless(const TParagraph& table) {
  return table.Has(paprReadFromHTML);
}
// Frames and grounds do, and a share of the width is one of the room between them.
inline bool StandsWithinIndents(const TParagraph& par) {
  return par.Has(qxstLoadedFromHTML) || par.Has(paprReadFromHTML);
}
// To its author it is no table: blocks with a frame or ground around them stand in one of one cell.
inline bool IsFrameOfBlocks(const TParagraph& table) {
  const TParagraph* row = table.ChildPar();
  const TParagraph* cell = row ? row->ChildPar() : nullptr;
  return table.Has(paprReadFromHTML) && cell && !row->NextPar() && !cell->NextPar();
}

// Saved text says so, for when it is loaded again.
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
