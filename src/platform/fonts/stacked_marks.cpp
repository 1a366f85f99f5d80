#include "platform/fonts/stacked_marks.h"

#include <hb.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <utility>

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

bool IsArabicMark(char16_t c) {
  return (c >= 0x610 && c <= 0x61A) || (c >= 0x64B && c <= 0x65F) || c == 0x670 ||
         (c >= 0x6D6 && c <= 0x6ED && c != 0x6DD && c != 0x6DE && c != 0x6E5 && c != 0x6E6 && c != 0x6E9) ||
         (c >= 0x8D3 && c <= 0x8FF && c != 0x8E2);
}

// Also the joined forms, and what stands for the second half of one letter made of two.
bool IsArabic(char16_t c) {
  return (c >= 0x600 && c <= 0x6FF) || (c >= 0x750 && c <= 0x77F) || (c >= 0x8A0 && c <= 0x8FF) ||
         (c >= 0xFB50 && c <= 0xFDFF) || (c >= 0xFE70 && c <= 0xFEFF);
}

struct Free {
  void operator()(hb_font_t* font) const { hb_font_destroy(font); }
  void operator()(hb_buffer_t* buffer) const { hb_buffer_destroy(buffer); }
};

struct ShapingFont {
  const uint8_t* file;
  std::unique_ptr<hb_font_t, Free> font;
  std::unordered_map<std::u16string, std::vector<StackedMark>> shaped;  // by text; the script is in that
};

// A text goes to and fro between the few fonts of its thread, and has the same words again and again, at the
// latest when it is painted.
ShapingFont* ShapingFontOf(const Font& font) {
  constexpr size_t kMostFonts = 8;
  static thread_local std::vector<ShapingFont> latest;
  const std::span<const uint8_t> file = font.FontFile();
  if (file.empty()) return nullptr;
  const auto known = std::ranges::find(latest, file.data(), &ShapingFont::file);
  if (known != latest.end()) {
    std::rotate(latest.begin(), known, known + 1);
    return &latest.front();
  }
  if (latest.size() == kMostFonts) latest.pop_back();
  hb_blob_t* blob =
      hb_blob_create(reinterpret_cast<const char*>(file.data()), static_cast<unsigned>(file.size()),
                     HB_MEMORY_MODE_READONLY, nullptr, nullptr);
  hb_face_t* face = hb_face_create(blob, 0);
  std::unique_ptr<hb_font_t, Free> shaping(hb_font_create(face));
  hb_face_destroy(face);
  hb_blob_destroy(blob);
  constexpr int kEm = 1000;
  hb_font_set_scale(shaping.get(), kEm, kEm);
  return &*latest.insert(latest.begin(), {file.data(), std::move(shaping), {}});
}

bool IsJoinedLam(char16_t c) {
  return c == 0xFEDF || c == 0xFEE0;
}

bool IsJoinedAlef(char16_t c) {
  return c == 0xFE82 || c == 0xFE84 || c == 0xFE88 || c == 0xFE8E;
}

// Arabic letters have their joined forms already and stay single, each with its own marks. Only marks may
// become one, and lam and alef with marks between them.
std::vector<hb_feature_t> SingleLetters(std::u16string_view text) {
  constexpr hb_tag_t kJoining[] = {HB_TAG('r', 'l', 'i', 'g'), HB_TAG('l', 'i', 'g', 'a'),
                                   HB_TAG('c', 'l', 'i', 'g'), HB_TAG('c', 'a', 'l', 't')};
  std::vector<hb_feature_t> features;
  bool afterLam = false;
  for (unsigned i = 0; i < text.size(); ++i) {
    if (IsArabicMark(text[i])) continue;
    const unsigned next = static_cast<unsigned>(
        std::find_if_not(text.begin() + i + 1, text.end(), IsArabicMark) - text.begin());
    const bool beforeAlef = IsJoinedLam(text[i]) && next < text.size() && IsJoinedAlef(text[next]);
    if (!beforeAlef && !afterLam)
      for (hb_tag_t tag : kJoining) features.push_back({tag, 0, i, i + 1});
    afterLam = beforeAlef;
  }
  return features;
}

