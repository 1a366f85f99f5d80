// Makes a font file for one of the 8-bit symbol fonts out of the signs that installed fonts have.
//
// The file has the form of the real ones: 224 glyphs in the order of their codes, reached by these codes and
// by U+F020 to U+F0FF. So measuring, drawing and embedding need to know nothing of its origin, and a reader
// of a document in which it is not embedded finds the same signs under the same codes.
#pragma once

#include <vector>

#include "platform/fonts/symbol_codes.h"

namespace vexa {

// Empty when no installed font has any of the signs.
std::vector<uint8_t> MakeSymbolFont(const SymbolFont& font);

}  // namespace vexa
