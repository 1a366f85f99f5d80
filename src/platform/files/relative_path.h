// The name of a file as another one refers to it.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

// "./pics/a.png" or "../a.png", as seen from the folder. A whole path that does not lead there stays whole,
// and so does everything where no folder is given.
std::u16string RelativePath(std::u16string_view path, std::u16string_view fromFolder);

}  // namespace vexa
