#include "wordproc/core/document/natural_heights.h"

#include "wordproc/core/attributes/values.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

bool HasNaturalHeights(const TParagraph& par, bool ofDocument) {
  const int flags = par.AGetDef(attr::ParFlags, 0);
  return (flags & kNaturalHeights) || (ofDocument && !(flags & kOwnHeights));
}

bool TakesRoom(const TQXTextObj& object, bool ofDocument) {
  return !object.Has(qxobjRelativeToPage) &&
         !(object.Wrap() == qxwrNone && HasNaturalHeights(*object.ParentPar(), ofDocument));
}

void KeepNaturalHeights(TParagraph* first, bool ofTheirs, bool ofDocument) {
  if (ofTheirs == ofDocument) return;
  for (TParagraph* par = first; par; par = par->Next()) {
    const bool has = HasNaturalHeights(*par, ofTheirs);
    if (par->AGetDef(attr::ParFlags, 0) & (kNaturalHeights | kOwnHeights))
      par->ASetDel(attr::ParFlags, kNaturalHeights | kOwnHeights);
    if (has != ofDocument) par->ASetAdd(attr::ParFlags, has ? kNaturalHeights : kOwnHeights);
  }
}

}  // namespace vexa
