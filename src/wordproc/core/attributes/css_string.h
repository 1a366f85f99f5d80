// Names and lengths as CSS has them.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

// In UTF-8, between apostrophes. The result may stand in a style attribute or a style element of a page.
std::string CssString(std::u16string_view text);
// Of a class or an element, as a selector has it.
std::u16string CssName(std::u16string_view name);
// With two decimals, or as many as it takes to read the same twips again.
std::string CssInches(int twips);

}  // namespace vexa
