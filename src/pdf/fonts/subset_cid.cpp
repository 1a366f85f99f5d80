#include <algorithm>
#include <unordered_map>

#include "pdf/fonts/font_program.h"
#include "pdf/fonts/subset.h"

namespace vexa {

std::vector<uint8_t> SubsetWithCodes(FontBytes file, const std::vector<bool>& used,
                                     const std::vector<uint16_t>& codes) {
  const GlyphTables font(file);
  if (!font.Usable()) return {};
  constexpr uint32_t kNone = 0xFFFFFFFF;
  std::vector<uint32_t> glyphs = {kNone};  // of the new font: where they come from
  for (uint32_t glyph = 0; glyph < std::min<size_t>({font.Count(), used.size(), codes.size()}); ++glyph) {
    if (!used[glyph] || codes[glyph] == 0) continue;
    glyphs.resize(std::max<size_t>(glyphs.size(), codes[glyph] + size_t(1)), kNone);
    glyphs[codes[glyph]] = glyph;
  }
  if (glyphs.size() == 1) return {};

  FontProgramWriter writer;
  writer.Add({}, font.Advance(0), 0);
  // The parts of composite glyphs are copied behind the used codes, and may have parts of their own.
  std::unordered_map<uint16_t, uint32_t> copies;
  for (size_t i = 1; i < glyphs.size(); ++i) {
    const uint32_t glyph = glyphs[i];
    if (glyph == kNone) {
      writer.Add({}, 0, 0);
      continue;
    }
    const FontBytes source = font.Glyph(glyph);
    std::vector<uint8_t> record(source.begin(), source.end());
    ForEachPart(source, [&](size_t place, uint16_t part) {
      uint32_t number = 0;
      if (part < font.Count()) {
        const auto [copy, isNew] = copies.try_emplace(part, static_cast<uint32_t>(glyphs.size()));
        if (isNew) glyphs.push_back(part);
        number = copy->second;
      }
      record[place] = static_cast<uint8_t>(number >> 8);
      record[place + 1] = static_cast<uint8_t>(number);
    });
    if (glyphs.size() > 0xFFFF) return {};
    writer.Add(record, font.Advance(glyph), font.LeftSide(glyph));
  }
  return writer.Finish(font.Tables(), false);
}

}  // namespace vexa
