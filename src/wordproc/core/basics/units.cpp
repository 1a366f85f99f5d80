#include "wordproc/core/basics/units.h"

#include "platform/runtime/numbers.h"

namespace vexa {

int32_t QXCmToTwips(double centimetres) {
  return Round(centimetres * kTwipsPerCm);
}

int32_t QXInchToTwips(double inches) {
  return Round(inches * kTwipsPerInch);
}

}  // namespace vexa
