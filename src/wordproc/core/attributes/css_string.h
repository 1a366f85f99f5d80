// Names and lengths as CSS has them.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

// In UTF-8, between apostrophes. The result may stand in a style attribute or a style element of a page.
std::string CssString(std::u16string_view text);
// Of a class or an element, as a selector has it.
std::u16string CssName(std::u16string_view name);
// Whether lines of at least this height are higher than the letters make them, whose size is in points * 100.
// To a browser each height is exact, and it would print lower lines over each other.
bool IsHigherThanLetters(int twips, int size);
// With two decimals, or as many as it takes to read the same twips again.
std::string CssInches(int twips);
// Of a border. Browsers cut its width to whole pixels, and many a length in inches is one less then.
std::string CssPixels(int twips);

}  // namespace vexa
