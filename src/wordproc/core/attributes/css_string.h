// Names and lengths as CSS has them.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

// The text in UTF-8, between apostrophes. The result may stand in a style attribute or a style element of a
// page.
std::string CssString(std::u16string_view text);
// The name of a class or an element, as a selector has it.
std::u16string CssName(std::u16string_view name);
// Whether a least height of lines, in twips, is more than letters of this size (points * 100) need by
// themselves. Only then may browsers see it: they take each height as exact, and would print lower lines over
// each other.
bool IsHigherThanLetters(int twips, int size);
// A length in inches, with two decimals, or as many as it takes to read the same twips again.
std::string CssInches(int twips);
// The width of a border in pixels. Browsers cut it to whole ones, and a width in inches would often lose one
// that way.
std::string CssPixels(int twips);

}  // namespace vexa
