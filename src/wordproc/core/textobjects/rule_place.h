// Where a horizontal rule stands in a line that it does not fill. Other formats have a word for it.
#pragma once

#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

enum class RulePlace { AtLeft, Centred, AtRight };

inline RulePlace PlaceOfRule(const TQXTextObj& rule, int lineWidth) {
  if (rule.Has(qxobjPositionAtRight)) return RulePlace::AtRight;
  if (rule.Has(qxobjPositionAtCenter)) return RulePlace::Centred;
  const int before = rule.Width() > 0 ? rule.CParam() : 0, behind = lineWidth - before - rule.Width();
  if (before <= 0 || before < behind / 2) return RulePlace::AtLeft;
  return behind < before / 2 ? RulePlace::AtRight : RulePlace::Centred;
}

}  // namespace vexa
