// Colours by name, and the system's own colours.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/images/bitmap.h"

namespace vexa {

// 0xFF0000nn stands for a colour that a desktop would choose; each has a fixed value here. Any other colour
// with the highest bit set means the same by its last byte.
constexpr Colour kButtonFace = 0xFF00000F;
constexpr Colour kButtonShadow = 0xFF000010;
constexpr Colour kWindowText = 0xFF000008;
constexpr Colour kWindowColour = 0xFF000005;

// 0x00BBGGRR for any colour. A system colour without a value is black, as no colour is.
Colour ColourToRgb(Colour colour);

// "clBlack", "clBtnFace", "clNone" and the rest; "$" and eight upper-case digits for a colour without a name.
std::string ColourToIdent(Colour colour);
// The other way round, whatever the case of the letters. Nothing for a text that is neither.
std::optional<Colour> IdentToColour(std::string_view ident);

}  // namespace vexa
