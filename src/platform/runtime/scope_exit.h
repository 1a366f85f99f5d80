// Does something at the end of a block, however the block ends.
//
// That may fail, as all that lays out, records or tells does when memory is short. Its error leaves the block
// as any other would. When the block is ending with an error already, that one goes on alone: two at once
// would end the process.
#pragma once

#include <exception>
#include <utility>

namespace vexa {

// For the destructors of other classes, which then are noexcept(false).
class BlockEnd {
 public:
  template <class Action>
  void Do(Action&& action) const {
    if (std::uncaught_exceptions() <= errorsBefore_) {
      action();
      return;
    }
    try {
      action();
    } catch (...) {  // the first error tells
    }
  }

 private:
  int errorsBefore_ = std::uncaught_exceptions();
};

template <class Action>
class ScopeExit {
 public:
  explicit ScopeExit(Action action) : action_(std::move(action)) {}
  ScopeExit(const ScopeExit&) = delete;
  ScopeExit& operator=(const ScopeExit&) = delete;
  ~ScopeExit() noexcept(false) { end_.Do(action_); }

 private:
  Action action_;
  BlockEnd end_;
};

}  // namespace vexa
