#include "wordproc/core/paragraph/neighbours.h"

#include <algorithm>

#include "wordproc/core/attributes/border.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

bool StandInOneBox(const TParagraph& upper, const TParagraph* lower) {
  TBorder above, below;
  if (!lower || lower->ParagraphType() != qxIsSTDPar || !upper.AGetBorder(above) || !lower->AGetBorder(below))
    return false;
  for (const uint8_t indent : {attr::IndentLeft, attr::IndentRight, attr::IndentFirst})
    if (upper.AGetDefInherited(indent, 0) != lower->AGetDefInherited(indent, 0)) return false;
  return above == below;
}

// The sides of a box are shared where it is drawn.
bool HaveSameLines(const TParagraph& upper, const TParagraph* lower) {
  return StandInOneBox(upper, lower) &&
         (BorderFlagsOf(upper) & (kLeftBorderFlag | kRightBorderFlag | QXBorderCodesOf(BlInsideH).flag)) == 0;
}

void DropLine(TParagraph& par, TOneBorderType side, uint8_t padding) {
  TBorder border;
  par.AGetBorder(border);
  if (!border.LineType.Has(side)) return;
  border.LineType.Remove(side);
  par.ASetBorder(border);
  par.ASet(padding, 0);
}

void EndBorderRun(TParagraph& par) {
  TBorder border;
  par.AGetBorder(border);
  par.ASetBorder(border);
  par.ASetAdd(attr::BorderFlags, kLastOfBorderRun);
}

}  // namespace

void ShareLines(TParagraph* first) {
  for (TParagraph* par = first; par; par = par->Next()) {
    if (par->ParagraphType() != qxIsSTDPar || par->Has(paprIsTable) || BorderFlagsOf(*par) == 0) continue;
    TParagraph* last = par;
    while (HaveSameLines(*par, last->NextPar())) last = last->NextPar();
    for (; par != last; par = par->NextPar()) {
      DropLine(*par, BLBottom, attr::PaddingBottom);
      DropLine(*par->NextPar(), BlTop, attr::PaddingTop);
    }
    const TParagraph* next = last->NextPar();
    if (next && BorderFlagsOf(*next) == BorderFlagsOf(*last) && !StandInOneBox(*last, next))
      EndBorderRun(*last);
  }
}

void ShareSpaces(TParagraph* first) {
  for (TParagraph* par = first; par; par = par->Next()) {
    TParagraph* next = par->LogNextPar();
    if (!next || par->IsTable() || next->IsTable() || next->Has(paprNewPage)) continue;
    const int after = AGetDef(par->GiverOf({attr::SpaceAfter}), attr::SpaceAfter, 0),
              before = AGetDef(next->GiverOf({attr::SpaceBefore}), attr::SpaceBefore, 0);
    if (after > 0 && before > 0) next->ASet(attr::SpaceBefore, std::max(before - after, 0));
  }
}

}  // namespace vexa
