// Bytes as text of the letters, the digits, "+" and "/".
#pragma once

#include <string>
#include <string_view>

namespace vexa {

bool IsBase64Letter(int c);
std::string EncodeBase64(std::string_view bytes);  // filled up with "=", without line ends
// Passes over all that is not of the alphabet. The last group may lack its "=".
std::string DecodeBase64(std::string_view text);

}  // namespace vexa
