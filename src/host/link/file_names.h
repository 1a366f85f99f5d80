// Names of files that the library makes for a host.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

// Makes a new empty file that only this user can read, by default in the temporary folder. All but the
// letters and digits of the prefix become "_", so that it cannot lead elsewhere. Throws a StreamError.
std::u16string CreateTempFileName(std::u16string_view folder, std::u16string_view prefix);

}  // namespace vexa
