// What lies behind a text, and how text looks on it that has no colour of its own.
#pragma once

#include <optional>

#include "platform/images/bitmap.h"
#include "wordproc/core/fwd.h"

namespace vexa {

struct BorderIndents;

// The paragraph's shading, or that of its cell or table; no colour where nothing is filled. What is named
// wins over the paragraph's colours.
Colour GroundOf(const TParagraph& par, Colour named = kNoColour);

// The colour that a style shows where it says a share of one, or of black where it names none. Nothing for a
// pattern, or for two colours.
constexpr int kFirstShadingPattern = 3;  // of attr::ShadingType
std::optional<Colour> MixedGroundOf(const TQXTextStyle& style);

// Where it begins and ends, as does a frame around it. In texts of other word processors it also lies under
// text that begins before the margin.
BorderIndents GroundEdgesOf(const TParagraph& par);

// What the document, or the section on the page, says of its paper. Joined documents keep theirs.
Colour PaperOf(TQXRTFDataCollectionBase& document, const TQXVirtPage* page);

// Black text could hardly be read on it, and is white where nobody has chosen its colour.
bool IsDarkGround(Colour ground);
bool IsLightAsPaper(Colour colour);  // text of that colour is not seen on paper

// For a text whose ground is not shown here, or only in one colour: light words on paper take the colour of
// words for which none is chosen.
void DarkenLightText(TQXRTFDataBlock& text, Colour shown = kNoColour);

}  // namespace vexa
