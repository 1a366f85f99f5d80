// Converts inches, centimetres and points to and from twips, of which an inch has 1440.
#pragma once

#include <cstdint>

namespace vexa {

constexpr int32_t kTwipsPerInch = 1440, kTwipsPerPoint = 20, kPointsPerInch = 72;
constexpr int32_t kMM100PerInch = 2540;  // hundredths of a millimetre
constexpr int32_t QXCSSPixelsPerInch = 96;
// How high a line is that nothing is said about, in sizes of its font. Browsers count the heights of lines in
// these sizes, documents in such lines.
constexpr double kUsualLineHeight = 1.15;
constexpr double kCmPerInch = 2.54;
// Not 1440 / 2.54: files and hosts have always been given lengths made with this one.
constexpr double kTwipsPerCm = 566.929;

int32_t QXCmToTwips(double centimetres);  // to the nearest, halves to even
int32_t QXInchToTwips(double inches);
constexpr double QXTwipsToCm(int32_t twips) {
  return twips / kTwipsPerCm;
}

}  // namespace vexa
