// Short ways to ask for fonts.
#pragma once

#include <memory>
#include <string_view>

#include "platform/fonts/font.h"

namespace vexa::test {

struct FontWish {
  std::u16string_view name;
  int32_t height = -2048;  // the units of all fonts that the tests use
  int32_t weight = 400;
  bool italic = false;
  uint8_t charset = 1;
  int32_t width = 0;
  uint8_t pitchAndFamily = 0;
};

inline std::shared_ptr<const Font> MakeFont(const FontWish& wish) {
  LogFont request;
  request.SetFaceName(wish.name);
  request.lfHeight = wish.height;
  request.lfWidth = wish.width;
  request.lfWeight = wish.weight;
  request.lfItalic = wish.italic;
  request.lfCharSet = wish.charset;
  request.lfPitchAndFamily = wish.pitchAndFamily;
  return Font::Create(request);
}

inline uint16_t GlyphOf(const Font& font, char16_t character) {
  uint16_t glyph;
  font.GlyphIndexes({&character, 1}, &glyph);
  return glyph;
}

}  // namespace vexa::test
