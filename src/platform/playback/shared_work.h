// The time that drawings may take together: all metafiles of a save, all thumbnails or all pages of a PDF.
#pragma once

#include <cstdint>
#include <span>

#include "platform/graphics/command_trust.h"
#include "platform/runtime/restored.h"
#include "platform/runtime/types.h"

namespace vexa {

class RasterContext;

class SharedWork {
 public:
  // Plays records as PlayOn does. Each drawing has the time that its records make credible; what it takes
  // beyond that is shared, and once all is used up, the rest of a drawing is left out.
  bool PlayOn(RasterContext& context, std::span<const uint8_t> emf, const TQXRect& target,
              CommandTrust trust = CommandTrust::None);

  // The same for who draws by himself, and asks before he does what takes unusually long for its record. The
  // records count until the end of the scope.
  Restored<std::span<const uint8_t>> WhileDrawing(std::span<const uint8_t> emf) { return {drawn_, emf}; }
  bool Afford(double nanoseconds);

 private:
  double spare_ = 4e9;  // nanoseconds of a common machine
  std::span<const uint8_t> drawn_;
  bool told_ = false;  // that it is used up
};

}  // namespace vexa
