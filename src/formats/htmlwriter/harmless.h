// What a document may put into a page unescaped. A document comes from anywhere, and a page runs scripts.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

bool IsTextBlockTag(std::u16string_view name);    // "p", "h1", "div" and the like, in any letter case
bool IsHarmlessAddress(std::u16string_view url);  // following it runs no script
// Whole tags that only show something, with text between them.
bool IsHarmlessMarkup(std::u16string_view markup);
std::u16string EscapedSelector(std::u16string_view name);  // the name of a style in a style sheet

}  // namespace vexa
