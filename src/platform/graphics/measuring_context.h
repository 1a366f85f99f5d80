// Measures texts and keeps a state, but draws nothing.
#pragma once

#include "platform/graphics/device_context.h"

namespace vexa {

class MeasuringContext : public DeviceContext {
 public:
  explicit MeasuringContext(int32_t dotsPerInch = 600) : MeasuringContext(dotsPerInch, dotsPerInch) {}
  MeasuringContext(int32_t dotsPerInchX, int32_t dotsPerInchY);
};

}  // namespace vexa
