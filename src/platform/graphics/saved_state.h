// Brings a device context back to its state at the end of a scope, also when drawing throws.
#pragma once

#include "platform/graphics/device_context.h"

namespace vexa {

class SavedState {
 public:
  explicit SavedState(DeviceContext& dc) : dc_(dc), level_(dc.Save()) {}
  ~SavedState() {
    if (level_ > 0) dc_.Restore(level_);
  }
  SavedState(const SavedState&) = delete;
  SavedState& operator=(const SavedState&) = delete;

 private:
  DeviceContext& dc_;
  int32_t level_;
};

}  // namespace vexa
