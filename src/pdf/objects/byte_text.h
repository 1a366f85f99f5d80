// Hosts hand UTF-8 over in wide texts, one byte a character.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

// What the bytes say. A text that cannot be meant that way stays as it is.
std::u16string TextOfUtf8Bytes(std::u16string_view bytes);

}  // namespace vexa
