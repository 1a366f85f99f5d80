/*
 * Gives host objects their identity and decides what a host hears of an exception: the base
 * reports a failure, TQXComponent logs it and reports success.
 */
#include "wordproc/core/interfaces/component.h"

#include "wordproc/core/basics/exception_log.h"

namespace vexa {

TQXComComponent::~TQXComComponent() {
  if (ptrPtr_) *ptrPtr_ = nullptr;
}

Status TQXComComponent::QueryInterface(const Guid& id, void** object) {
  if (!object) return kStatusUnexpected;
  // No reference is counted for the pointer handed out, and an unknown id leaves null in its
  // place.
  const bool known = id == ISupportErrorInfo::kId || id == IUnknown::kId;
  *object = known ? static_cast<ISupportErrorInfo*>(this) : nullptr;
  return known ? kStatusOk : kStatusNoInterface;
}

Status TQXComComponent::RefuseWithoutResult() const noexcept {
  SafeCallException("A method did nothing: its last argument is null, and it needs a place for its result.");
  // The status is fixed here, because TQXComponent's SafeCallException would return success.
  return kStatusUnexpected;
}

const ClassInfo TQXComponent::kClass{"TQXComponent"};

Status TQXComponent::SafeCallException(std::string_view message) const {
  QXLogException(Class().name, message);
  return kStatusOk;
}

}  // namespace vexa
