// Runs of text through the shaper: cut where direction or script changes, in the order in which they are
// seen.
#include <hb.h>

#include <algorithm>

#include "platform/fonts/bidi.h"
#include "platform/fonts/sized_face.h"

namespace vexa {
namespace {

struct Run {
  size_t start, end;
  int8_t level;
  hb_script_t script;
};

// Blanks, digits and marks belong to the script around them.
bool HasOwnScript(hb_script_t script) {
  return script != HB_SCRIPT_COMMON && script != HB_SCRIPT_INHERITED && script != HB_SCRIPT_UNKNOWN;
}

std::vector<Run> CutRuns(const std::u32string& text, const std::vector<int8_t>& levels) {
  std::vector<Run> runs;
  hb_unicode_funcs_t* unicode = hb_unicode_funcs_get_default();
  for (size_t i = 0; i < text.size(); ++i) {
    const hb_script_t script = hb_unicode_script(unicode, text[i]);
    if (!runs.empty() && runs.back().level == levels[i]) {
      Run& run = runs.back();
      if (!HasOwnScript(script) || !HasOwnScript(run.script) || script == run.script) {
        run.end = i + 1;
        if (HasOwnScript(script)) run.script = script;
        continue;
      }
    }
    runs.push_back({i, i + 1, levels[i], script});
  }
  return runs;
}

// From the highest level down to the lowest odd one, what lies at a level or above it is turned round.
void PutInVisualOrder(std::vector<Run>& runs) {
  int highest = 0;
  for (const Run& run : runs) highest = std::max<int>(highest, run.level);
  for (int level = highest; level > 0; --level) {
    for (auto first = runs.begin(); first != runs.end();) {
      const auto start =
          std::find_if(first, runs.end(), [level](const Run& run) { return run.level >= level; });
      first = std::find_if(start, runs.end(), [level](const Run& run) { return run.level < level; });
      std::reverse(start, first);
    }
  }
}

void SetFeatures(hb_script_t script, std::vector<hb_feature_t>& features) {
  const auto off = [&features](const char(&name)[5]) {
    features.push_back(
        {HB_TAG(name[0], name[1], name[2], name[3]), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END});
  };
  features.clear();
  off("kern");
  off("liga");
  off("clig");
  // Scripts that join need their contextual forms.
  if (script == HB_SCRIPT_LATIN || script == HB_SCRIPT_GREEK || script == HB_SCRIPT_CYRILLIC ||
      !HasOwnScript(script))
    off("calt");
}

}  // namespace

std::vector<ShapedGlyph> ShapeText(const SizedFace& sized, std::u16string_view text, bool rightToLeft) {
  std::vector<ShapedGlyph> glyphs;
  Characters characters(text);
  std::vector<Run> runs = CutRuns(characters.text, BidiLevels(characters.text, rightToLeft).levels);
  PutInVisualOrder(runs);
  // The shaper hides soft hyphens; whoever draws one wants to see it.
  std::replace(characters.text.begin(), characters.text.end(), U'\u00AD', U'\u2010');

  glyphs.reserve(characters.text.size());
  if (!sized.face->Shaper()) {
    for (const Run& run : runs)
      for (size_t i = run.start; i < run.end; ++i)
        glyphs.push_back({0, sized.Advance(characters.text[i]), 0, 0, characters.units[i]});
    return glyphs;
  }

  hb_buffer_t* buffer = hb_buffer_create();
  std::vector<hb_feature_t> features;
  for (const Run& run : runs) {
    hb_buffer_reset(buffer);
    hb_buffer_add_codepoints(buffer, reinterpret_cast<const hb_codepoint_t*>(characters.text.data()),
                             static_cast<int>(characters.text.size()), static_cast<unsigned>(run.start),
                             static_cast<int>(run.end - run.start));
    hb_buffer_set_direction(buffer, run.level % 2 ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_buffer_set_script(buffer, run.script);
    SetFeatures(run.script, features);
    hb_shape(sized.face->Shaper(), buffer, features.data(), static_cast<unsigned>(features.size()));
    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, nullptr);
    for (unsigned i = 0; i < count; ++i) {
      const auto glyph = static_cast<uint16_t>(infos[i].codepoint);
      const uint32_t cluster = infos[i].cluster;
      glyphs.push_back(
          {glyph, glyph ? sized.X(positions[i].x_advance) : sized.Advance(characters.text[cluster]),
           sized.X(positions[i].x_offset), sized.Y(positions[i].y_offset), characters.units[cluster]});
    }
  }
  hb_buffer_destroy(buffer);
  return glyphs;
}

char32_t ComposedLetter(char32_t letter, char32_t accent) {
  hb_codepoint_t composed = 0;
  return hb_unicode_compose(hb_unicode_funcs_get_default(), letter, accent, &composed) ? composed : 0;
}

}  // namespace vexa
