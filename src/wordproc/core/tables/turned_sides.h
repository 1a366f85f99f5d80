// Rows from right to left, which have the flag paprRightToLeft. Their first cell stands at the right, and
// what they and their cells say of the left side, where rows begin, holds for the right one. So the sides
// change places where the page itself is meant: when a row is painted, and in web pages.
#pragma once

namespace vexa {

class TQXTextStyle;
struct TBorder;

void SwapLeftAndRight(TBorder& border);
void SwapLeftAndRight(TQXTextStyle& box);  // its borders, paddings and margins

}  // namespace vexa
