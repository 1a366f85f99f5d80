#include "wordproc/engine/base/text_object_classes.h"

#include "platform/text/unicode.h"

namespace vexa {

std::u16string TQXTextObjectClass::DisplayName() const {
  constexpr size_t kLongest = 80;
  return comment.empty() ? u"Object Class: " + objClassName : comment.substr(0, kLongest);
}

TQXTextObjectClass& TQXTextObjectClasses::Add() {
  return *items_.emplace_back(std::make_unique<TQXTextObjectClass>());
}

void TQXTextObjectClasses::Assign(const TQXTextObjectClasses& source) {
  if (&source == this) return;
  items_.clear();
  for (const auto& item : source.items_) Add() = *item;
}

const TQXTextObjectClass* TQXTextObjectClasses::Find(TQXCustomRTFControl* editor, TQXRTFEngineBasis* engine,
                                                     TQXTextObj& textObj) const {
  for (size_t i = 0; i < items_.size(); ++i) {
    const TQXTextObjectClass& item = *items_[i];
    if (!item.objTypeRequired.Has(textObj.ObjType()) || textObj.Mode().HasAny(item.objModesExcluded))
      continue;
    if (!item.objClassName.empty() && !SameText(item.objClassName, textObj.ObjClass())) continue;
    if (!item.objName.empty() && !textObj.NameIs(item.objName)) continue;
    bool match = !item.OnObjectClassCheckMatch;
    if (!match) item.OnObjectClassCheckMatch({editor, engine, item, textObj}, match);
    if (match) return &item;
  }
  return nullptr;
}

}  // namespace vexa
