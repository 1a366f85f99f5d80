// Texts to paint, and what a PDF holds of them.
#pragma once

#include <iterator>
#include <regex>
#include <string>
#include <string_view>

#include "support/engines.h"
#include "support/painting.h"
#include "support/pdf_readers.h"
#include "support/rtf.h"

namespace vexa::test {

struct LaidOut : TestEngine {
  explicit LaidOut(std::string_view rtf) : TestEngine(LoadRtf(rtf)) { Layout(); }
};

inline std::string Repeated(std::string_view text, int times) {
  std::string all;
  while (times--) all += text;
  return all;
}

// The objects of a PDF and its content streams as readable text.
inline std::string Unpacked(std::string_view pdf) {
  const TestFolder folder;
  WriteFile(folder.Path("a.pdf"), pdf);
  return RunCommand("qpdf --qdf --object-streams=disable " + folder.Path("a.pdf") + " -").output;
}

inline int Count(const std::string& text, const char* pattern) {
  const std::regex wanted(pattern);
  return static_cast<int>(std::distance(std::sregex_iterator(text.begin(), text.end(), wanted), {}));
}

}  // namespace vexa::test
