#include "formats/css/css_value.h"

#include <algorithm>
#include <utility>

#include "formats/css/css_colours.h"
#include "platform/graphics/colours.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/basics/hex_data.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/io/number_format.h"

namespace vexa {
namespace {

constexpr Colour kWindowTextColour = 0xFF000008;

struct CssUnit {
  std::u16string_view name;
  TQXCSSParserAtomType type;
  double perInch;
};
constexpr CssUnit kCssUnits[] = {{u"pt", qx_ptValue, 72},
                                 {u"px", qx_pxValue, QXCSSPixelsPerInch},
                                 {u"in", qx_inValue, 1},
                                 {u"mm", qx_mmValue, kCmPerInch * 10},
                                 {u"cm", qx_cmValue, kCmPerInch}};

const CssUnit& UnitOf(TQXCSSParserAtomType type) {
  return kCssUnits[type - qx_ptValue];
}

bool IsDecimalDigit(char16_t c) {
  return c >= u'0' && c <= u'9';
}

// Behind a backslash: up to six hexadecimal digits and one blank, or a character that stands for itself.
void TakeEscape(std::u16string_view& rest, std::u16string& text) {
  char32_t code = 0;
  size_t digits = 0;
  for (; digits < std::min<size_t>(rest.size(), 6) && QXHexDigit(rest[digits]) >= 0; ++digits)
    code = code << 4 | QXHexDigit(rest[digits]);
  if (digits == 0)
    text += rest[0];
  else
    AppendCodePoint(text, code == 0 || code > 0x10FFFF ? 0xFFFD : code);
  rest.remove_prefix(digits == 0 ? 1 : digits + (digits < rest.size() && IsBlank(rest[digits])));
}

// Two quotes in a row stand for one.
std::u16string Unquoted(std::u16string_view rest, bool withEscapes) {
  if (!rest.starts_with(u'"') && !rest.starts_with(u'\'')) return std::u16string(rest);
  const char16_t quote = rest[0];
  std::u16string text;
  for (rest.remove_prefix(1); !rest.empty();) {
    const char16_t c = rest[0];
    rest.remove_prefix(1);
    if (c == u'\\' && withEscapes && !rest.empty()) {
      TakeEscape(rest, text);
      continue;
    }
    if (c == quote && !rest.starts_with(quote)) break;
    if (c == quote) rest.remove_prefix(1);
    text += c;
  }
  return text;
}

void ReadNumber(std::u16string_view rest, TQXCSSParserAtom& atom) {
  constexpr double kLargest = 1e12;
  bool negative = false, hasDigits = false;
  double digits = 0, divisor = 0;
  for (; !rest.empty(); rest.remove_prefix(1)) {
    const char16_t c = rest[0];
    if (c == u'-') {
      negative = !negative;
    } else if (c == u'.' || c == u',') {
      divisor = std::max(divisor, 1.0);
    } else if (!IsDecimalDigit(c)) {
      break;
    } else if (hasDigits = true; digits < kLargest && divisor < kLargest) {
      digits = digits * 10 + (c - u'0');
      divisor *= 10;
    }
  }
  if (!hasDigits) return;
  atom.fValue = (negative ? -digits : digits) / std::max(divisor, 1.0);
  if (rest.empty()) atom.Typ = divisor > 0 ? qx_FValue : qx_IValue;
  if (rest.starts_with(u'%')) atom.Typ = qx_PHValue;
  if (StartsWithText(rest, u"em") || StartsWithText(rest, u"ex")) atom.Typ = qx_emValue;
  if (StartsWithText(rest, u"ex")) atom.fValue /= 2;
  if (StartsWithText(rest, u"rem")) atom.Typ = qx_remValue;
  for (const CssUnit& unit : kCssUnits)
    if (StartsWithText(rest, unit.name)) atom.Typ = unit.type;
}

// Of a fourth number, how much the colour covers, only 0 counts: nothing is seen of it.
std::u16string HexOfRgb(std::u16string_view rest) {
  std::string hex = "#";
  for (int channel = 0; channel < 4; ++channel) {
    rest.remove_prefix(std::min(rest.find_first_not_of(u" \t\r\n,/"), rest.size()));
    const std::u16string_view number = rest.substr(0, rest.find_first_of(u" \t\r\n,/)"));
    rest.remove_prefix(number.size());
    TQXCSSParserAtom atom;
    ReadNumber(number, atom);
    if (channel == 3) return atom.Typ != qx_EmptyValue && atom.fValue <= 0 ? u"transparent" : FromUtf8(hex);
    const double share = atom.Typ == qx_PHValue ? atom.fValue * 255 / 100 : atom.fValue;
    hex += IntToHex(Round(std::clamp(share, 0.0, 255.0)), 2);
  }
  return {};
}

std::u16string GeneralNumber(double value) {
  return FromUtf8(FormatGeneral(value, 15));
}

}  // namespace

TQXCSSParserAtom::TQXCSSParserAtom(std::u16string_view css) {
  css = Trim(css);
  if (css.empty()) return;
  const char16_t first = FoldAscii(css[0]);
  if (first == u'"' || first == u'\'') {
    Typ = qx_strValue;
    sValue = Unquoted(css, true);
  } else if (StartsWithText(css, u"url(")) {
    Typ = qx_urlValue;
    const size_t end = css.rfind(u')');
    // A backslash in an address separates folders.
    if (end != css.npos) sValue = Unquoted(Trim(css.substr(4, end - 4)), false);
  } else if (StartsWithText(css, u"rgb(") || StartsWithText(css, u"rgba(")) {
    Typ = qx_nameValue;
    sValue = HexOfRgb(css.substr(css.find(u'(') + 1));
  } else if ((first >= u'a' && first <= u'z') || first == u'#' || first == u'$' || first > 0x7F) {
    Typ = qx_nameValue;
    sValue = css;
  } else {
    ReadNumber(css, *this);
  }
}

bool TQXCSSParserAtom::Is(std::u16string_view word) const {
  return IsText() && SameText(sValue, word);
}

int TQXCSSParserAtom::GetTwips(TQXCSSParserAtomType preferredType) const {
  if (IsLength()) return Round(fValue * kTwipsPerInch / UnitOf(Typ).perInch);
  return IsNumber() ? Round(fValue * (preferredType == qx_ptValue ? kTwipsPerPoint : kTwipsPerInch)) : 0;
}

int TQXCSSParserAtom::AsInteger() const {
  if (IsNumber() || Typ == qx_ptValue || Typ == qx_pxValue || Typ == qx_inValue) return Round(fValue);
  throw ConvertError("Wrong value type " + IntToStr(Typ));
}

Colour TQXCSSParserAtom::AsColor() const {
  if (IsNumber()) return static_cast<Colour>(Round(fValue));
  if (!IsText()) return kNoColour;
  const std::u16string_view text = Trim(std::u16string_view(sValue));
  if (SameText(text, u"windowtext")) return kWindowTextColour;
  // A word such as "decade" is no colour, although it has nothing but hexadecimal digits.
  if (std::ranges::all_of(text, [](char16_t c) { return QXHexDigit(c) >= 0; })) return kNoColour;
  if (const Colour basic = QXStringToColor(text, kNoColour); basic != kNoColour) return basic;
  const auto named =
      std::ranges::find_if(kCssColours, [text](const CssColour& each) { return SameText(text, each.name); });
  return named == std::end(kCssColours) ? kNoColour : named->colour;
}

std::u16string TQXCSSParserAtom::AsString() const {
  if (IsLength()) return GeneralNumber(fValue).append(UnitOf(Typ).name);
  if (Typ == qx_PHValue) return IntToStr16(Round(fValue)) + u'%';
  if (Typ != qx_strValue) return StringValue();
  std::u16string quoted = u"\"";
  for (char16_t c : sValue) quoted.append(c == u'"' || c == u'\\' ? 2 : 1, c);
  return quoted + u'"';
}

std::u16string TQXCSSParserAtom::StringValue() const {
  switch (Typ) {
    case qx_EmptyValue: return {};
    case qx_PHValue: return GeneralNumber(fValue) + u'%';
    case qx_IValue: return IntToStr16(Trunc(fValue));
    case qx_FValue: return GeneralNumber(fValue);
    case qx_emValue: return GeneralNumber(fValue) + u"em";
    case qx_remValue: return GeneralNumber(fValue) + u"rem";
    case qx_nameValue:
    case qx_strValue: return sValue;
    case qx_urlValue: return u"url(" + sValue + u')';
    default: return IntToStr16(AsTwips());
  }
}

}  // namespace vexa
