// Fields of word processors that work with the number of their page, mostly behind a cover:
//
//   = {PAGE} - 1     IF {PAGE} < {NUMPAGES} "Continued" "End"     also with = <> > <= >=
//
// All others keep the result that the file has for them.
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace vexa {

// Whether a field is such a formula, by its instruction with the marks of nested_fields.h.
bool IsPageFormula(std::u16string_view instruction);

// What PAGE, NUMPAGES or SECTIONPAGES show on the page.
using PageNumberOf = std::function<std::u16string(std::u16string_view field)>;
// What the formula shows on the page. Empty where it cannot be worked out, and a blank where it shows
// nothing.
std::u16string TextOfPageFormula(std::u16string_view instruction, const PageNumberOf& numberOf);

}  // namespace vexa
