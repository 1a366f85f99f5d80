// The RC4 stream cipher, for formats that prescribe it.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

// The same call enciphers and deciphers.
void RC4(std::string_view key, std::string& data);

}  // namespace vexa
