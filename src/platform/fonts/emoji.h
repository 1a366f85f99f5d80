// Emoji: characters that are seen as coloured pictures where a font with such pictures is installed. Several
// can make one picture, as the two letters of a flag do; the font knows which.
#pragma once

#include <cstddef>
#include <memory>
#include <string_view>

#include "platform/fonts/font.h"

namespace vexa {

bool HasPicture(std::u16string_view text, size_t at);  // the slow part of IsEmoji
// Whether the character that begins at a place is one, or a part of one. Marks that are never seen, such as
// joiners, go with the character before them.
inline bool IsEmoji(std::u16string_view text, size_t at) {
  const char16_t c = text[at];
  const bool maybe = (c >= 0x20E3 && c <= 0x2BFF) || (c >= 0xD83C && c <= 0xD83E) ||
                     (at + 1 < text.size() && text[at + 1] == 0xFE0F);  // which gives others their colours
  return maybe && HasPicture(text, at);
}

// Without outlines. nullptr when none is installed.
std::shared_ptr<const Font> FontWithPictures(const LogFont& request);

}  // namespace vexa
