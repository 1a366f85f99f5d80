// Texts in fonts whose codes have two bytes. The font gives each character its code and says how wide it is.

#include "pdf/device/text/text_call.h"
#include "platform/fonts/char_map.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {

void TQXTextCall::ShowCID(size_t from, size_t to) {
  const std::u16string_view part = text.substr(from, to - from);
  room.glyphs.resize(part.size());
  device.PSPlatformFont()->GlyphIndexes(part, room.glyphs.data());
  room.codes.clear();
  room.widths.clear();
  room.advances.clear();
  int32_t blank = -1;
  for (size_t i = 0; i < part.size();) {
    const size_t start = i;
    char32_t character = NextCodePoint(part, i);
    const int32_t advance = advances.empty() ? 0 : Round(Width(from + start, from + i));
    if (IsInvisible(character)) {
      if (room.advances.empty())
        pen += advance;
      else
        room.advances.back() = Round(double(room.advances.back()) + advance);
      continue;
    }
    int32_t own = 0;
    if (character < ' ') character = ' ';
    const int32_t code = device.PSUsedCharGID(static_cast<int32_t>(character), room.glyphs[start], own);
    if (character == ' ') blank = code;
    room.codes += static_cast<char>(code >> 8);
    room.codes += static_cast<char>(code);
    room.widths.push_back(own);
    room.advances.push_back(advance);
  }
  if (room.codes.empty()) return;
  TQXShownCodes shown{.codes = room.codes, .widths = room.widths, .size = 2, .isCID = true, .blank = blank};
  if (!advances.empty()) shown.advances = room.advances;
  Show(shown);
}

}  // namespace vexa
