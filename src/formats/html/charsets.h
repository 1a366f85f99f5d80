// The names by which pages and messages call their code page.
#pragma once

#include <optional>
#include <string_view>

namespace vexa {

// In any letter case. It is enough that the text starts with a known name: "iso-8859-15" counts as 1252.
std::optional<int> CodePageOfCharset(std::string_view charset);

}  // namespace vexa
