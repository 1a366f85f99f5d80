// A value that a caller works out for a paragraph or a field: nothing, a number or a text.
#pragma once

#include <string>
#include <variant>

namespace vexa {

using Variant = std::variant<std::monostate, double, std::u16string>;

}  // namespace vexa
