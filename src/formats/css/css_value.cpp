#include "formats/css/css_value.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "formats/css/css_colours.h"
#include "formats/css/css_scanner.h"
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

// Two quotes in a row stand for one.
std::u16string Unquoted(std::u16string_view rest, bool withEscapes) {
  if (!rest.starts_with(u'"') && !rest.starts_with(u'\'')) return std::u16string(rest);
  const char16_t quote = rest[0];
  std::u16string text;
  for (rest.remove_prefix(1); !rest.empty();) {
    const char16_t c = rest[0];
    rest.remove_prefix(1);
    if (c == u'\\' && withEscapes && !rest.empty()) {
      TakeCssEscape(rest, text);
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

using Channels = std::array<double, 3>;  // red, green and blue, 0 to 255

// As it looks on white paper, which shows through where it does not cover all.
void SetColour(TQXCSSParserAtom& atom, const Channels& channels, double cover) {
  atom.Typ = qx_nameValue;
  atom.cover = std::clamp(cover, 0.0, 1.0);
  std::string hex = "#";
  for (const double channel : channels)
    hex += IntToHex(Round(std::clamp(channel, 0.0, 255.0) * atom.cover + 255 * (1 - atom.cover)), 2);
  atom.sValue = atom.cover > 0 ? FromUtf8(hex) : u"transparent";
}

Channels ChannelsOfHsl(double hue, double saturation, double lightness) {
  const double reach = saturation * std::min(lightness, 1 - lightness);
  const auto channel = [&](int offset) {
    const double step = std::fmod(offset + std::fmod(hue / 30, 12) + 12, 12);
    return 255 * (lightness - reach * std::clamp(std::min(step - 3, 9 - step), -1.0, 1.0));
  };
  return {channel(0), channel(8), channel(4)};
}

// "rgb(" and "hsl(", given what follows. False where a number is missing, as in "rgb(var(--ink))".
bool ReadColourFunction(std::u16string_view rest, bool isHsl, TQXCSSParserAtom& atom) {
  TQXCSSParserAtom numbers[4];  // the last says how much the colour covers
  for (TQXCSSParserAtom& number : numbers) {
    rest.remove_prefix(std::min(rest.find_first_not_of(u" \t\r\n,/"), rest.size()));
    const std::u16string_view text = rest.substr(0, rest.find_first_of(u" \t\r\n,/)"));
    rest.remove_prefix(text.size());
    ReadNumber(text, number);
    if (&number != &numbers[3] && text.find_first_of(u"0123456789") == text.npos) return false;
  }
  const auto share = [](const TQXCSSParserAtom& number, double whole) {
    return number.Typ == qx_PHValue ? number.fValue * whole / 100 : number.fValue;
  };
  const double cover = numbers[3].Typ == qx_EmptyValue ? 1 : share(numbers[3], 1);
  const auto part = [](const TQXCSSParserAtom& number) { return std::clamp(number.fValue / 100, 0.0, 1.0); };
  SetColour(atom,
            isHsl ? ChannelsOfHsl(numbers[0].fValue, part(numbers[1]), part(numbers[2]))
                  : Channels{share(numbers[0], 255), share(numbers[1], 255), share(numbers[2], 255)},
            cover);
  return true;
}

// "#rgba" and "#rrggbbaa".
bool ReadHexWithCover(std::u16string_view digits, TQXCSSParserAtom& atom) {
  const size_t width = digits.size() / 4;
  if ((digits.size() != 4 && digits.size() != 8) ||
      std::ranges::any_of(digits, [](char16_t c) { return QXHexDigit(c) < 0; }))
    return false;
  const auto value = [&](size_t i) {
    return QXHexDigit(digits[i * width]) * 16 + QXHexDigit(digits[i * width + width - 1]);
  };
  SetColour(atom, {double(value(0)), double(value(1)), double(value(2))}, value(3) / 255.0);
  return true;
}

// In small letters: "rgb", "linear-gradient". Empty for what is no function.
std::u16string NameOfFunction(std::u16string_view css) {
  const size_t bracket = css.find(u'(');
  return bracket == css.npos ? std::u16string() : FoldAscii(css.substr(0, bracket));
}

// The mean of its colours. False for one that has none here.
bool ReadGradient(std::u16string_view rest, TQXCSSParserAtom& atom) {
  constexpr std::u16string_view kBetween = u" \t\r\n,)";
  Channels sums{};
  double cover = 0;
  int count = 0;
  while (true) {
    rest.remove_prefix(std::min(rest.find_first_not_of(kBetween), rest.size()));
    if (rest.empty()) break;
    size_t end = 0;
    for (int depth = 0; end < rest.size() && (depth > 0 || kBetween.find(rest[end]) == kBetween.npos); ++end)
      depth += (rest[end] == u'(') - (rest[end] == u')');
    const std::u16string_view text = rest.substr(0, end);
    rest.remove_prefix(end);
    if (NameOfFunction(text).ends_with(u"gradient")) continue;
    const TQXCSSParserAtom stop(text);
    const Colour colour = stop.Is(u"transparent") ? 0xFFFFFF : stop.IsText() ? stop.AsColor() : kNoColour;
    if (colour == kNoColour) continue;
    for (int i = 0; i < 3; ++i) sums[i] += colour >> (8 * i) & 0xFF;
    cover += stop.Is(u"transparent") ? 0 : stop.cover;
    ++count;
  }
  if (count == 0) return false;
  for (double& sum : sums) sum /= count;
  SetColour(atom, sums, 1);
  atom.cover = cover / count;
  return true;
}

// Those that are neither a word nor "#rrggbb". False for what is no such colour.
bool ReadColour(std::u16string_view css, TQXCSSParserAtom& atom) {
  if (css[0] == u'#') return ReadHexWithCover(css.substr(1), atom);
  const std::u16string name = NameOfFunction(css);
  const std::u16string_view values = css.substr(std::min(name.size() + 1, css.size()));
  if (name == u"rgb" || name == u"rgba") return ReadColourFunction(values, false, atom);
  if (name == u"hsl" || name == u"hsla") return ReadColourFunction(values, true, atom);
  return name.ends_with(u"gradient") && ReadGradient(values, atom);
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
  } else if (ReadColour(css, *this)) {
    return;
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
