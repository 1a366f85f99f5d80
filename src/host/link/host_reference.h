// A counted reference to an object that a host has made.
#pragma once

#include <utility>

#include "vexa/host/dispatch.h"

namespace vexa {

template <class Interface>
class HostReference {
 public:
  HostReference() = default;
  // Empty when there is no object, or when it lacks the interface.
  static HostReference Query(IUnknown* object) {
    void* found = nullptr;
    if (!object || Failed(object->QueryInterface(Interface::kId, &found))) return {};
    return Adopt(static_cast<Interface*>(found));
  }
  static HostReference Adopt(Interface* counted) {
    HostReference reference;
    reference.object_ = counted;
    return reference;
  }

  HostReference(const HostReference& other) : object_(other.object_) {
    if (object_) object_->AddRef();
  }
  HostReference(HostReference&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  HostReference& operator=(HostReference other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~HostReference() {
    if (object_) object_->Release();
  }

  explicit operator bool() const { return object_; }
  Interface* Get() const { return object_; }
  Interface* operator->() const { return object_; }

 private:
  Interface* object_ = nullptr;
};

}  // namespace vexa
