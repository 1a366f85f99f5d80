#include "wordproc/engine/merge/value_room.h"

#include <algorithm>
#include <climits>

#include "platform/runtime/numbers.h"
#include "wordproc/core/document/text_block.h"
#include "wordproc/core/paragraph/legible.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/text_paragraph.h"

namespace vexa {
namespace {

constexpr int kBetweenLines = 160;  // twips that letters may be higher than their line and cover no others

// Of a line with text of this height, in twips.
int LineHeightOf(const TParagraph& par, int height) {
  const LineSpacing lines = LineSpacingOf(par);
  if (lines.percent > 0) return MulDiv(height, lines.percent, 100);
  return lines.twips < 0 ? -lines.twips : std::max(height, lines.twips);
}

int ExactHeightOf(const TParagraph& row) {
  const int most = row.AGetDef(attr::BoxMaxHeight, 0);
  return most > 0 ? most : INT_MAX;
}

bool MayBeLow(const TParagraph& par) {
  constexpr int kHighest = 100'000;
  return ExactHeightOf(par) != INT_MAX || LineHeightOf(par, kHighest) < kHighest;
}

// What stands between a paragraph and the edge of its value.
class OwnRoom {
 public:
  void Pass(TParagraph& par) {
    if (!IsTextParagraph(par)) return;
    const int height = HeightOfText(par), line = LineHeightOf(par, height);
    const int64_t least = height - room_ - kBetweenLines;
    if (line < least) MakeLinesHigher(par);
    for (TParagraph* row = par.ParentPar(); row; row = row->ParentPar())
      if (ExactHeightOf(*row) < least) row->ADel(attr::BoxMaxHeight);
    if (!par.ParentTable()) room_ += line;  // cells stand beside each other
  }

 private:
  int64_t room_ = 0;
};

}  // namespace

void KeepOffOthers(TQXRTFDataBlock& value) {
  TParagraph* const first = value._FirstPar();
  bool isLow = false;
  for (const TParagraph* par = first; par && !isLow; par = par->Next()) isLow = MayBeLow(*par);
  if (!isLow) return;
  OwnRoom above, below;
  for (TParagraph* par = first; par; par = par->Next()) above.Pass(*par);
  for (TParagraph* par = value.LastPar()->LastInnerChild(); par; par = par->Prev()) below.Pass(*par);
}

void LeaveRoomForValue(const TParagraph& value, TParagraph& line) {
  if (!MayBeLow(line)) return;
  const int height = HeightOfText(value);
  if (height - LineHeightOf(line, height) > kBetweenLines) MakeLinesHigher(line);
}

}  // namespace vexa
