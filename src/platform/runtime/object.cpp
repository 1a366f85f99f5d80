#include "platform/runtime/object.h"

namespace vexa {

const ClassInfo TObject::kClass{"TObject"};
const ClassInfo TPersistent::kClass{"TPersistent"};

const ClassInfo& TObject::Class() const {
  return kClass;
}
const ClassInfo& TPersistent::Class() const {
  return kClass;
}

void TPersistent::Assign(const TPersistent* source) {
  if (!source) throw ConvertError(std::string("Cannot assign a nil to a ") + Class().name + ".");
  source->AssignTo(*this);
}

void TPersistent::AssignTo(TPersistent& target) const {
  throw ConvertError(std::string("Cannot assign a ") + Class().name + " to a " + target.Class().name + ".");
}

}  // namespace vexa
