#include "wordproc/core/basics/scaling.h"

#include "platform/runtime/numbers.h"

namespace vexa {

float QXFitSizeAspect(int32_t& width, int32_t& height, int32_t maxWidth, int32_t maxHeight) {
  if (width < 1 || height < 1) return 1;
  if (maxWidth < 1) maxWidth = width;
  if (maxHeight < 1) maxHeight = height;
  const auto factor = static_cast<float>(std::max(double(width) / maxWidth, double(height) / maxHeight));
  width = Round(double(width) / factor);
  height = Round(double(height) / factor);
  return factor;
}

}  // namespace vexa
