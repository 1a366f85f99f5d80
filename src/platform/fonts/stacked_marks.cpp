#include "platform/fonts/stacked_marks.h"

#include <hb.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <span>
#include <string>

namespace vexa {
namespace {

bool IsThaiMark(char16_t c) {
  return c == 0xE31 || (c >= 0xE34 && c <= 0xE3A) || (c >= 0xE47 && c <= 0xE4E);
}

bool IsHebrewPoint(char16_t c) {
  return (c >= 0x591 && c <= 0x5C7 && c != 0x5BE && c != 0x5C0 && c != 0x5C3 && c != 0x5C6) || c == 0xFB1E;
}

bool IsHebrew(char16_t c) {
  return (c >= 0x590 && c <= 0x5FF) || (c >= 0xFB1D && c <= 0xFB4F);
}

struct Free {
  void operator()(hb_font_t* font) const { hb_font_destroy(font); }
  void operator()(hb_buffer_t* buffer) const { hb_buffer_destroy(buffer); }
};

// The last one, since a text has one font for many lines.
hb_font_t* ShapingFont(const Font& font) {
  static thread_local const uint8_t* known = nullptr;
  static thread_local std::unique_ptr<hb_font_t, Free> shaping;
  const std::span<const uint8_t> file = font.FontFile();
  if (file.empty()) return nullptr;
  if (known == file.data()) return shaping.get();
  hb_blob_t* blob =
      hb_blob_create(reinterpret_cast<const char*>(file.data()), static_cast<unsigned>(file.size()),
                     HB_MEMORY_MODE_READONLY, nullptr, nullptr);
  hb_face_t* face = hb_face_create(blob, 0);
  shaping.reset(hb_font_create(face));
  hb_face_destroy(face);
  hb_blob_destroy(blob);
  constexpr int kEm = 1000;
  hb_font_set_scale(shaping.get(), kEm, kEm);
  known = file.data();
  return shaping.get();
}

// What differs from the characters alone, in a text in the order in which it is read.
std::vector<StackedMark> Shape(hb_font_t* shaping, std::u16string_view text, hb_script_t script) {
  const std::unique_ptr<hb_buffer_t, Free> buffer(hb_buffer_create());
  hb_buffer_set_cluster_level(buffer.get(), HB_BUFFER_CLUSTER_LEVEL_CHARACTERS);
  hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const uint16_t*>(text.data()),
                      static_cast<int>(text.size()), 0, static_cast<int>(text.size()));
  hb_buffer_set_direction(buffer.get(), hb_script_get_horizontal_direction(script));
  hb_buffer_set_script(buffer.get(), script);
  hb_shape(shaping, buffer.get(), nullptr, 0);

  std::vector<StackedMark> shaped;
  for (size_t unit = 0; unit < text.size(); ++unit) shaped.push_back({unit, kMissingGlyph, 0, 0});
  unsigned count = 0;
  const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), &count);
  for (unsigned i = 0; i < count; ++i) {
    const size_t unit = glyphs[i].cluster;
    if (unit < text.size())
      shaped[unit] = {unit, static_cast<uint16_t>(glyphs[i].codepoint), places[i].x_offset,
                      places[i].y_offset};
  }
  std::erase_if(shaped, [&](const StackedMark& mark) {
    constexpr int kSeen = 20;
    hb_codepoint_t own = 0;
    hb_font_get_nominal_glyph(shaping, text[mark.unit], &own);
    return own == mark.glyph && std::abs(mark.x) <= kSeen && std::abs(mark.y) <= kSeen;
  });
  return shaped;
}

}  // namespace

std::vector<StackedMark> StackedMarks(const Font& font, std::u16string_view text) {
  const bool thai = std::ranges::any_of(text, IsThaiMark);
  if (!thai && std::ranges::none_of(text, IsHebrewPoint)) return {};
  hb_font_t* shaping = ShapingFont(font);
  if (!shaping) return {};
  std::vector<StackedMark> marks;
  if (thai) {
    marks = Shape(shaping, text, HB_SCRIPT_THAI);
    std::erase_if(marks, [&](const StackedMark& mark) {
      return !IsThaiMark(text[mark.unit]) || mark.glyph == kMissingGlyph;
    });
  }
  for (auto from = text.begin(); from != text.end();) {
    from = std::find_if(from, text.end(), IsHebrew);
    const auto to = std::find_if_not(from, text.end(), IsHebrew);
    std::u16string word(from, to);
    std::ranges::reverse(word);
    if (std::ranges::any_of(word, IsHebrewPoint))
      for (StackedMark mark : Shape(shaping, word, HB_SCRIPT_HEBREW)) {
        mark.unit = static_cast<size_t>(to - text.begin()) - 1 - mark.unit;
        marks.push_back(mark);
      }
    from = to;
  }
  std::ranges::sort(marks, {}, &StackedMark::unit);
  return marks;
}

}  // namespace vexa
