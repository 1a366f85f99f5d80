// Texts that a host hands over to be read as a document.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

// The bytes that a reader needs to see every character: RTF with escapes for what the system code page lacks,
// and other text as UTF-8 behind its byte-order mark, unless it is all ASCII.
std::string BytesForReader(std::u16string_view text);

}  // namespace vexa
