// A field whose result stands as text between two halves, so that it breaks into lines.
#pragma once

#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

constexpr int kFieldAroundResult = 0x46;  // the CParam of its first half

inline bool IsFieldAroundResult(const TQXTextObj& object) {
  return object.ObjType() == qxobjCustom && object.CParam() == kFieldAroundResult;
}

// Makes the object the first half of such a field. What a host answers for the field takes the place of the
// text.
inline void MakeFieldAroundResult(TQXTextObj& opening) {
  opening.SetObjType(qxobjCustom);
  opening.SetCParam(kFieldAroundResult);
}

// What a host has answered for such a field, which stands in place of its old text. Empty for all other
// objects.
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
