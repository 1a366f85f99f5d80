// Texts in fonts whose codes have two bytes. The font gives each character its code and says how wide it is.

#include <algorithm>

#include "pdf/device/text/text_call.h"
#include "platform/fonts/char_map.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {

// Nearly every text consists of letters that its font has shown before. False for the others.
bool TQXTextCall::ShowKnownAscii(size_t from, size_t to) {
  const std::u16string_view part = text.substr(from, to - from);
  if (!plain) return false;
  room.codes.resize(2 * part.size());
  room.widths.resize(part.size());
  if (!device.PSKnownAsciiCodes(part, room.codes.data(), room.widths.data())) return false;
  TQXShownCodes shown{.codes = room.codes, .widths = room.widths, .size = 2, .isCID = true, .blank = -1};
  if (const size_t blank = part.find(u' '); blank != part.npos) shown.blank = shown.Code(blank);
  if (!advances.empty()) shown.advances = advances.subspan(from, part.size());
  Show(shown, part);
  return true;
}

void TQXTextCall::ShowCID(size_t from, size_t to) {
  if (ShowKnownAscii(from, to)) return;
  const std::u16string_view part = text.substr(from, to - from);
  room.glyphs.resize(part.size());
  device.PSPlatformFont()->GlyphIndexes(part, room.glyphs.data());
  room.codes.resize(2 * part.size());
  room.widths.resize(part.size());
  room.advances.resize(part.size());
  char* codes = room.codes.data();
  size_t count = 0;
  int32_t blank = -1;
  const auto add = [&](char32_t character, uint16_t glyph, int32_t advance) {
    int32_t own = 0;
    const int32_t code = device.PSUsedCharGID(static_cast<int32_t>(character), glyph, own);
    if (character == ' ') blank = code;
    room.widths[count] = own;
    room.advances[count] = advance;
    codes[2 * count] = static_cast<char>(code >> 8);
    codes[2 * count + 1] = static_cast<char>(code);
    ++count;
  };
  for (size_t i = 0; i < part.size();) {
    const size_t start = i;
    if (part[i] >= ' ' && part[i] <= '~') {
      add(part[i++], room.glyphs[start], advances.empty() ? 0 : advances[from + start]);
      continue;
    }
    const char32_t character = NextCodePoint(part, i);
    const int32_t advance = advances.empty() ? 0 : Round(Width(from + start, from + i));
    if (!IsInvisible(character))
      add(std::max(character, U' '), room.glyphs[start], advance);
    else if (count == 0)
      pen += advance;
    else
      room.advances[count - 1] = Round(double(room.advances[count - 1]) + advance);
  }
  room.codes.resize(2 * count);
  room.widths.resize(count);
  room.advances.resize(count);
  if (room.codes.empty()) return;
  TQXShownCodes shown{.codes = room.codes, .widths = room.widths, .size = 2, .isCID = true, .blank = blank};
  if (!advances.empty()) shown.advances = room.advances;
  Show(shown, part);
}

}  // namespace vexa
