#include "wordproc/core/interfaces/component.h"

#include "wordproc/core/basics/exception_log.h"

namespace vexa {

TQXComComponent::~TQXComComponent() {
  if (ptrPtr_) *ptrPtr_ = nullptr;
}

Status TQXComComponent::QueryInterface(const Guid& id, void** object) {
  if (!object) return kStatusUnexpected;
  const bool known = id == ISupportErrorInfo::kId || id == IUnknown::kId;
  *object = known ? static_cast<ISupportErrorInfo*>(this) : nullptr;
  return known ? kStatusOk : kStatusNoInterface;
}

const ClassInfo TQXComponent::kClass{"TQXComponent", &TComponent::kClass};

Status TQXComponent::SafeCallException(std::string_view message) const {
  QXLogException(Class().name, message);
  return kStatusOk;
}

}  // namespace vexa
