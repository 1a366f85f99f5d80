// What lies behind a text, and how text looks on it that has no colour of its own.
#pragma once

#include <optional>

#include "platform/images/bitmap.h"
#include "wordproc/core/fwd.h"

namespace vexa {

struct BorderIndents;

// The paragraph's shading, or that of its cell or table; no colour where nothing is filled. A colour that is
// named wins over those of the paragraph.
Colour GroundOf(const TParagraph& par, Colour named = kNoColour);

// The colour that a style shows whose shading is only some percent of a colour, or of black where it names
// none. Nothing for a pattern, or for two colours.
constexpr int kFirstShadingPattern = 3;  // of attr::ShadingType
std::optional<Colour> MixedGroundOf(const TQXTextStyle& style);

// Where the ground of a paragraph begins and ends, as does a frame around it. In texts of other word
// processors it also lies under text that begins before the margin.
BorderIndents GroundEdgesOf(const TParagraph& par);

// The colour of the paper: that of the section on the page, since joined documents keep theirs, else that of
// the document.
Colour PaperOf(TQXRTFDataCollectionBase& document, const TQXVirtPage* page);

// Whether black text could hardly be read on the ground. Text is white there if nobody has chosen its colour.
bool IsDarkGround(Colour ground);
bool IsLightAsPaper(Colour colour);  // text of that colour is not seen on paper

// For a text that is shown without its own paper, on white or on the colour `shown`. Light words that could
// not be read there lose their colour, and look like words for which none is chosen.
void DarkenLightText(TQXRTFDataBlock& text, Colour shown = kNoColour);

}  // namespace vexa
