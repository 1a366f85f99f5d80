// Text that a program puts behind another goes on looking like it. But it is there to be read, also where
// that one is hidden, tiny, in signs, far off its line or the paper, or in the colour of the paper.
#pragma once

#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/fwd.h"

namespace vexa {

constexpr int kSmallestLegibleSize = 400;  // points x 100, as all sizes of letters

bool IsSymbols(const TQXCharAttr& look, const TQXRTFProps& fonts);

// With what stands around it, as it is painted.
TQXCharAttr WholeLook(const TQXCharAttr& look, const TParagraph& par);
// The look with what the paragraph and its styles leave of it. What can be read stays as it is.
TQXCharAttr Legible(TQXCharAttr look, const TParagraph& par);
bool HoldsWords(std::u16string_view text);  // blanks only keep a distance
// Lines of exact height would stand in each other, and show only a strip of a higher picture.
void LeaveRoomFor(TParagraph& par, int height);                           // twips
void LeaveRoomForLetters(TParagraph& par, const TQXCharAttr& look = {});  // where no words stand yet
void MakeLinesHigher(TParagraph& par);                                    // as high as what stands in them
// Twips. Of the highest words or fields, and of the number before them, which looks as the paragraph's end.
int HeightOfText(const TParagraph& par);
void PutOnPaper(TParagraph& par);  // where its indents leave no room for words, or none that are seen
// A line of its own: no item of a list, whatever stands before it, on the paper, and as high as its letters.
void MakeLine(TParagraph& par);

}  // namespace vexa
