#include "formats/rtf/number_texts.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace vexa::rtf {
namespace {

constexpr std::string_view kListText = "listtext", kOldListText = "pntext";
constexpr std::string_view kParagraphEnds[] = {"par", "cell", "nestcell", "row"};

bool IsLetter(char c) {
  return c >= 'a' && c <= 'z';
}

}  // namespace

// The words \ls and \listtext stand in either order, and with \pard between them.
NumberTexts::NumberTexts(std::string_view file) {
  any_ = file.find(kListText) != file.npos || file.find(kOldListText) != file.npos;
  if (!any_ || file.find("\\ls") == file.npos) return;
  int list = 0;
  bool hasText = false;
  for (size_t at = file.find('\\'); at != file.npos; at = file.find('\\', at)) {
    const size_t start = ++at;
    while (at < file.size() && IsLetter(file[at])) ++at;
    const std::string_view word = file.substr(start, at - start);
    if (word.empty()) {
      ++at;  // an escaped backslash begins no word
    } else if (word == "ls") {
      std::from_chars(file.data() + at, file.data() + file.size(), list);
    } else if (word == kListText) {
      hasText = true;
    } else if (std::ranges::find(kParagraphEnds, word) != std::end(kParagraphEnds)) {
      if (std::exchange(hasText, false)) lists_.insert(list);
      list = 0;
    }
  }
}

}  // namespace vexa::rtf
