// One value of a declaration of CSS: a length, a number, a word, a colour, a quoted text or an address.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/images/bitmap.h"

namespace vexa {

enum TQXCSSParserAtomType : uint8_t {
  qx_EmptyValue,  // also a length in a unit that is not known here, such as "vw"
  qx_ptValue,
  qx_pxValue,
  qx_inValue,
  qx_mmValue,
  qx_cmValue,
  qx_PHValue,    // percent
  qx_IValue,     // a whole number without unit
  qx_FValue,     // one with decimals
  qx_nameValue,  // a word or a colour
  qx_strValue,
  qx_urlValue,
  qx_emValue,  // MakeAbsolute turns this and the next into points
  qx_remValue,
};

struct TQXCSSParserAtom {
  TQXCSSParserAtom() = default;
  explicit TQXCSSParserAtom(std::u16string_view css);

  std::u16string AsString() const;     // as CSS
  std::u16string StringValue() const;  // without quotes, and a length in twips

  bool IsLength() const { return Typ >= qx_ptValue && Typ <= qx_cmValue; }
  bool IsNumber() const { return Typ == qx_IValue || Typ == qx_FValue; }
  bool IsText() const { return Typ == qx_nameValue || Typ == qx_strValue; }
  bool Is(std::u16string_view word) const;  // in any letter case

  // A number without unit counts inches, unless points are preferred. 0 for what is neither.
  int GetTwips(TQXCSSParserAtomType preferredType) const;
  int AsTwips() const { return GetTwips(qx_EmptyValue); }
  // As the colour looks on white paper. One colour for a gradient; kNoColour if it is no colour.
  Colour AsColor() const;
  int AsInteger() const;  // throws for all but numbers, points, pixels and inches

  TQXCSSParserAtomType Typ = qx_EmptyValue;
  double fValue = 0;
  double cover = 1;  // how opaque a colour is: 0 if all below it shows through
  std::u16string sValue;
  bool afterComma = false;  // tells "Courier New" from "Courier, New"
};

}  // namespace vexa
