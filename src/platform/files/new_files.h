// Large files that appear whole or not at all.
#pragma once

#include <functional>
#include <string_view>

#include "platform/files/stream.h"

namespace vexa {

// As ReplaceFile does, but what is written goes to the disk at once, not into memory. When it answers false,
// the file stays as it was.
bool ReplaceFileBy(std::u16string_view path, const std::function<bool(TStream&)>& write);

}  // namespace vexa
