/*
 * Translates colours to plain RGB, to identifiers and back. All three functions search one table
 * from the top, so its order decides which of two equal entries is found. Numbers that the table
 * lacks are handled by rule: masked down to RGB, or written and read as hexadecimal digits after a
 * dollar sign.
 */
#include "platform/graphics/colours.h"

#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr Colour kSystem = 0xFF000000, kSystemBit = 0x80000000;

// The last field is read only for entries with the system bit; for the others the colour itself is
// the answer, and 0 merely fills the place.
struct Named {
  const char* name;
  Colour colour;
  Colour rgb;  // what a system colour looks like
};

// The first name of a colour is the one it gets.
constexpr Named kColours[] = {
    {"clBlack", 0x000000, 0},
    {"clMaroon", 0x000080, 0},
    {"clGreen", 0x008000, 0},
    {"clOlive", 0x008080, 0},
    {"clNavy", 0x800000, 0},
    {"clPurple", 0x800080, 0},
    {"clTeal", 0x808000, 0},
    {"clGray", 0x808080, 0},
    {"clSilver", 0xC0C0C0, 0},
    {"clRed", 0x0000FF, 0},
    {"clLime", 0x00FF00, 0},
    {"clYellow", 0x00FFFF, 0},
    {"clBlue", 0xFF0000, 0},
    {"clFuchsia", 0xFF00FF, 0},
    {"clAqua", 0xFFFF00, 0},
    {"clWhite", 0xFFFFFF, 0},
    {"clMoneyGreen", 0xC0DCC0, 0},
    {"clSkyBlue", 0xF0CAA6, 0},
    {"clCream", 0xF0FBFF, 0},
    {"clMedGray", 0xA4A0A0, 0},
    {"clScrollBar", kSystem | 0, 0xC8C8C8},
    {"clBackground", kSystem | 1, 0x806040},
    {"clActiveCaption", kSystem | 2, 0xD1B499},
    {"clInactiveCaption", kSystem | 3, 0xDBCDBF},
    {"clMenu", kSystem | 4, 0xF0F0F0},
    {"clWindow", kSystem | 5, 0xFFFFFF},
    {"clWindowFrame", kSystem | 6, 0x646464},
    {"clMenuText", kSystem | 7, 0x000000},
    {"clWindowText", kSystem | 8, 0x000000},
    {"clCaptionText", kSystem | 9, 0x000000},
    {"clActiveBorder", kSystem | 10, 0xB4B4B4},
    {"clInactiveBorder", kSystem | 11, 0xF4F4F4},
    {"clAppWorkSpace", kSystem | 12, 0xABABAB},
    {"clHighlight", kSystem | 13, 0xC06020},
    {"clHighlightText", kSystem | 14, 0xFFFFFF},
    {"clBtnFace", kSystem | 15, 0xF0F0F0},
    {"clBtnShadow", kSystem | 16, 0xA0A0A0},
    {"clGrayText", kSystem | 17, 0x6D6D6D},
    {"clBtnText", kSystem | 18, 0x000000},
    {"clInactiveCaptionText", kSystem | 19, 0x000000},
    {"clBtnHighlight", kSystem | 20, 0xFFFFFF},
    {"cl3DDkShadow", kSystem | 21, 0x696969},
    {"cl3DLight", kSystem | 22, 0xE3E3E3},
    {"clInfoText", kSystem | 23, 0x000000},
    {"clInfoBk", kSystem | 24, 0xE1FFFF},
    {"clHotLight", kSystem | 26, 0xCC6600},
    {"clGradientActiveCaption", kSystem | 27, 0xEAD1B9},
    {"clGradientInactiveCaption", kSystem | 28, 0xF2E4D7},
    {"clMenuHighlight", kSystem | 29, 0xC06020},
    {"clMenuBar", kSystem | 30, 0xF0F0F0},
    {"clNone", kNoColour, 0},
    {"clDefault", 0x20000000, 0},
};

}  // namespace

// 0x8000000F is looked up as 0xFF00000F and gives 0xF0F0F0. System number 25 has no entry and
// gives black. 0x02123456 lacks the system bit and gives 0x123456.
Colour ColourToRgb(Colour colour) {
  if (colour <= 0xFFFFFF) return colour;
  if (colour & kSystemBit) {
    // Hosts write them with other bits above the number as well.
    for (const Named& entry : kColours)
      if (entry.colour == (kSystem | (colour & 0xFF))) return entry.rgb;
    return 0;
  }
  // Other bits ask for a palette; the plain colour is in the rest.
  return colour == kNoColour ? 0 : colour & 0xFFFFFF;
}

// Compares the whole number, unlike ColourToRgb: 0x8000000F gets digits and not the name
// clBtnFace.
std::string ColourToIdent(Colour colour) {
  for (const Named& entry : kColours)
    if (entry.colour == colour) return entry.name;
  std::string digits = "$";
  return digits += IntToHex(colour, 8);
}

std::optional<Colour> IdentToColour(std::string_view ident) {
  for (const Named& entry : kColours)
    if (SameText(std::string_view(entry.name), ident)) return entry.colour;
  // One to eight digits after the dollar sign, as many as 32 bits can hold; the sign alone is
  // refused.
  if (ident.size() < 2 || ident.size() > 9 || ident[0] != '$') return std::nullopt;
  Colour colour = 0;
  auto [end, error] = std::from_chars(ident.data() + 1, ident.data() + ident.size(), colour, 16);
  // The parser stops at the first character that is no digit without reporting an error. Without
  // the test of the end, "$12G" would pass as 0x12.
  if (error != std::errc{} || end != ident.data() + ident.size()) return std::nullopt;
  return colour;
}

}  // namespace vexa
