// The styles that a font is asked for in.
#pragma once

#include <cstdint>

#include "platform/runtime/types.h"

namespace vexa {

enum class TFontStyle : uint8_t { Bold, Italic, Underline, StrikeOut };
using TFontStyles = Set<TFontStyle, uint8_t>;

}  // namespace vexa
