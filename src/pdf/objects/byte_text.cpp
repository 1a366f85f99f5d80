#include "pdf/objects/byte_text.h"

#include <algorithm>

#include "platform/text/code_pages.h"

namespace vexa {

std::u16string TextOfUtf8Bytes(std::u16string_view text) {
  // The bytes came into the text as they are, or through the system code page.
  bool lost = false, isBytes = std::all_of(text.begin(), text.end(), [](char16_t c) { return c < 256; });
  std::string bytes = isBytes ? std::string(text.begin(), text.end()) : ToSystem(text, &lost);
  return lost || !IsValidUtf8(bytes) ? std::u16string(text) : FromUtf8(bytes);
}

}  // namespace vexa
