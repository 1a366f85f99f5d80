#include "platform/runtime/numbers.h"

#include <charconv>
#include <cmath>
#include <limits>

#include "platform/runtime/error.h"

namespace vexa {
namespace {

template <class Integer>
Integer Cut(double whole) {
  constexpr Integer kMin = std::numeric_limits<Integer>::min();
  constexpr Integer kMax = std::numeric_limits<Integer>::max();
  if (std::isnan(whole)) return 0;
  // The largest value has no double of its own in 64 bits, the smallest has.
  if (whole <= static_cast<double>(kMin)) return kMin;
  if (whole >= static_cast<double>(kMax)) return kMax;
  return static_cast<Integer>(whole);
}

template <class Char>
void SkipBlanks(std::basic_string_view<Char>& text) {
  while (!text.empty() && text.front() == Char(' ')) text.remove_prefix(1);
}

template <class Char>
int DigitValue(Char c) {
  if (c >= Char('0') && c <= Char('9')) return c - Char('0');
  if (c >= Char('a') && c <= Char('f')) return c - Char('a') + 10;
  if (c >= Char('A') && c <= Char('F')) return c - Char('A') + 10;
  return 99;
}

struct ParsedInteger {
  bool valid = false;
  bool negative = false;
  bool hexadecimal = false;
  uint64_t digits = 0;
};

template <class Char>
ParsedInteger ParseDigits(std::basic_string_view<Char> text) {
  ParsedInteger result;
  SkipBlanks(text);
  if (!text.empty() && (text.front() == Char('-') || text.front() == Char('+'))) {
    result.negative = text.front() == Char('-');
    text.remove_prefix(1);
  }
  auto isX = [](Char c) { return c == Char('x') || c == Char('X'); };
  size_t prefix = 0;
  if (!text.empty() && (text[0] == Char('$') || isX(text[0]))) prefix = 1;
  if (text.size() > 1 && text[0] == Char('0') && isX(text[1])) prefix = 2;
  text.remove_prefix(prefix);
  result.hexadecimal = prefix > 0;
  if (text.empty()) return result;

  uint64_t base = result.hexadecimal ? 16 : 10;
  for (Char c : text) {
    auto digit = static_cast<uint64_t>(DigitValue(c));
    if (digit >= base || __builtin_mul_overflow(result.digits, base, &result.digits) ||
        __builtin_add_overflow(result.digits, digit, &result.digits))
      return result;
  }
  result.valid = true;
  return result;
}

// Hexadecimal digits may fill every bit of the type, the sign bit too: colours are written so.
template <class Integer, class Char>
std::optional<Integer> ParseAs(std::basic_string_view<Char> text) {
  using Unsigned = std::make_unsigned_t<Integer>;
  ParsedInteger parsed = ParseDigits(text);
  if (!parsed.valid) return std::nullopt;
  constexpr uint64_t kMax = std::numeric_limits<Integer>::max();
  uint64_t limit = parsed.hexadecimal ? std::numeric_limits<Unsigned>::max() : kMax + parsed.negative;
  if (parsed.digits > limit) return std::nullopt;
  auto bits = static_cast<Unsigned>(parsed.digits);
  return static_cast<Integer>(parsed.negative ? Unsigned(0) - bits : bits);
}

}  // namespace

int32_t MulDiv(int32_t a, int32_t b, int32_t c) {
  if (c == 0) return -1;
  int64_t product = int64_t(a) * b;
  int64_t divisor = c;
  if (divisor < 0) {
    product = -product;
    divisor = -divisor;
  }
  int64_t half = divisor / 2;
  int64_t result = (product < 0 ? product - half : product + half) / divisor;
  return result == static_cast<int32_t>(result) ? static_cast<int32_t>(result) : -1;
}

int32_t Round(double value) {
  // A sum of this size has no bits for a fraction, so the addition rounds, and sooner than the library does.
  constexpr double kNoFraction = 0x1.8p52;
  if (std::abs(value) < INT32_MAX) return static_cast<int32_t>(value + kNoFraction - kNoFraction);
  return Cut<int32_t>(std::nearbyint(value));
}
int32_t Trunc(double value) {
  return Cut<int32_t>(std::trunc(value));
}
int64_t Round64(double value) {
  return Cut<int64_t>(std::nearbyint(value));
}

std::optional<int64_t> ParseInteger(std::u16string_view text) {
  return ParseAs<int64_t>(text);
}

int32_t StrToIntDef(std::u16string_view text, int32_t defaultValue) {
  return ParseAs<int32_t>(text).value_or(defaultValue);
}

int32_t StrToIntDef(std::string_view text, int32_t defaultValue) {
  return ParseAs<int32_t>(text).value_or(defaultValue);
}

int32_t StrToInt(std::u16string_view text) {
  if (auto value = ParseAs<int32_t>(text)) return *value;
  std::string shown;
  for (char16_t c : text.substr(0, 80)) shown += c >= ' ' && c < 0x7F ? static_cast<char>(c) : '?';
  throw ConvertError("'" + shown + "' is not a valid integer value");
}

std::optional<double> ParseFloat(std::string_view text) {
  SkipBlanks(text);
  while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
  if (!text.empty() && text.front() == '+') {
    text.remove_prefix(1);
    if (!text.empty() && text.front() == '-') return std::nullopt;
  }
  // The names of infinity and of "not a number" are no numbers here.
  for (char c : text)
    if ((c | 0x20) >= 'a' && (c | 0x20) != 'e') return std::nullopt;
  double value = 0;
  const char* end = text.data() + text.size();
  auto [stop, error] = std::from_chars(text.data(), end, value);
  if (error != std::errc() || stop != end) return std::nullopt;
  return value;
}

std::optional<double> ParseFloat(std::u16string_view text) {
  std::string bytes;
  bytes.reserve(text.size());
  for (char16_t c : text) {
    if (c > 0x7F) return std::nullopt;
    bytes += static_cast<char>(c);
  }
  return ParseFloat(std::string_view(bytes));
}

void AppendInt(std::string& out, int64_t value) {
  char digits[20];
  out.append(digits, static_cast<size_t>(std::to_chars(digits, std::end(digits), value).ptr - digits));
}

std::string IntToStr(int64_t value) {
  std::string text;
  AppendInt(text, value);
  return text;
}

std::u16string IntToStr16(int64_t value) {
  char digits[20];
  return {digits, std::to_chars(digits, std::end(digits), value).ptr};
}

std::string IntToHex(uint64_t value, int digits) {
  std::string text;
  for (; value != 0 || digits > 0; value >>= 4, --digits) text += "0123456789ABCDEF"[value & 15];
  return {text.rbegin(), text.rend()};
}

}  // namespace vexa
