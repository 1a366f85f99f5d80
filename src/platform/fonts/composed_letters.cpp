// Letters and their accents as single characters, by the Unicode tables of HarfBuzz.
#include <hb.h>

#include "platform/fonts/font.h"

namespace vexa {

char32_t ComposedLetter(char32_t letter, char32_t accent) {
  hb_codepoint_t composed = 0;
  return hb_unicode_compose(hb_unicode_funcs_get_default(), letter, accent, &composed) ? composed : 0;
}

}  // namespace vexa
