// Counting the numbers of list paragraphs.
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/outline_counters.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

// One counter for simple lists, and one for each level of each outline.
class ListCounters {
 public:
  explicit ListCounters(const TQXRTFDataCollectionBase& document)
      : restartAfterText_(document.Has(qxfAutoRestartSimpleNumbering)),
        simpleSurvivesOutlines_(document.Has(qxfSimpleNumberingPriorityOverOutlines)) {}

  void Count(TParagraph& par) {
    const NumberingInfo numbering = par.GetNumberStyleEx();
    const bool plainText = numbering.skipNumber || !numbering.style;
    if (plainText && restartAfterText_ && lastLevel_ == 0) {
      simple_ = 0;
      lastSimpleStyle_ = nullptr;
    }
    const int mode = plainText ? 0 : numbering.style->AGetDef(attr::NumberMode, 0);
    if (mode == 0) {
      par.SetNumber(0);
      par.SetNumGroup(0);
    } else if (numbering.level >= 1 && numbering.level <= kOutlineLevels) {
      CountOutline(par, numbering);
    } else {
      CountSimple(par, numbering, mode);
    }
  }

 private:
  static int GroupOf(const NumberingInfo& numbering) {
    return numbering.element ? numbering.element->Group() : 0;
  }

  void CountSimple(TParagraph& par, const NumberingInfo& numbering, int mode) {
    const bool otherStyle = numbering.style != style_;
    const bool goesOn =
        otherStyle ? simpleSurvivesOutlines_ && numbering.style == lastSimpleStyle_ : mode == mode_;
    if (!goesOn) {
      if (!IsSymbolNumberMode(mode) && !IsSymbolNumberMode(mode_)) simple_ = 0;
      mode_ = mode;
      group_ = GroupOf(numbering);
      if (otherStyle) style_ = lastSimpleStyle_ = numbering.style;
    }
    if (IsSymbolNumberMode(mode)) return par.SetNumber(1);
    simple_ = par.AGet(attr::NumberStart).value_or(simple_ + 1);
    par.SetNumber(simple_);
    par.SetNumGroup(group_);
  }

  void CountOutline(TParagraph& par, const NumberingInfo& numbering) {
    par.SetNumber(outlines_.Count(par.RTFProps()->NumberStyles(), numbering, par.AGet(attr::NumberStart)));
    lastLevel_ = numbering.level;
    style_ = numbering.style;
    group_ = GroupOf(numbering);
  }

  const bool restartAfterText_, simpleSurvivesOutlines_;
  const TQXTextStyle* style_ = nullptr;  // of the last numbered paragraph of either kind
  const TQXTextStyle* lastSimpleStyle_ = nullptr;
  int mode_ = 0, group_ = 0, simple_ = 0, lastLevel_ = 0;
  OutlineCounters outlines_;
};

}  // namespace

void TQXRTFDataBlock::RenumberText(TParagraph* startPar) {
  ForgetListItems();
  ListCounters counters(*document_);
  for (TParagraph* par = startPar ? startPar->FirstLevelPar() : _FirstPar(); par;) {
    if (!par->IsTable()) counters.Count(*par);
    par = par->IsTable() || par->Has(paprIsTable) ? par->Next() : par->NextAfter();
  }
}

}  // namespace vexa
