// A table whose items are made when they are first read, by any thread, and then read without a lock.
#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <memory>

namespace vexa {

template <class T, size_t Size>
class LazyTable {
 public:
  LazyTable() = default;
  LazyTable(const LazyTable&) = delete;
  LazyTable& operator=(const LazyTable&) = delete;
  ~LazyTable() {
    for (auto& item : items_) delete item.load(std::memory_order_relaxed);
  }

  // make() gives a unique_ptr. Two threads may both make an item; the first one stays.
  template <class Make>
  const T& Get(size_t index, Make make) const {
    if (const T* item = items_[index].load(std::memory_order_acquire)) return *item;
    std::unique_ptr<const T> made = make();
    const T* expected = nullptr;
    if (!items_[index].compare_exchange_strong(expected, made.get(), std::memory_order_acq_rel))
      return *expected;
    return *made.release();
  }

 private:
  mutable std::array<std::atomic<const T*>, Size> items_{};
};

}  // namespace vexa
