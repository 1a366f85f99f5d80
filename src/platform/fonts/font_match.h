// From a request to a face: by name, by a substitute, by what this machine's rules say, by the kind of face;
// never to nothing.
#pragma once

#include <string>
#include <string_view>

#include "platform/fonts/face.h"

namespace vexa {

struct FontMatch {
  const Face* face = nullptr;
  // The family that was asked for when it or an equal one was found, else the one that replaces it.
  std::u16string name;
  bool simulatedBold = false, simulatedItalic = false;
  // The face stands for one whose average width was that of English text.
  bool averageOfText = false;
};

// Sizes and rotation do not matter here.
FontMatch MatchFont(const LogFont& request);

// "serif", "sans-serif" or "monospace": what replaces the family where nothing closer is installed.
std::string_view KindOfFamily(std::u16string_view name);

// Many ideographs look otherwise in Japan, Korea and Taiwan: the character set of those that a language has,
// as "ja" or "zh-TW". That of China for all others.
uint8_t CharsetOfIdeographs(std::u16string_view language);

}  // namespace vexa
