// How word processors write the result of a formula: by a picture, #,##0.00 'excl. VAT', or as it was saved.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

std::u16string_view NumberWithin(std::u16string_view text, std::u16string_view digits);
// How many digits stand behind the decimal separator. Three behind another mark are thousands. Throws an
// Error for a number that another country writes so.
size_t DecimalsOf(std::u16string_view number);

// As the switch \# of the formula wants it, or else as its saved result is.
std::u16string WrittenAs(double value, std::u16string_view instruction, const std::u16string& saved);

}  // namespace vexa
