// A value that is replaced for a while and comes back at the end of the block, also when it ends by an
// exception.
#pragma once

#include <utility>

namespace vexa {

template <class T>
class SetAside {
 public:
  explicit SetAside(T& place, T meanwhile = T())
      : place_(place), saved_(std::exchange(place, std::move(meanwhile))) {}
  ~SetAside() { place_ = std::move(saved_); }
  SetAside(const SetAside&) = delete;
  SetAside& operator=(const SetAside&) = delete;
  const T& Saved() const { return saved_; }

 private:
  T& place_;
  T saved_;
};

}  // namespace vexa
