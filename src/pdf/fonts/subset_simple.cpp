#include "pdf/fonts/font_program.h"
#include "pdf/fonts/subset.h"

namespace vexa {
namespace {

// The used glyphs with all that they are made of.
std::vector<bool> WithParts(const GlyphTables& font, std::vector<bool> used) {
  used.resize(font.Count());
  std::vector<uint32_t> open;
  for (uint32_t glyph = 0; glyph < font.Count(); ++glyph)
    if (used[glyph]) open.push_back(glyph);
  while (!open.empty()) {
    const uint32_t glyph = open.back();
    open.pop_back();
    ForEachPart(font.Glyph(glyph), [&](size_t, uint16_t part) {
      if (part >= used.size() || used[part]) return;
      used[part] = true;
      open.push_back(part);
    });
  }
  return used;
}

}  // namespace

std::vector<uint8_t> SubsetWithGlyphNumbers(FontBytes file, const std::vector<bool>& used,
                                            bool withCharacters) {
  const GlyphTables font(file);
  if (!font.Usable()) return {};
  const std::vector<bool> kept = WithParts(font, used);
  FontProgramWriter writer;
  // Only a table of characters could still name the glyphs behind the last one that is kept.
  uint32_t count = font.Count();
  while (!withCharacters && count > 1 && !kept[count - 1]) --count;
  for (uint32_t glyph = 0; glyph < count; ++glyph) {
    if (kept[glyph])
      writer.Add(font.Glyph(glyph), font.Advance(glyph), font.LeftSide(glyph));
    else
      writer.Add({}, 0, 0);  // equal numbers pack to nothing
  }
  return writer.Finish(font.Tables(), withCharacters);
}

}  // namespace vexa
