// Names of files that the library makes for a host, or gets from one.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

// Makes a new empty file that only this user can read, by default in the temporary folder. All but the
// letters and digits of the prefix become "_", so that it cannot lead elsewhere. Throws a StreamError.
std::u16string CreateTempFileName(std::u16string_view folder, std::u16string_view prefix);

// Looks for the file as it is named, with the library's folder in place of "{dll}", and beside the library.
// The name changes only when that finds it.
bool ResolveDllFileName(std::u16string& name);

}  // namespace vexa
