#include "editor/fields/shown_parts.h"

#include "wordproc/core/document/document.h"
#include "wordproc/core/textobjects/object_blocks.h"
#include "wordproc/objects/image.h"

namespace vexa {

ShownParts::ShownParts(TQXRTFDataCollectionBase& document) {
  document.LoopAllObj([&](TQXRTFDataBlock*, TParagraph*, TQXTextObj* object) {
    const TQXRTFDataBlock* text = object->ObjType() == qxobjFootnote
                                      ? document.Find(qxIsFootnote, qxraOnAllPages, object->Name())
                                      : QXTextObjGetDataBlock(object);
    if (text) texts_.insert(text->ID());
    // One with a name may be found, and shown, by another document.
    TQXObject* picture = As<TQXOImage>(object->ObjRef());
    if (picture && picture->FileName().empty() && picture->StreamName().empty()) pictures_.insert(picture);
  });
}

void ShownParts::ReleaseLostOnes(TQXRTFDataCollectionBase& document) {
  bool mayHaveHeldOthers = !document.CanUndo();
  while (mayHaveHeldOthers && !(pictures_.empty() && texts_.empty())) {
    ShownParts now(document);
    for (TQXObject* picture : pictures_)
      if (!now.pictures_.contains(picture) && document.VerifyQXObject(picture)) picture->Clear();
    const int count = document.Count();
    document.DeleteTexts([&](const TQXRTFDataBlock& text) {
      return texts_.contains(text.ID()) && !now.texts_.contains(text.ID());
    });
    mayHaveHeldOthers = document.Count() < count;
    *this = std::move(now);
  }
}

}  // namespace vexa
