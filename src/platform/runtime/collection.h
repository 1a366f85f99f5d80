// A collection owns items of one class, in order.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/runtime/object.h"

namespace vexa {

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
