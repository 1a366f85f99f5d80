#include "platform/graphics/measuring_context.h"

namespace vexa {

// As large as coordinates go: what is measured is never clipped.
MeasuringContext::MeasuringContext(int32_t dotsPerInchX, int32_t dotsPerInchY)
    : DeviceContext({1 << 28, 1 << 28}, {dotsPerInchX, dotsPerInchY}) {}

}  // namespace vexa
