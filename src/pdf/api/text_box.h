// Breaks a text into the lines of a box on the page canvas.
#pragma once

#include <cstdint>

#include "platform/canvas/canvas.h"

namespace vexa {

enum class BoxAlign : int32_t { Left, Centre, Right, Justified };

// Answers where the text that did not fit begins; the terminating zero when all of it did.
const char16_t* DrawTextBox(TCanvas& canvas, const TQXRect& box, const char16_t* text, BoxAlign align);

}  // namespace vexa
