// A name as a quoted text of CSS.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

// In UTF-8, between apostrophes. The result may stand in a style attribute or a style element of a page.
std::string CssString(std::u16string_view text);

}  // namespace vexa
