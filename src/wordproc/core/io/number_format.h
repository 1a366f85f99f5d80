// Lengths and numbers as files hold them: with "." whatever the host's language.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "wordproc/core/basics/units.h"

namespace vexa {

int64_t QXTwipsToEMU(int32_t twips);  // 914400 an inch
int32_t QXEMUToTwips(int64_t emu);

std::string QXFloatToStr(double value);         // "1.50"
double QXStrToFloat(std::u16string_view text);  // throws a ConvertError
std::string QXTwipsToInchStr(int32_t twips);    // "1.00in"
std::string QXTwipsToPixelStr(int32_t twips);   // "96.00px"

}  // namespace vexa
