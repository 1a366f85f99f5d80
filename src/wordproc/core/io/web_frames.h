// Each block of a web page has a frame of its own. Word processors draw one box round paragraphs that follow
// each other with equal frames.
#pragma once

#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

// There frames and grounds stand within the indents.
inline bool IsOfWebPage(const TParagraph& par) {
  return par.Has(qxstLoadedFromHTML) || par.Has(paprReadFromHTML);
}

// Saved text says so, for when it is loaded again.
inline bool HasFrameOfItsOwn(const TParagraph& par) {
  return par.Has(qxstLoadedFromHTML) && par.CharCount() > 0 && !par.ParentTable() && BorderFlagsOf(par) != 0;
}

// So that other programs tell them apart, every second of such blocks is written with lines a hair wider.
class FramesInTurn {
 public:
  void Next(const TParagraph& par) { isWider_ = !isWider_ && SeemToShareBox(par.PrevPar(), &par); }
  bool IsWider() const { return isWider_; }

 private:
  bool isWider_ = false;
};

}  // namespace vexa
