#include "wordproc/core/paragraph/text_paragraph.h"

#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

bool IsOutOfSight(const TParagraph& par) {
  if (par.Has(paprHidden) || par.Has(qxstHidden) || par.Has(qxstHidden2)) return true;
  for (const TParagraph* above = par.ParentPar(); above; above = above->ParentPar())
    if (above->Has(paprHidden) && !IsTextParagraph(*above)) return true;
  return false;
}

bool IsHiddenRow(const TParagraph* row) {
  return row && (row->Has(paprHidden) || (row->ParentPar() && row->ParentPar()->Has(paprHidden)));
}

bool IsHidden(const TParagraph& par, int pos, const TQXCharAttr& around) {
  const TQXCharAttr& own = par.RTFProps()->Attributes().GetCharAttr(par.CharAttr(pos));
  return (own.StyleMask().Has(afsHidden) ? own : around).StylesOn().Has(afsHidden);
}

bool HidesEachCharacter(const TParagraph& par) {
  for (int pos = 0; pos < par.CharCount(); ++pos)
    if (!par.IsCharStyle(pos, {afsHidden})) return false;
  return true;
}

bool EndsHidden(const TParagraph& par) {
  return par.RTFProps()->Attributes().GetCharAttr(par.LoadedCharAttr()).StylesOn().Has(afsHidden);
}

bool HoldsOnlyEndsOfPairs(const TParagraph& par) {
  for (int pos = 0; pos < par.CharCount(); ++pos)
    if (const TQXTextObj* object = par.GetObjectRef(pos); !object || !object->IsEndTag()) return false;
  return true;
}

}  // namespace vexa
