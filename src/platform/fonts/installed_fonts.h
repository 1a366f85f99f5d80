// The outline fonts that fontconfig knows on this machine, read once. Everything here may be used by any
// thread.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vexa {

struct InstalledFace {
  std::string file;
  uint32_t index = 0;  // in a collection
  std::u16string family;
  int32_t weight = 400;
  int32_t width = 100;  // percent; below it is condensed
  bool italic = false;
  int32_t version = 0;               // greater is newer
  bool trueType = false;             // outlines of that kind, else CFF
  const void* characters = nullptr;  // fontconfig's set

  bool Has(char32_t character) const;
};

using InstalledFaces = std::vector<const InstalledFace*>;

const std::vector<InstalledFace>& AllInstalledFaces();
// By family name, by full name ("DejaVu Sans Bold") and by PostScript name; letter case does not matter.
const InstalledFaces& FacesNamed(std::u16string_view name);
// The faces that suit a text best, whatever its family: common families first, and of the many fonts for
// ideographs the one whose forms the language uses ("ja", "zh-cn").
const InstalledFaces& FacesByPreference(std::string_view language = "en");
// The face whose glyphs are coloured pictures, as emoji have them. It is none of the above, and has no
// character where no such font is installed.
const InstalledFace& PictureFace();

enum class GenericFamily { Unknown, Serif, Sans, Monospaced };
struct FamilyAdvice {
  std::u16string family;  // an installed one that is known to be equal, or empty
  GenericFamily generic = GenericFamily::Unknown;
};
// What the rules of this machine, or else its name, say about a family that is not installed.
FamilyAdvice AskAboutFamily(std::u16string_view name);

}  // namespace vexa
