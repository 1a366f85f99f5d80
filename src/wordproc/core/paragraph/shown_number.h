// Numbers of list items begin at 1, and 0 stands for none, unless the item itself says that it starts there.
#pragma once

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

// A bit of attr::NumberFLAGS: the item shows "2.1" also where the level above counts "II".
constexpr uint32_t kNumberLegal = 0x20;

// Without a style where it has none or, as the text between two items, shows none.
inline NumberingInfo ShownNumbering(const TParagraph& par) {
  const NumberingInfo numbering = par.GetNumberStyleEx();
  return numbering.skipNumber ? NumberingInfo{} : numbering;
}

inline bool ShowsNumber(const TParagraph& par) {
  return par.Number() > 0 || (par.Number() == 0 && par.AGet(attr::NumberStart) == 0 && par.IsNumbered());
}

}  // namespace vexa
