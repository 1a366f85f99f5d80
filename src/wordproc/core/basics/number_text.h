// Numbers as people write them in lists and on pages.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vexa {

// Appends; nothing for a value below 1. Above 3999 the thousands are repeated.
void QXIntToRoman(std::u16string& text, int32_t value, bool lowerCase);

// The modes that write a number, as numbering attributes store them. Others show a bullet, a text or nothing.
enum QXNumberTextMode : int32_t {
  kNumberDecimal = 1,
  kNumberUpperRoman = 2,
  kNumberLowerRoman = 3,
  kNumberUpperLetter = 4,
  kNumberLowerLetter = 5,
  kNumberZeroDecimal = 23,  // 01 to 09, then 10
  kNumberChinese = 38,
  kNumberThreeDigits = 63,  // at least three digits: 001; the next two modes have four and five
  kNumberFiveDigits = 65,
};
constexpr int32_t kNumberCircle = 19, kNumberBullet = 24;

// Bullets and other signs, which neither count nor make the counting start again.
constexpr bool IsSymbolNumberMode(int32_t mode) {
  return (mode >= 7 && mode <= kNumberCircle) || mode == kNumberBullet;
}

constexpr bool HasLeadingZeros(int32_t mode) {
  return mode == kNumberZeroDecimal || (mode >= kNumberThreeDigits && mode <= kNumberFiveDigits);
}

// Empty for other modes, and for values below 1 in letters and Roman numerals, which end at 32,767: larger
// numbers have digits. Letters run from a to z, aa to zz, and begin again.
std::u16string QXNumberText(int32_t value, int32_t mode);

// Cuts a text that stands beside a list number, or in its place. A file may give it any length, and each item
// of the list shows it again.
constexpr size_t kLongestMark = 255;
std::u16string_view CutMark(std::u16string_view text, size_t longest = kLongestMark);

// A number as the host writes it, also with its thousands parted, and nothing else around it.
std::optional<double> ParseHostNumber(std::u16string text);

}  // namespace vexa
