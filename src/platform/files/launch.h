// Shows a file with the program that the desktop has for it.
#pragma once

#include <string_view>

namespace vexa {

bool OpenWithDesktop(std::u16string_view path);  // false where there is no desktop

}  // namespace vexa
