#include "wordproc/core/io/number_format.h"

#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/basics/units.h"

namespace vexa {
namespace {
constexpr int kEmuPerTwip = 914400 / kTwipsPerInch;
}

int64_t QXTwipsToEMU(int32_t twips) {
  return int64_t{twips} * kEmuPerTwip;
}

int32_t QXEMUToTwips(int64_t emu) {
  return Round(static_cast<double>(emu) / kEmuPerTwip);
}

std::string QXFloatToStr(double value) {
  return FormatFixed(value, 2, 10);
}

double QXStrToFloat(std::u16string_view text) {
  if (const std::optional<double> value = ParseFloat(text)) return *value;
  throw ConvertError("'" + ToUtf8(text) + "' is not a valid floating point value");
}

std::string QXTwipsToInchStr(int32_t twips) {
  return QXFloatToStr(static_cast<double>(twips) / kTwipsPerInch) + "in";
}

std::string QXTwipsToPixelStr(int32_t twips) {
  return QXFloatToStr(static_cast<double>(twips) * QXCSSPixelsPerInch / kTwipsPerInch) + "px";
}

}  // namespace vexa
