// What a reader of the page sees of a text, which is what formulas count with.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vexa {

class TParagraph;
class TQXTextObj;

// Without hidden letters.
std::u16string ShownText(const TParagraph& par);
std::u16string ShownText(const TQXTextObj& field);
// The same for a value that is RTF, HTML or in the native format. Nothing for a plain one.
std::optional<std::u16string> ShownTextOfFormatted(std::u16string_view value);

}  // namespace vexa
