#include "wordproc/engine/layout/numbering.h"

#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa::layout {

const TQXTextStyle* ListCounters::Count(const Settings& settings, TParagraph& par) {
  const NumberingInfo info = par.GetNumberStyleEx();
  const TQXTextStyle* style = info.skipNumber ? nullptr : info.style;
  const std::optional<int> start =
      settings.Has(qxfIgnorePropertyNumberStart) ? std::nullopt : par.AGet(attr::NumberStart);
  if (start) simple_ = *start;
  if (!style && afterNumbered_ && settings.Has(qxfRestartOutlineNumbersAfterRegularText)) RestartOutline();
  afterNumbered_ = style != nullptr;

  if (!style && lastLevel_ == 0 && settings.Has(qxfAutoRestartSimpleNumbering)) {
    simple_ = 0;
    lastSimpleStyle_ = nullptr;
  }
  if (!style || style->AGetDef(attr::NumberMode, 0) == 0) {
    par.SetNumber(0);
    par.SetNumGroup(0);
    return nullptr;
  }
  const bool isOutline = info.level >= 1 && info.level <= kOutlineLevels;
  if (isOutline) {
    lastLevel_ = info.level;
    lastStyle_ = style;
  }
  par.SetNumber(isOutline ? outlines_.Count(par.RTFProps()->NumberStyles(), info, start)
                          : CountSimple(settings, *style, start));
  par.SetNumGroup(info.element ? info.element->Group() : 0);
  return style;
}

int ListCounters::CountSimple(const Settings& settings, const TQXTextStyle& style, std::optional<int> start) {
  const int mode = style.AGetDef(attr::NumberMode, 0);
  const bool resumes = &style == lastSimpleStyle_ && settings.Has(qxfSimpleNumberingPriorityOverOutlines);
  const bool anotherList = &style == lastStyle_ ? mode != simpleMode_ : !resumes;
  if (anotherList && !IsSymbolNumberMode(mode) && !IsSymbolNumberMode(simpleMode_)) simple_ = 0;
  simpleMode_ = mode;
  lastStyle_ = lastSimpleStyle_ = &style;
  if (IsSymbolNumberMode(mode)) return 1;
  return simple_ = start.value_or(simple_ + 1);
}

}  // namespace vexa::layout
