#include "platform/runtime/object.h"

namespace vexa {

const ClassInfo TObject::kClass{"TObject", nullptr};
const ClassInfo TPersistent::kClass{"TPersistent", &TObject::kClass};

const ClassInfo& TObject::Class() const {
  return kClass;
}
const ClassInfo& TPersistent::Class() const {
  return kClass;
}

bool ClassInfo::InheritsFrom(const ClassInfo& other) const {
  for (const ClassInfo* info = this; info; info = info->base)
    if (info == &other) return true;
  return false;
}

void TPersistent::Assign(const TPersistent* source) {
  if (!source) throw ConvertError(std::string("Cannot assign a nil to a ") + Class().name + ".");
  source->AssignTo(*this);
}

void TPersistent::AssignTo(TPersistent& target) const {
  throw ConvertError(std::string("Cannot assign a ") + Class().name + " to a " + target.Class().name + ".");
}

}  // namespace vexa
