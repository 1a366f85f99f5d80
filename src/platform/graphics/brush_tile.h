// The square of pixels that a hatched or pattern brush repeats.
#pragma once

#include "platform/graphics/device_state.h"
#include "platform/graphics/raster_surface.h"

namespace vexa {

// Empty for brushes that have none.
PixelBlock BrushTile(const DeviceState& state);

}  // namespace vexa
