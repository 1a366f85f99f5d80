/*
 * Applies a list of recorded changes to one record of character attributes, and tells beforehand
 * what kinds of change the list holds. PlayCharChanges goes through the list in order and itself
 * handles the operations that touch the whole record or several codes; the rest goes to
 * ChangeOneCode, which passes over what does not concern characters. Only increments need a
 * starting value from outside the record, and IncrementBase finds it.
 */
#include "wordproc/core/interfaces/char_changes.h"

#include <algorithm>

#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/interfaces/attr_interface.h"
#include "wordproc/core/interfaces/record_attr.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

namespace {

int IncrementBase(const TQXCharAttr& ca, int code, const TParagraph* par, const TQXCharAttr& plainText) {
  const int inherited = par ? par->AGetDefInherited(static_cast<uint8_t>(code), 0) : plainText.Value(code);
  const int base = ca.GetDef(code, inherited);
  // A size of 0 counts as no size, so that "two points larger" does not start from nothing. Other
  // codes may well start from 0.
  if (base != 0 || code != attr::CharFontSize) return base;
  return plainText.Value(code) != 0 ? plainText.Value(code) : QXStoredFontSize(QXDefaultFontSize);
}

void ChangeOneCode(const TQXTextStyleApplyRec& change, TQXCharAttr& ca, const TParagraph* par,
                   const TQXCharAttr& plainText) {
  const int code = change.CValue;
  // The upper limit holds for every operation here, also where AValue is not used. Negative values
  // pass, since an increment may go down.
  if (!IsCharAttrCode(code) || change.AValue > UINT16_MAX) return;
  const int bits = static_cast<int>(change.BValue & UINT16_MAX);
  switch (change.Op) {
    case qxCharASet: TQXCharAttrInterface::Put(ca, code, change.AValue); break;
    case qxCharADel: ca.Remove(code); break;
    case qxCharAAdd:
    case qxCharASub:
      ca.Set(code, change.Op == qxCharAAdd ? ca.Value(code) | bits : ca.Value(code) & ~bits);
      // The mask gains the bits for a subtraction too, so the style is then explicitly off rather
      // than undefined. With on = 5 and mask = 1, subtracting 4 gives on = 1 and mask = 5.
      if (code == attr::CharStyleON) ca.Set(attr::CharStyleMask, ca.Value(attr::CharStyleMask) | bits);
      break;
    case qxCharAIncrement: {
      // The sum is made in 64 bits, so it cannot overflow before it is clamped. BValue is the
      // lower limit: 1100 with AValue -200 and BValue 1000 gives 1000, not 900.
      const int64_t value = int64_t{IncrementBase(ca, code, par, plainText)} + change.AValue;
      const int least = std::clamp(static_cast<int>(change.BValue), 0, UINT16_MAX);
      ca.Set(code, static_cast<int>(std::clamp<int64_t>(value, least, UINT16_MAX)));
      break;
    }
    default: break;
  }
}

}  // namespace

ChangeKinds::ChangeKinds(std::span<const TQXTextStyleApplyRec> changes) {
  for (const TQXTextStyleApplyRec& change : changes) {
    const TQXTextStyleApplyRecOp op = change.Op;
    if (op == qxClearCharAttr)
      clearsCharacters = values = true;
    else if (op == qxAddCAFS || op == qxDelCAFS)
      flags = true;
    else if ((op >= qxCharAClear && op <= qxCharAIncrement) || op == qxClearCharAttrOverride)
      values = true;
    else
      paragraphs = true;
    if (op == qxSetStyle && (change.BValue & kApplyClearsCharAttr) != 0) styleClearsCharacters = true;
    if (op == qxCharAIncrement || op == qxClearCharAttrOverride) dependsOnParagraph = true;
  }
}

void PlayCharChanges(std::span<const TQXTextStyleApplyRec> changes, TQXCharAttr& ca, const TParagraph* par,
                     const TQXCharAttr& plainText) {
  for (const TQXTextStyleApplyRec& change : changes) {
    switch (change.Op) {
      case qxCharAClear:
      case qxClearCharAttr: ca = {}; break;
      // CValue holds style bits here and not a code, so this must not reach ChangeOneCode.
      case qxCharAMask: TQXCharAttrInterface::SetCharStyles(ca, change.AValue, change.CValue); break;
      case qxClearCharAttrOverride:
        // What the paragraph sets itself is taken out of the record, so that the paragraph's value
        // shows. Without a paragraph nothing is removed.
        for (uint8_t code = 1; par && code < attr::CharStyleSheet; ++code)
          if (par->AHasAttrib(code)) ca.Remove(code);
        break;
      default: ChangeOneCode(change, ca, par, plainText);
    }
  }
}

}  // namespace vexa
