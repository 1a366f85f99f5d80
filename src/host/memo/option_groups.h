// An editor's switches by the numbers that hosts hold: a group, and an id in it. docs/host-numbers.md lists
// them.
#pragma once

namespace vexa {

class TQXDllRichText;

// Value 0 reads, 1 switches on, others switch off; id and value -1 empty a set. Returns the state before,
// 65535 for an emptied set, and -1 for an unknown option.
int SetB_Prop(TQXDllRichText& editor, int group, int id, int value);

}  // namespace vexa
