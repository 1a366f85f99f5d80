#include "platform/fonts/stacked_marks.h"

#include <hb.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

namespace vexa {
namespace {

bool IsMark(char16_t c) {
  return c == 0xE31 || (c >= 0xE34 && c <= 0xE3A) || (c >= 0xE47 && c <= 0xE4E);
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

}  // namespace

std::vector<StackedMark> StackedMarks(const Font& font, std::u16string_view text) {
  if (std::ranges::none_of(text, IsMark)) return {};
  hb_font_t* shaping = ShapingFont(font);
  if (!shaping) return {};
  const std::unique_ptr<hb_buffer_t, Free> buffer(hb_buffer_create());
  hb_buffer_set_cluster_level(buffer.get(), HB_BUFFER_CLUSTER_LEVEL_CHARACTERS);
  hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const uint16_t*>(text.data()),
                      static_cast<int>(text.size()), 0, static_cast<int>(text.size()));
  hb_buffer_set_direction(buffer.get(), HB_DIRECTION_LTR);
  hb_buffer_set_script(buffer.get(), HB_SCRIPT_THAI);
  hb_shape(shaping, buffer.get(), nullptr, 0);

  unsigned count = 0;
  const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), &count);
  std::vector<StackedMark> marks;
  for (unsigned i = 0; i < count; ++i) {
    constexpr int kSeen = 20;
    const size_t unit = glyphs[i].cluster;
    if (unit >= text.size() || !IsMark(text[unit])) continue;
    hb_codepoint_t own = 0;
    hb_font_get_nominal_glyph(shaping, text[unit], &own);
    const auto [x, y] = std::pair(places[i].x_offset, places[i].y_offset);
    if (own != glyphs[i].codepoint || std::abs(x) > kSeen || std::abs(y) > kSeen)
      marks.push_back({unit, static_cast<uint16_t>(glyphs[i].codepoint), x, y});
  }
  std::ranges::sort(marks, {}, &StackedMark::unit);
  return marks;
}

}  // namespace vexa
