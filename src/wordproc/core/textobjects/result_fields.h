// Fields whose result stands as text between two halves, so that it breaks into lines.
#pragma once

#include "wordproc/core/textobjects/link_switch.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

// True for both halves.
inline bool IsFieldAroundResult(const TQXTextObj& object) {
  return object.ObjType() == qxobjCustom && object.CParam() == kFieldAroundResult;
}

// What a host has answered for it, which stands in place of its old text. Empty for all other objects.
inline std::u16string AnswerFor(const TQXTextObj& opening) {
  if (!IsFieldAroundResult(opening) || !opening.IsStartTag()) return {};
  const TQXTextObj* end = opening.EndTag();
  return end && end->ParentPar() == opening.ParentPar() ? opening.Params() : std::u16string();
}

// A host need not know in which of the two ways a field holds its result.
inline TQXTextObjType KindForHosts(const TQXTextObj& object) {
  return IsFieldAroundResult(object) ? qxobjTextObject : object.ObjType();
}

}  // namespace vexa
