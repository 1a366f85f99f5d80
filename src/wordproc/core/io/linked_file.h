// A picture that has stayed in its own file, as the file that is written refers to it.
#pragma once

#include <optional>
#include <string>

namespace vexa {

class TQXCustomTextWriter;

// The name counts from the working directory, or from the folder of the text that was loaded. Nothing for one
// that leads to no file, and where it is not known what is written.
std::optional<std::u16string> LinkedFileName(const TQXCustomTextWriter& writer, const std::u16string& name);

}  // namespace vexa
