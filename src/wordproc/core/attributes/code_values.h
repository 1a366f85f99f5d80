// Which of the document's tables the value of a code points into.
#pragma once

#include <cstdint>

#include "wordproc/core/attributes/codes.h"

namespace vexa {

constexpr bool HasCodeName(uint8_t code) {
  return code >= 1 && code <= attr::kLast;
}

// The kind of value that a code has, by the table of codes; a plain number for codes outside it.
inline TQXExpectedValueForCode KindOfCode(uint8_t code) {
  return HasCodeName(code) ? QXCodeRecord(code).exp : qxexInteger;
}

inline bool HoldsText(uint8_t code) {
  return KindOfCode(code) == qxexSTRING || code == attr::NextStyle || code == attr::OpenBaseStyle;
}

// The colour of a list number is a colour too. The table of codes has another kind for it, since attribute
// text holds its index in place of the colour.
inline bool HoldsColour(uint8_t code) {
  return KindOfCode(code) == qxexCOLOR || code == attr::NumberFONTColor;
}

// Whether a colour is index 0 where that is not black: a ground with this index is not painted, and text with
// it turns white on a dark ground. So it must not be written as black.
constexpr bool IsNoColour(uint8_t code, int value) {
  return value == 0 && (code == attr::CharColor || code == attr::CharBGColor || code == attr::BGColor ||
                        code == attr::FGColor);
}

}  // namespace vexa
