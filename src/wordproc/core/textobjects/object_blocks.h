// The text that an embedded object has of its own, as a text box does.
#pragma once

#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

inline TQXRTFDataBlock* QXTextObjGetDataBlock(const TQXTextObj* object) {
  const TQXObject* embedded = ObjRefOf(object);
  return embedded ? embedded->GetRTFDataBlock() : nullptr;
}

inline bool QXTextObjUsesDataBlock(const TQXTextObj* object, const TQXRTFDataBlock* block) {
  return block && QXTextObjGetDataBlock(object) == block;
}

}  // namespace vexa
