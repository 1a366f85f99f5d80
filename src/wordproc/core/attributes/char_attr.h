// How a character looks: the record of its 16 attributes, and the word by which a paragraph refers to it.
//
//   attribute word:  | flags, 8 bits | index into the attribute table, 24 bits (0: none) |
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "wordproc/core/attributes/codes.h"

namespace vexa {

enum TThreeState : uint8_t { tsIgnore, tsTRUE, tsFALSE };

constexpr uint32_t kCharAttrIndexMask = 0x00FFFFFF;
constexpr uint32_t kCharFlagsMask = 0xFF000000;

// The flags of an attribute word.
constexpr uint32_t kCharHyphen = 1u << 24;        // a soft hyphen stands before the character
constexpr uint32_t kCharSpellChecked = 1u << 25;  // the word is accepted and not checked again
constexpr uint32_t kCharMisspelled = 1u << 26;    // the first kind of mark
constexpr uint32_t kCharSecondMark = 1u << 27;
constexpr uint32_t kCharInserted = 1u << 28;
constexpr uint32_t kCharHidden = 1u << 29;
constexpr uint32_t kCharHot = 1u << 30;  // an automatic hyperlink or a highlighted word
constexpr uint32_t kCharDeleteMark = 1u << 31;
// These are cleared around every change of the text.
constexpr uint32_t kCharSpellFlags = kCharSpellChecked | kCharMisspelled | kCharSecondMark;

constexpr uint32_t CharAttrIndex(uint32_t word) {
  return word & kCharAttrIndexMask;
}
constexpr uint32_t WithCharAttrIndex(uint32_t word, uint32_t index) {
  return (word & kCharFlagsMask) | CharAttrIndex(index);
}

constexpr bool IsCharAttrCode(int code) {
  return code >= 1 && code <= attr::kLastChar;
}

// What text with the flag kCharHidden looks like.
enum TQXUseCAfsHiddenTextMode : uint8_t {
  qxHideCAfsHiddenText,
  qxIgnoreCAfsHiddenText,
  qxCAfsHiddenTextAsDeleted
};

// All members that take a code need one from 1 to attr::kLastChar.
struct TQXCharAttr {
  uint16_t Mask = 0;                               // which codes are defined: Bit(code)
  std::array<uint16_t, attr::kLastChar> Values{};  // of code 1 first; 0 where it is not defined

  static constexpr uint16_t Bit(int code) { return static_cast<uint16_t>(1u << (code - 1)); }

  constexpr bool Empty() const { return Mask == 0; }
  constexpr bool Has(int code) const { return (Mask & Bit(code)) != 0; }
  constexpr int Value(int code) const { return Values[code - 1]; }
  constexpr std::optional<int> Get(int code) const {
    return Has(code) ? std::optional(Value(code)) : std::nullopt;
  }
  constexpr int GetDef(int code, int defaultValue) const { return Has(code) ? Value(code) : defaultValue; }
  constexpr void Set(int code, int value) {  // keeps the low 16 bits
    Mask |= Bit(code);
    Values[code - 1] = static_cast<uint16_t>(value);
  }
  constexpr void Remove(int code) {
    Mask &= static_cast<uint16_t>(~Bit(code));
    Values[code - 1] = 0;
  }

  constexpr WrtStyle StyleMask() const { return WrtStyle::FromBits(Value(attr::CharStyleMask)); }
  constexpr WrtStyle StylesOn() const { return WrtStyle::FromBits(Value(attr::CharStyleON)); }
  // Decides the styles of the mask, each as it stands in `on`. The others stay as they are.
  constexpr void DecideStyles(WrtStyle mask, WrtStyle on) {
    Set(attr::CharStyleON, static_cast<int>(((StylesOn() - mask) | (on & mask)).ToBits()));
    Set(attr::CharStyleMask, static_cast<int>((StyleMask() | mask).ToBits()));
  }
  // Decides the styles of the mask, and leaves all others undecided.
  constexpr void DecideOnlyStyles(WrtStyle mask, WrtStyle on) {
    Remove(attr::CharStyleMask);
    Remove(attr::CharStyleON);
    if (!mask.Empty()) DecideStyles(mask, on);
  }

  constexpr bool operator==(const TQXCharAttr&) const = default;
};

}  // namespace vexa
