// A component frees the components that it owns, and is told when any of them goes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/runtime/object.h"

namespace vexa {

class TComponent : public TPersistent {
 public:
  explicit TComponent(TComponent* owner = nullptr);
  ~TComponent() override;
  const ClassInfo& Class() const override;
  static const ClassInfo kClass;

  TComponent* Owner() const { return owner_; }
  const std::u16string& Name() const { return name_; }
  virtual void SetName(std::u16string_view name) { name_ = name; }
  // Both components hear of the other's end, whoever owns them.
  void FreeNotification(TComponent* other);

 protected:
  virtual void ComponentRemoved(TComponent* component);
  virtual void Loaded() {}
  void TellWatchers();  // of its end; for a destructor that must do so while its members live

 private:
  void Forget(TComponent* other);
  TComponent* owner_ = nullptr;
  std::u16string name_;
  std::vector<TComponent*> components_;
  std::vector<TComponent*> watched_;
};

}  // namespace vexa
