#include "wordproc/core/basics/colours.h"

#include <algorithm>
#include <optional>

#include "platform/graphics/colours.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/hex_data.h"

namespace vexa {
namespace {

struct NamedColour {
  std::string_view name;
  Colour colour;
};
constexpr NamedColour kNamedColours[] = {
    {"aqua", 0xFFFF00},  {"navy", 0x800000},   {"black", 0x000000},   {"blue", 0xFF0000},
    {"olive", 0x008080}, {"purple", 0x800080}, {"fuchsia", 0xFF00FF}, {"red", 0x0000FF},
    {"gray", 0x808080},  {"silver", 0xC0C0C0}, {"green", 0x008000},   {"teal", 0x808000},
    {"lime", 0x00FF00},  {"white", 0xFFFFFF},  {"maroon", 0x000080},  {"yellow", 0x00FFFF},
};

constexpr std::string_view kTransparent = "transparent";

uint8_t Shade(uint8_t channel, int32_t percent) {
  return static_cast<uint8_t>(255 - MulDiv(percent, 255 - channel, 100));
}

std::optional<uint32_t> HexNumber(std::string_view digits) {
  uint32_t value = 0;
  for (char c : digits) {
    const int digit = QXHexDigit(static_cast<uint8_t>(c));
    if (digit < 0) return std::nullopt;
    value = value << 4 | static_cast<uint32_t>(digit);
  }
  return value;
}

Colour SwapRedAndBlue(uint32_t rgb) {
  return Rgb(static_cast<uint8_t>(rgb >> 16), static_cast<uint8_t>(rgb >> 8), static_cast<uint8_t>(rgb));
}

}  // namespace

Colour QXShadeColor(Colour colour, int32_t percent) {
  if (colour == 0xFFFFFF || colour == kNoColour) return 0xFFFFFF;
  percent = std::clamp(percent, 0, 100);
  const Colour rgb = ColourToRgb(colour);
  return Rgb(Shade(RedOf(rgb), percent), Shade(GreenOf(rgb), percent), Shade(BlueOf(rgb), percent));
}

std::string QXColorToString(Colour colour) {
  if (colour == kNoColour) return std::string(kTransparent);
  const Colour rgb = ColourToRgb(colour);
  for (const NamedColour& named : kNamedColours)
    if (named.colour == rgb) return std::string(named.name);
  std::string text = "#";
  text += FoldAscii(IntToHex(SwapRedAndBlue(rgb), 6));
  return text;
}

Colour QXStringToColor(std::string_view text, Colour defaultColour) {
  if (text.empty() || SameText(text, kTransparent)) return defaultColour;
  if (text.size() >= 3 && text.starts_with("cl"))
    if (auto colour = IdentToColour(text)) return *colour;
  for (const NamedColour& named : kNamedColours)
    if (SameText(named.name, text)) return named.colour;

  if (text.size() == 4 && text[0] == '#')
    return QXStringToColor(std::string{'#', text[1], text[1], text[2], text[2], text[3], text[3]},
                           defaultColour);

  // The number of a colour: $bbggrr, or eight digits of which the first two say nothing. A "#" before eight
  // digits is read in the same way.
  const bool hasHash = text[0] == '#';
  const bool isNumber = text[0] == '$' || text.starts_with("0x");
  if (hasHash || isNumber) text.remove_prefix(text[0] == '0' ? 2 : 1);
  const bool blueFirst = isNumber || (hasHash && text.size() == 8);
  if (text.size() != 6 && text.size() != 8) return defaultColour;

  const auto digits = HexNumber(text);
  if (!digits) return defaultColour;
  return blueFirst ? *digits & 0xFFFFFF : SwapRedAndBlue(*digits);
}

Colour QXStringToColor(std::u16string_view text, Colour defaultColour) {
  std::string bytes;
  for (char16_t c : text) {
    if (c > 0x7F) return defaultColour;
    bytes += static_cast<char>(c);
  }
  return QXStringToColor(std::string_view(bytes), defaultColour);
}

}  // namespace vexa
