// The object base: what can be told by class and assigned.
#pragma once

#include <memory>

#include "platform/runtime/error.h"

namespace vexa {

class TObject;

// Stands for a class in registries and variables.
struct ClassInfo {
  const char* name;
  std::unique_ptr<TObject> (*create)() = nullptr;  // for the items of collections
};

class TObject {
 public:
  virtual ~TObject() = default;
  virtual const ClassInfo& Class() const;
  static const ClassInfo kClass;
};

// A cast that answers nullptr, and one that raises a ConvertError "Invalid class typecast".
template <class T>
T* As(TObject* object) {
  return dynamic_cast<T*>(object);
}
template <class T>
T& Cast(TObject* object) {
  if (auto* cast = dynamic_cast<T*>(object)) return *cast;
  throw ConvertError("Invalid class typecast");
}

// Can take the values of another object: Assign asks the source's AssignTo when it does not know its class.
class TPersistent : public TObject {
 public:
  const ClassInfo& Class() const override;
  static const ClassInfo kClass;
  virtual void Assign(const TPersistent* source);

 protected:
  // The base raises "Cannot assign a CLASS to a CLASS."
  virtual void AssignTo(TPersistent& target) const;
};

}  // namespace vexa
