// Arabic letters change their form with their neighbours, and each form has a character of its own.
#pragma once

namespace vexa {

// The letter as people type and search it; any other character stands for itself. So do ligatures: of a sign
// that stands for two letters some readers turn these round.
char32_t TypedLetter(char32_t character);

}  // namespace vexa
