// Cuts a TrueType font down to the glyphs that a document used. Both forms answer an empty file for a font
// that cannot be cut.
#pragma once

#include <cstdint>
#include <vector>

#include "pdf/fonts/font_stream.h"
#include "platform/fonts/font.h"
#include "platform/fonts/sfnt.h"

namespace vexa {

// Glyphs keep their numbers; the unused ones are blank. Codes of 8 bits need the font's own characters.
std::vector<uint8_t> SubsetWithGlyphNumbers(FontBytes font, const std::vector<bool>& used,
                                            bool withCharacters);
// Used glyphs get their numbers from the list, 0 for none; parts that no text shows stand behind them.
std::vector<uint8_t> SubsetWithCodes(FontBytes font, const std::vector<bool>& used,
                                     const std::vector<uint16_t>& codes);

// A font with CFF outlines as a TrueType font that has the used glyphs under their numbers.
std::vector<uint8_t> ConvertOutlines(const Font& font, const std::vector<bool>& used);

// The font with the glyphs of clusters behind its own.
std::vector<uint8_t> WithClusters(FontBytes font, const std::vector<LetterCluster>& clusters,
                                  int32_t unitsPerEm);

}  // namespace vexa
