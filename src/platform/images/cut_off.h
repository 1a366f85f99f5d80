// Tells a picture file that ends too early, without decoding it. The readers give what there is of such a
// file.
#pragma once

#include <string_view>

#include "platform/images/formats.h"

namespace vexa {

// The bytes are known to begin as a file of that kind. What follows a complete picture does not matter.
bool IsCutOff(ImageKind kind, std::string_view bytes);

}  // namespace vexa
