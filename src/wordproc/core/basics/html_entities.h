// The characters behind the names of HTML.
#pragma once

#include <cstdint>
#include <string_view>

namespace vexa {

// The name stands without "&" and ";". "#65" and "#x41" give their number, 0 when it is none; a name is
// looked up as written, then without regard to case; -1 for an unknown one. Some names give the code of their
// character in code page 1252 (128, 150, 151, 153).
int32_t QXHTMLEntityCode(std::string_view name);

// What the parser of tags asks. Replace it only before any text is read.
inline int32_t (*QXNamedEntityLookup)(std::string_view name) = QXHTMLEntityCode;

}  // namespace vexa
