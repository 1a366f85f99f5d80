// Numbers, money and dates as formulas and reports read and write them: by HostFormat.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/runtime/dates.h"
#include "platform/runtime/error.h"

namespace vexa {

// An operator turns it into an error of the formula.
class ArithmeticError : public Error {
 public:
  using Error::Error;
};

// The whole text must be the number; blanks in front are allowed.
std::optional<int32_t> TextToInteger(std::u16string_view text);
std::optional<double> TextToFloat(std::u16string_view text);
// 15 significant digits without idle zeros, an exponent only from 1E15 and below 0.00001.
std::u16string FloatToText(double value);
// Only that many significant digits of the value count.
std::u16string FloatToAmountText(double value, int precision, int decimals);  // without the currency
std::u16string FloatToCurrencyText(double value, int precision, int decimals);
std::u16string DateToText(DateTime date);  // the short date

}  // namespace vexa
