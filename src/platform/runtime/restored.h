// Gives a value back at the end of a block, however the block ends.
#pragma once

#include <utility>

namespace vexa {

template <class T>
class Restored {
 public:
  explicit Restored(T& place) : place_(place), old_(place) {}
  Restored(T& place, T value) : place_(place), old_(std::exchange(place, std::move(value))) {}
  Restored(const Restored&) = delete;
  Restored& operator=(const Restored&) = delete;
  ~Restored() { place_ = std::move(old_); }
  const T& Saved() const { return old_; }

 private:
  T& place_;
  T old_;
};

}  // namespace vexa
