// What went wrong inside calls of a host, which never see an exception.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vexa {

// Keeps "[class] message" and hands it to the debugger output. Any thread may call.
void QXLogException(std::string_view className, std::string_view message);

// The last ones, the newest at the end.
std::vector<std::string> QXExceptionLog();

}  // namespace vexa
