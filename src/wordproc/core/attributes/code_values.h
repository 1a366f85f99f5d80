// Which of the document's tables the value of a code points into.
#pragma once

#include <cstdint>

#include "wordproc/core/attributes/codes.h"

namespace vexa {

constexpr bool HasCodeName(uint8_t code) {
  return code >= 1 && code <= attr::kLast;
}

// As the table of codes says; a plain number for codes outside it.
inline TQXExpectedValueForCode KindOfCode(uint8_t code) {
  return HasCodeName(code) ? QXCodeRecord(code).exp : qxexInteger;
}

inline bool HoldsText(uint8_t code) {
  return KindOfCode(code) == qxexSTRING || code == attr::NextStyle || code == attr::OpenBaseStyle;
}

// Attribute text has always written the colour of a number as its index, so its kind is another.
inline bool HoldsColour(uint8_t code) {
  return KindOfCode(code) == qxexCOLOR || code == attr::NumberFONTColor;
}

// Index 0 of these paints no ground, or text that is white where the ground is dark. So it must not be
// written as black.
constexpr bool IsNoColour(uint8_t code, int value) {
  return value == 0 && (code == attr::CharColor || code == attr::CharBGColor || code == attr::BGColor ||
                        code == attr::FGColor);
}

}  // namespace vexa