// What differs from the characters alone, in a text in the order in which it is read.
std::vector<StackedMark> Shape(hb_font_t* shaping, std::u16string_view text, hb_script_t script) {
  const std::unique_ptr<hb_buffer_t, Free> buffer(hb_buffer_create());
  hb_buffer_set_cluster_level(buffer.get(), HB_BUFFER_CLUSTER_LEVEL_CHARACTERS);
  hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const uint16_t*>(text.data()),
                      static_cast<int>(text.size()), 0, static_cast<int>(text.size()));
  hb_buffer_set_direction(buffer.get(), hb_script_get_horizontal_direction(script));
  hb_buffer_set_script(buffer.get(), script);
  hb_buffer_set_flags(buffer.get(), HB_BUFFER_FLAG_PRESERVE_DEFAULT_IGNORABLES);
  std::vector<hb_feature_t> features;
  if (script == HB_SCRIPT_ARABIC) features = SingleLetters(text);
  hb_shape(shaping, buffer.get(), features.data(), static_cast<unsigned>(features.size()));

  std::vector<StackedMark> shaped;
  for (size_t unit = 0; unit < text.size(); ++unit) shaped.push_back({unit, kMissingGlyph, 0, 0});
  unsigned count = 0;
  const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), &count);
  std::vector<int> widths(text.size());
  for (unsigned i = 0; i < count; ++i) {
    const size_t unit = glyphs[i].cluster;
    if (unit >= text.size()) continue;
    shaped[unit] = {unit, static_cast<uint16_t>(glyphs[i].codepoint), places[i].x_offset, places[i].y_offset};
    widths[unit] = places[i].x_advance;
  }
  const auto glyphAlone = [&](size_t unit) {
    hb_codepoint_t own = 0;
    hb_font_get_nominal_glyph(shaping, text[unit], &own);
    return own;
  };
  if (script == HB_SCRIPT_ARABIC) {
    // Two letters in one have less room than they were measured with. It is left behind them, on the left.
    int room = 0;
    for (StackedMark& mark : shaped) {
      if (!IsArabicMark(text[mark.unit])) {
        const int alone = hb_font_get_glyph_h_advance(shaping, glyphAlone(mark.unit));
        room = mark.glyph == kMissingGlyph ? room + alone : alone - widths[mark.unit];
      }
      mark.x += room;
    }
  }
  std::erase_if(shaped, [&](const StackedMark& mark) {
    constexpr int kSeen = 20;
    return glyphAlone(mark.unit) == mark.glyph && std::abs(mark.x) <= kSeen && std::abs(mark.y) <= kSeen;
  });
  return shaped;
}

const std::vector<StackedMark>& ShapeOnce(ShapingFont& font, std::u16string text, hb_script_t script) {
  constexpr size_t kMostTexts = 1000;
  if (const auto known = font.shaped.find(text); known != font.shaped.end()) return known->second;
  if (font.shaped.size() == kMostTexts) font.shaped.clear();
  std::vector<StackedMark> marks = Shape(font.font.get(), text, script);
  return font.shaped.emplace(std::move(text), std::move(marks)).first->second;
}

// Texts are shaped in parts of some length, with the marks of a letter in one part. Nobody writes so many
// that they would not fit, and thousands would end the process.
constexpr ptrdiff_t kPart = 100, kMostMarks = 100;

void AddThai(ShapingFont& shaping, std::u16string_view text, std::vector<StackedMark>& marks) {
  for (auto from = text.begin(); from != text.end();) {
    auto to = from + std::min(text.end() - from, kPart);
    to = std::find_if_not(to, to + std::min(text.end() - to, kMostMarks), IsThaiMark);
    const auto start = static_cast<size_t>(from - text.begin());
    if (std::any_of(from, to, IsThaiMark))
      for (StackedMark mark : ShapeOnce(shaping, {from, to}, HB_SCRIPT_THAI)) {
        mark.unit += start;
        if (IsThaiMark(text[mark.unit]) && mark.glyph != kMissingGlyph) marks.push_back(mark);
      }
    from = to;
  }
}

// In the words of a script that is written from right to left, in a text as it is seen.
void AddFromRight(ShapingFont& shaping, std::u16string_view text, bool (*isOfScript)(char16_t),
                  bool (*isMark)(char16_t), hb_script_t script, std::vector<StackedMark>& marks) {
  for (auto from = text.begin(); from != text.end();) {
    from = std::find_if(from, text.end(), isOfScript);
    const auto wordEnd =
        std::find_if_not(from, from + std::min(text.end() - from, kPart + kMostMarks), isOfScript);
    auto to = from + std::min(wordEnd - from, kPart);
    while (to != wordEnd && isMark(to[-1])) ++to;
    std::u16string word(from, to);
    std::ranges::reverse(word);
    if (std::ranges::any_of(word, isMark))
      for (StackedMark mark : ShapeOnce(shaping, std::move(word), script)) {
        mark.unit = static_cast<size_t>(to - text.begin()) - 1 - mark.unit;
        marks.push_back(mark);
      }
    from = to;
  }
}

}  // namespace

bool HasStackedMarks(std::u16string_view text) {
  return std::ranges::any_of(text,
                             [](char16_t c) { return IsThaiMark(c) || IsHebrewPoint(c) || IsArabicMark(c); });
}

std::vector<StackedMark> StackedMarks(const Font& font, std::u16string_view text) {
  if (!HasStackedMarks(text)) return {};
  ShapingFont* shaping = ShapingFontOf(font);
  if (!shaping) return {};
  std::vector<StackedMark> marks;
  AddThai(*shaping, text, marks);
  AddFromRight(*shaping, text, IsHebrew, IsHebrewPoint, HB_SCRIPT_HEBREW, marks);
  AddFromRight(*shaping, text, IsArabic, IsArabicMark, HB_SCRIPT_ARABIC, marks);
  std::ranges::sort(marks, {}, &StackedMark::unit);
  return marks;
}

}  // namespace vexa
