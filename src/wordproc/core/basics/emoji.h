// Which characters are drawn with the emoji font.
#pragma once

#include <cstdint>

namespace vexa {

bool QXIsEmoji(uint32_t codePoint);

}  // namespace vexa
