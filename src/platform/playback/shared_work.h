// The time that drawings on bitmaps may take together: all metafiles of a save, or all thumbnails of a PDF.
#pragma once

#include <cstdint>
#include <span>

#include "platform/graphics/command_trust.h"
#include "platform/runtime/types.h"

namespace vexa {

class RasterContext;

class SharedWork {
 public:
  // Plays records as PlayOn does. Each drawing has the time that its records make credible; what it takes
  // beyond that is shared, and once all is used up, the rest of a drawing is left out.
  bool PlayOn(RasterContext& context, std::span<const uint8_t> emf, const TQXRect& target,
              CommandTrust trust = CommandTrust::None);

 private:
  double spare_ = 4e9;  // nanoseconds of a common machine
};

}  // namespace vexa
