#include "wordproc/core/document/list_counters.h"

#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

const TQXTextStyle* ListCounters::Count(const TQXRTFDataCollectionBase& document, TParagraph& par) {
  const NumberingInfo info = par.GetNumberStyleEx();
  const TQXTextStyle* style = info.skipNumber ? nullptr : info.style;
  const std::optional<int> start =
      document.Has(qxfIgnorePropertyNumberStart) ? std::nullopt : par.AGet(attr::NumberStart);
  if (!style && start) simple_ = *start;
  if (!style && afterNumbered_ && document.Has(qxfRestartOutlineNumbersAfterRegularText)) RestartOutline();
  afterNumbered_ = style != nullptr;

  if (!style && lastLevel_ == 0 && document.Has(qxfAutoRestartSimpleNumbering)) {
    simple_ = 0;
    lastSimpleStyle_ = nullptr;
  }
  const int mode = AGetDef(style, attr::NumberMode, 0);
  if (mode == 0) {
    par.SetNumber(0);
    par.SetNumGroup(0);
    return nullptr;
  }
  if (info.level >= 1 && info.level <= kOutlineLevels) {
    lastLevel_ = info.level;
    if (!IsSymbolNumberMode(mode)) lastStyle_ = style;
    par.SetNumber(outlines_.Count(par.RTFProps()->NumberStyles(), info, start));
  } else {
    par.SetNumber(IsSymbolNumberMode(mode) ? 1 : CountSimple(document, *style, start));
  }
  par.SetNumGroup(info.element ? info.element->Group() : 0);
  return style;
}

// Such a list ends where text or another list begins. Bullets may stand between its items.
int ListCounters::CountSimple(const TQXRTFDataCollectionBase& document, const TQXTextStyle& style,
                              std::optional<int> start) {
  const int mode = style.AGetDef(attr::NumberMode, 0);
  const bool resumes = &style == lastSimpleStyle_ && document.Has(qxfSimpleNumberingPriorityOverOutlines);
  if (&style == lastStyle_ ? mode != simpleMode_ : !resumes) simple_ = 0;
  simpleMode_ = mode;
  lastStyle_ = lastSimpleStyle_ = &style;
  return simple_ = start.value_or(simple_ + 1);
}

}  // namespace vexa
