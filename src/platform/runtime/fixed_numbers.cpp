// Numbers in fixed notation. Page content consists of them, so the usual ones are made with whole numbers
// alone: the bits of the value times a power of ten fit into 128 bits, and a shift gives the digits, rounded
// exactly.
#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>

#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr int kMostQuickDigits = 17;
constexpr auto kPowersOfTen = [] {
  std::array<uint64_t, kMostQuickDigits + 1> powers{1};
  for (size_t i = 1; i < powers.size(); ++i) powers[i] = powers[i - 1] * 10;
  return powers;
}();

// "00" to "99"
constexpr auto kPairs = [] {
  std::array<char, 200> pairs{};
  for (int i = 0; i < 100; ++i) {
    pairs[size_t(i) * 2] = static_cast<char>('0' + i / 10);
    pairs[size_t(i) * 2 + 1] = static_cast<char>('0' + i % 10);
  }
  return pairs;
}();

// Writes the last count digits of number in front of end and takes them off the number.
template <class Unsigned>
inline char* PutDigits(char* end, Unsigned& number, int count) {
  for (; count >= 2; count -= 2) {
    end -= 2;
    std::memcpy(end, &kPairs[number % 100 * 2], 2);
    number /= 100;
  }
  if (count > 0) {
    *--end = static_cast<char>('0' + number % 10);
    number /= 10;
  }
  return end;
}

// The number with its last digits behind a point.
template <class Unsigned>
inline char* PutNumber(char* end, Unsigned number, int decimals, bool point) {
  end = PutDigits(end, number, decimals);
  if (point) *--end = '.';
  do end = PutDigits(end, number, number >= 10 ? 2 : 1);
  while (number != 0);
  return end;
}

// False when the number is too large or asks for too many digits.
bool AppendQuickly(std::string& out, double value, int decimals, int significant) {
  if (decimals > kMostQuickDigits || significant > kMostQuickDigits) return false;
  // value = mantissa / 2^shift
  auto bits = std::bit_cast<uint64_t>(value);
  auto exponent = static_cast<int>(bits >> 52 & 0x7FF);
  uint64_t mantissa = bits & ((1ull << 52) - 1);
  if (exponent > 0) mantissa |= 1ull << 52;
  int shift = 1075 - std::max(exponent, 1);
  if (shift < 1) return false;

  uint64_t whole = shift < 64 ? mantissa >> shift : 0;
  int kept = decimals;
  if (decimals > significant || whole >= kPowersOfTen[significant - decimals]) {
    int wholeDigits = 0;
    while (wholeDigits <= significant && whole >= kPowersOfTen[wholeDigits]) ++wholeDigits;
    // Zeros behind the point do not count as digits, so a number below 1 may need more places than they
    // allow.
    if (wholeDigits > significant || wholeDigits == 0) return false;
    kept = significant - wholeDigits;
  }

  uint64_t number = 0;
  if (shift < 128) {
    auto scaled = static_cast<unsigned __int128>(mantissa) * kPowersOfTen[kept];
    number = static_cast<uint64_t>((scaled + (static_cast<unsigned __int128>(1) << (shift - 1))) >> shift);
  }

  char text[2 * kMostQuickDigits + 8];
  char* end = std::end(text);
  char* start = end;
  for (int i = kept; i < decimals; ++i) *--start = '0';
  // Half the width makes the divisions quicker.
  start = number <= 0xFFFFFFFF ? PutNumber(start, static_cast<uint32_t>(number), kept, decimals > 0)
                               : PutNumber(start, number, kept, decimals > 0);
  if (value < 0 && number != 0) *--start = '-';
  out.append(start, end);
  return true;
}

// Any number: all digits that the double stands for, then rounded as a person would do it.
void AppendFromAllDigits(std::string& out, double value, int decimals, int significant) {
  constexpr int kAllDecimals = 1074;
  char text[1 + 309 + 1 + kAllDecimals];
  text[0] = '0';  // takes a carry
  char* end =
      std::to_chars(text + 1, std::end(text), std::fabs(value), std::chars_format::fixed, kAllDecimals).ptr;
  char* point = end - kAllDecimals - 1;
  std::memmove(point, point + 1, kAllDecimals);  // digits only; the decimals start at point
  --end;

  char* first = std::find_if(text, end, [](char c) { return c != '0'; });
  char* cut = std::min({point + decimals, first + std::min<std::ptrdiff_t>(significant, end - first), end});
  if (cut < end && *cut >= '5') {
    char* digit = cut - 1;
    for (; *digit == '9'; --digit) *digit = '0';
    ++*digit;
  }
  std::fill(cut, end, '0');

  char* last = point + decimals;
  first = std::find_if(text, last, [](char c) { return c != '0'; });
  if (value < 0 && first < last) out += '-';
  out.append(std::min(first, point - 1), point);
  if (decimals > 0) out.append(1, '.').append(point, last);
}

}  // namespace

void AppendFixed(std::string& out, double value, int decimals, int significant) {
  decimals = std::clamp(decimals, 0, 1000);
  significant = std::max(significant, 1);
  if (!std::isfinite(value)) value = 0;
  if (!AppendQuickly(out, value, decimals, significant))
    AppendFromAllDigits(out, value, decimals, significant);
}

std::string FormatFixed(double value, int decimals, int significant) {
  std::string text;
  AppendFixed(text, value, decimals, significant);
  return text;
}

}  // namespace vexa
