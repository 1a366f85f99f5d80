// Colours as documents, style sheets and people write them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/images/bitmap.h"

namespace vexa {

// The colour mixed with white: 100 percent keeps it, 0 gives white.
Colour QXShadeColor(Colour colour, int32_t percent);

// "transparent" for no colour, one of 16 names, else #rrggbb in lower case.
std::string QXColorToString(Colour colour);

// Takes the texts above in any letter case, identifiers such as clRed, #rgb, rrggbb without its "#", and the
// number of a colour with "$" or "0x" before it, whose digits are blue, green, red. All else, and
// "transparent", gives the default.
Colour QXStringToColor(std::string_view text, Colour defaultColour);
Colour QXStringToColor(std::u16string_view text, Colour defaultColour);

}  // namespace vexa
