// A recorded change of attributes. A list of them is played on every paragraph of a selection.
#pragma once

#include <cstdint>

namespace vexa {

// A, B and C are the three values of the record. The operations that begin with qxCharA act on a text style
// only when character attributes are applied.
enum TQXTextStyleApplyRecOp : uint8_t {
  qxStyleAClear,
  qxStyleASetBaseStyle,  // style number A
  qxStyleASet,           // code C, value A
  qxStyleADel,           // code C
  qxStyleAAdd,           // code C, bits B
  qxStyleASub,           // code C, bits B
  qxStyleAInc,           // code B, offset A, minimum C
  qxCharAClear,
  qxCharASet,        // code C, value A
  qxCharAAdd,        // code C, bits B
  qxCharASub,        // code C, bits B
  qxCharADel,        // code C
  qxCharAMask,       // style mask A, styles that are on C
  qxCharAIncrement,  // code C, offset A, minimum B
  qxTabClear,
  qxTabSet,    // position A, flags B
  qxTabMove,   // from A to C
  qxTabDel,    // position A
  qxSetStyle,  // style number A; B holds kApplyClearsParAttr and kApplyClearsCharAttr
  qxAddCAFS,   // flags of attribute words: nothing for a text style
  qxDelCAFS,
  qxSetNumberIndent,
  qxIncIndent,   // back when A is negative
  qxAutoIndent,  // tab width A; 0 for that of the document
  qxClearParAttr,
  qxClearCharAttr,
  qxClearParAttrOverride,
  qxClearCharAttrOverride,
  qxParSetQXCSS,  // reads CurrentQXCSS of the document properties
};

constexpr uint32_t kApplyClearsParAttr = 1;
constexpr uint32_t kApplyClearsCharAttr = 2;

struct TQXTextStyleApplyRec {
  int AValue = 0;
  uint32_t BValue = 0;
  int CValue = 0;
  TQXTextStyleApplyRecOp Op = qxStyleAClear;
  bool operator==(const TQXTextStyleApplyRec&) const = default;
};

}  // namespace vexa
