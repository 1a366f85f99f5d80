// Text as it is seen: visual order, and Arabic letters as the characters of their joined forms.
#include <fribidi.h>

#include <numeric>

#include "platform/fonts/bidi.h"
#include "platform/fonts/sized_face.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr char32_t kLamAlef = 0xFEFB;

// The characters with their joined and mirrored forms, as far as the face has these.
std::vector<FriBidiChar> JoinLetters(const CharMap& face, const std::u32string& text,
                                     const BidiLevels& bidi) {
  const auto length = static_cast<FriBidiStrIndex>(text.size());
  std::vector<FriBidiChar> shaped(text.begin(), text.end());
  std::vector<FriBidiArabicProp> joining(text.size());
  fribidi_get_joining_types(shaped.data(), length, joining.data());
  fribidi_join_arabic(bidi.types.data(), length, bidi.levels.data(), joining.data());
  FriBidiFlags flags = FRIBIDI_FLAG_SHAPE_MIRRORING | FRIBIDI_FLAG_SHAPE_ARAB_PRES;
  // The two letters become one and U+FEFF, which has no width, so that the text keeps its length.
  if (face.Glyph(kLamAlef) != 0) flags |= FRIBIDI_FLAG_SHAPE_ARAB_LIGA;
  fribidi_shape(flags, bidi.levels.data(), length, joining.data(), shaped.data());
  for (size_t i = 0; i < text.size(); ++i)
    if (shaped[i] != text[i] && face.Glyph(shaped[i]) == 0 && face.Glyph(text[i]) != 0) shaped[i] = text[i];
  return shaped;
}

}  // namespace

CharacterPlacement PlaceText(const SizedFace& sized, std::u16string_view text, bool rightToLeft) {
  CharacterPlacement placed;
  const Characters characters(text);
  if (text.empty()) return placed;
  BidiLevels bidi(characters.text, rightToLeft);
  std::vector<FriBidiChar> shaped = JoinLetters(sized.face->Characters(), characters.text, bidi);

  const auto length = static_cast<FriBidiStrIndex>(shaped.size());
  std::vector<FriBidiStrIndex> from(shaped.size());
  std::iota(from.begin(), from.end(), 0);
  // Marks come before the letter that they belong to: they take no room, and their ink stands where they do.
  [[maybe_unused]] const FriBidiLevel highest =
      fribidi_reorder_line(0, bidi.types.data(), length, 0, rightToLeft ? FRIBIDI_PAR_RTL : FRIBIDI_PAR_LTR,
                           bidi.levels.data(), shaped.data(), from.data());

  placed.order.resize(text.size());
  placed.text.reserve(text.size());
  placed.advances.reserve(text.size());
  for (size_t i = 0; i < shaped.size(); ++i) {
    const uint32_t unit = characters.units[static_cast<size_t>(from[i])];
    const auto position = static_cast<uint32_t>(placed.text.size());
    AppendCodePoint(placed.text, shaped[i]);
    placed.advances.push_back(sized.Advance(shaped[i]));
    placed.order[unit] = position;
    if (placed.text.size() > position + 1) {
      placed.advances.push_back(0);
      placed.order[unit + 1] = position + 1;
    }
  }
  return placed;
}

}  // namespace vexa
