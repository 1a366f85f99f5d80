#include <algorithm>

#include "platform/fonts/font.h"
#include "platform/fonts/font_match.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

FontStyle StyleOf(const InstalledFace& face, std::u16string_view family) {
  return {std::u16string(family), face.style, face.weight, face.italic, face.trueType};
}

std::vector<FontStyle> StylesOf(std::u16string_view family, std::u16string_view answer) {
  std::vector<FontStyle> styles;
  for (const InstalledFace* face : FacesNamed(family)) styles.push_back(StyleOf(*face, answer));
  return styles;
}

}  // namespace

// Installed fonts are read once, so only the first call takes time.
std::vector<FontStyle> EnumerateFonts(std::u16string_view family) {
  if (family.empty()) {
    std::vector<FontStyle> styles;
    for (const InstalledFace& face : AllInstalledFaces()) styles.push_back(StyleOf(face, face.family));
    std::stable_sort(styles.begin(), styles.end(), [](const FontStyle& a, const FontStyle& b) {
      return FoldAscii(a.family) < FoldAscii(b.family);
    });
    return styles;
  }
  std::vector<FontStyle> styles = StylesOf(family, family);
  if (!styles.empty()) return styles;
  // Of a family that another one replaces people want to know whether its texts can be bold.
  LogFont request;
  request.SetFaceName(family);
  const FontMatch match = MatchFont(request);
  if (match.installed) return StylesOf(match.installed->family, match.name);
  if (match.face->Format() == OutlineFormat::None) return {};
  return {{match.name, u"Regular", match.weight, false, match.face->Format() == OutlineFormat::TrueType}};
}

std::u16string FamilyForCharacter(char32_t character) {
  for (const InstalledFace* face : FacesByPreference())
    if (face->Has(character)) return face->family;
  return {};
}

}  // namespace vexa
