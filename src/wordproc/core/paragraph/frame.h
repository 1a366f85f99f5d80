// Paragraphs that follow each other with the same lines, between the same indents, stand in one frame: no
// line is drawn between them, and none needs room. In a web page each block has its own, and so have the
// cells of a row. Layout, grounds and lines find the answer in the prepared paragraph
// (ParagraphLayout::frame).
#pragma once

#include "wordproc/core/paragraph/lines.h"

namespace vexa {

class TParagraph;

FrameRun FrameRunOf(const TParagraph& par);

// In texts of other word processors the lines at the sides stand outside the text, with their padding, and
// take no room from it.
bool FrameStandsOutside(const TParagraph& par);

// The lines and indents alone, for formats whose readers decide what stands in one frame.
bool HaveEqualFrames(const TParagraph* upper, const TParagraph* lower);

}  // namespace vexa
