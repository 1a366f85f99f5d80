// The object base: what can be told by class, assigned, owned by a component or kept in a collection.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/runtime/error.h"

namespace vexa {

class TObject;

// Stands for a class in registries and variables.
struct ClassInfo {
  const char* name;
  const ClassInfo* base;
  std::unique_ptr<TObject> (*create)() = nullptr;  // empty for abstract classes

  bool InheritsFrom(const ClassInfo& other) const;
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

// Frees the components it owns and is told when any of them goes.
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

class TCollection;

class TCollectionItem : public TPersistent {
 public:
  const ClassInfo& Class() const override;
  static const ClassInfo kClass;
  TCollection* Collection() const { return collection_; }
  int Index() const;
  virtual std::u16string DisplayName() const;

 private:
  friend class TCollection;
  TCollection* collection_ = nullptr;
};

// Owned items of one class, in order.
class TCollection : public TPersistent {
 public:
  explicit TCollection(const ClassInfo& itemClass) : itemClass_(itemClass) {}
  const ClassInfo& Class() const override;
  static const ClassInfo kClass;

  int Count() const { return static_cast<int>(items_.size()); }
  TCollectionItem* Item(int index) const { return items_.at(index).get(); }
  virtual TCollectionItem* Add();
  TCollectionItem* Insert(int index);
  virtual void Delete(int index);
  virtual void Clear();
  void Assign(const TPersistent* source) override;

 private:
  friend class TCollectionItem;
  const ClassInfo& itemClass_;
  std::vector<std::unique_ptr<TCollectionItem>> items_;
};

}  // namespace vexa
