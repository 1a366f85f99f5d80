// The embedded objects that a document owns.
#include <utility>

#include "platform/text/unicode.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {
namespace {

TQXObject* ObjectWithName(const std::vector<std::unique_ptr<TQXObject>>& objects, std::u16string_view name) {
  for (const auto& object : objects)
    if (SameText(object->StreamName(), name) || SameText(object->FileName(), name)) return object.get();
  return nullptr;
}

}  // namespace

TQXObject* TQXRTFDataCollectionBase::AdoptQXObject(std::unique_ptr<TQXObject> object) {
  if (!object) return nullptr;
  object->SetParentDataCollection(this);
  if (props_ && Has(qxfStoreQXObjectsInRTFDataProps)) return props_->AdoptQXObject(std::move(object));
  objectSet_.insert(object.get());
  return objects_.emplace_back(std::move(object)).get();
}

void TQXRTFDataCollectionBase::ClearAllQXObjects() {
  if (objects_.empty()) return;
  const auto dropBackground = [&](auto& holder) {
    if (objectSet_.contains(holder.BackgroundImage())) holder.SetBackgroundImage(nullptr);
  };
  dropBackground(*header_);
  for (const auto& section : sections_) dropBackground(*section);
  for (const auto& section : removedSections_) dropBackground(*section);
  LoopAllPar([&](TQXRTFDataBlock*, TParagraph* par) {
    dropBackground(*par);
    for (int slot = 1; slot <= par->ObjectSlotCount(); ++slot)
      if (TQXTextObj* object = par->GetQXTextObj(slot); objectSet_.contains(ObjRefOf(object)))
        object->SetObjRef(nullptr);
  });
  if (undo_) undo_->Forget();  // the stored paragraphs show them too
  objectSet_.clear();
  for (const auto& object : std::exchange(objects_, {})) object->MayFree();
}

bool TQXRTFDataCollectionBase::VerifyQXObject(const TQXObject* object) const {
  return objectSet_.contains(object) || (props_ && props_->VerifyQXObject(object));
}

TQXObject* TQXRTFDataCollectionBase::LocateQXObject(std::u16string_view fileName) const {
  if (fileName.empty()) return nullptr;
  TQXObject* own = ObjectWithName(objects_, fileName);
  return own || !props_ ? own : ObjectWithName(props_->ReferencedObjects(), fileName);
}

}  // namespace vexa
