// Texts for a developer, 8-bit ones in UTF-8. They go nowhere until a hook is set; any thread may call.
#pragma once

#include <functional>
#include <string_view>

namespace vexa {

void DebugOutput(std::u16string_view text);
void DebugOutput(std::string_view text);
void SetDebugOutputHook(std::function<void(std::u16string_view)> hook);

}  // namespace vexa
