// Things that are costly to make and shared by all documents of the same properties: the measured fonts.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace vexa {

class TQXCacheObject {
 public:
  virtual ~TQXCacheObject() = default;
  virtual bool Matches(const void* key) const = 0;
};

class TQXCacheList {
 public:
  int Count() const { return static_cast<int>(items_.size()); }
  template <class Object>
  Object* Add(std::unique_ptr<Object> object) {
    Object* added = object.get();
    if (added) items_.push_back(std::move(object));
    return added;
  }
  TQXCacheObject* Lookup(const void* key) const {
    for (const auto& item : items_)
      if (item->Matches(key)) return item.get();
    return nullptr;
  }
  void Clear() {
    items_.clear();
    ++generation_;
  }
  // Changes with every Clear, so that who keeps a pointer to an entry can tell that it is gone.
  uint32_t Generation() const { return generation_; }

 private:
  std::vector<std::unique_ptr<TQXCacheObject>> items_;
  uint32_t generation_ = 0;
};

}  // namespace vexa
