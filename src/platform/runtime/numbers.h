// Whole and real numbers: the roundings that lengths depend on, and numbers as texts. Never the locale.
#pragma once

#include <charconv>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vexa {

// a * b / c in 64 bits, to the nearest, halves away from zero; -1 when c is 0 or the result does not fit.
int32_t MulDiv(int32_t a, int32_t b, int32_t c);
// To the nearest, halves to even; values out of range are cut to the range, NaN gives 0.
int32_t Round(double value);
int32_t Trunc(double value);
int64_t Round64(double value);

// An optional sign and decimal digits, or hexadecimal ones after "$", "0x" or "x"; blanks in front are
// allowed. Hexadecimal digits may fill the sign bit, as colours do.
std::optional<int64_t> ParseInteger(std::u16string_view text);
int32_t StrToIntDef(std::u16string_view text, int32_t defaultValue);
int32_t StrToIntDef(std::string_view text, int32_t defaultValue);
int32_t StrToInt(std::u16string_view text);  // raises a ConvertError
// "." separates the decimals; blanks around the number are allowed, anything else behind it makes it none.
std::optional<double> ParseFloat(std::u16string_view text);
std::optional<double> ParseFloat(std::string_view text);

std::string IntToStr(int64_t value);
std::u16string IntToStr16(int64_t value);
// Upper-case digits, at least the given number of them.
std::string IntToHex(uint64_t value, int digits);

// Fixed notation with that many decimals, of which only 7 significant digits count: 12345.678 with 3 decimals
// gives 12345.680. Rounded once, halves away from zero; zero has no sign, and what is no finite number is
// written as zero. AppendFixed writes into a text without an allocation of its own.
void AppendFixed(std::string& out, double value, int decimals, int significant = 7);
std::string FormatFixed(double value, int decimals, int significant = 7);
void AppendInt(std::string& out, int64_t value);

// As many digits as the value needs, at most the given number; an exponent only where it is shorter.
inline std::string FormatGeneral(double value, int significant) {
  char text[40];
  return {text, std::to_chars(text, text + sizeof text, value, std::chars_format::general, significant).ptr};
}

}  // namespace vexa
