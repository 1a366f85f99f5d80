// An editor's switches by the numbers that hosts hold: a group, and an id in it. docs/host-numbers.md lists
// them.
#pragma once

#include <cstdint>

#include "wordproc/core/textobjects/text_object_types.h"

namespace vexa {

class TQXDllRichText;

// What only an editor in a window acts on. Hosts can set and read it without one.
struct WindowSwitches {
  bool oneClickHyperlink = false, ctl3D = true, enabled = true, acceptFiles = false;
  bool wantReturns = true, wantTabs = true, popupAfterMouseDownWord = false, caretBlinks = true;
  TQXTextObjTypes clickableCodes{qxobjHyperlink};
  uint64_t acceptFilesOptions = 0;
  uint32_t lastKeyTime = 0;  // a tick count
};

// Value 0 reads, 1 switches on, others switch off; id and value -1 empty a set. Returns the state before,
// 65535 for an emptied set, and -1 for an unknown option.
int SetB_Prop(TQXDllRichText& editor, WindowSwitches& window, int group, int id, int value);

}  // namespace vexa
