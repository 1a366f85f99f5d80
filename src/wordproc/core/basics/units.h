// Converts inches, centimetres and points to and from twips, of which an inch has 1440.
#pragma once

#include <cstdint>

namespace vexa {

constexpr int32_t kTwipsPerInch = 1440, kTwipsPerPoint = 20, kPointsPerInch = 72;
constexpr int32_t kMM100PerInch = 2540;  // hundredths of a millimetre
constexpr int32_t QXCSSPixelsPerInch = 96;
// The height of a line that has been given none, in sizes of its font. Browsers count the heights of lines in
// these sizes, documents in such lines.
constexpr double kUsualLineHeight = 1.15;
constexpr double kCmPerInch = 2.54;
// Not 1440 / 2.54: stored files and hosts hold lengths that were made with this number.
constexpr double kTwipsPerCm = 566.929;

int32_t QXCmToTwips(double centimetres);  // to the nearest, halves to even
int32_t QXInchToTwips(double inches);
constexpr double QXTwipsToCm(int32_t twips) {
  return twips / kTwipsPerCm;
}

}  // namespace vexa
