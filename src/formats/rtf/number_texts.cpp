#include "formats/rtf/number_texts.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <utility>
#include <vector>

#include "formats/rtf/scanner.h"

namespace vexa::rtf {
namespace {

constexpr std::string_view kListText = "listtext", kOldListText = "pntext";
constexpr std::string_view kParagraphEnds[] = {"par", "cell", "nestcell", "row"};

bool IsLetter(char c) {
  return c >= 'a' && c <= 'z';
}

// Whether anything but blanks and tabs follows in the open group.
bool ShowsText(std::string_view group) {
  constexpr size_t kLongestLook = 4000;
  group = group.substr(0, kLongestLook);
  int depth = 0;
  for (size_t at = 0; at < group.size(); ++at) {
    const char c = group[at];
    if (c == '{') ++depth;
    if (c == '}' && depth-- == 0) return false;
    if (static_cast<uint8_t>(c) <= ' ' || c == '{' || c == '}') continue;
    if (c != '\\') return true;
    // A word: of these only characters are seen.
    const size_t start = ++at;
    while (at < group.size() && IsLetter(group[at])) ++at;
    const std::string_view word = group.substr(start, at - start);
    if (word.empty() || word == "u" || word == "bullet" || word == "endash" || word == "emdash") return true;
    while (at < group.size() && (group[at] == '-' || (group[at] >= '0' && group[at] <= '9'))) ++at;
    --at;
  }
  return group.size() == kLongestLook;
}

// Word processors may change the look between any two characters.
bool TextBeginsWith(std::string_view expected, std::string_view file) {
  constexpr int kMostTokens = 64;
  Scanner scanner(file, false);
  for (int tokens = 0; tokens < kMostTokens; ++tokens) {
    const Token token = scanner.Next();
    if (token.kind == Token::kEnd || token.kind == Token::kUnknownGroup) return false;
    if (token.kind != Token::kText) continue;
    const size_t length = std::min(token.bytes.size(), expected.size());
    if (token.bytes.substr(0, length) != expected.substr(0, length)) return false;
    expected.remove_prefix(length);
    if (expected.empty()) return true;
  }
  return false;
}

}  // namespace

// The words \ls and \listtext stand in either order, and with \pard between them.
NumberTexts::NumberTexts(std::string_view file) {
  if (file.find(kListText) == file.npos && file.find(kOldListText) == file.npos) return;
  std::vector<std::pair<int, size_t>> blanks;  // with their lists
  int list = 0;
  bool hasText = false;
  size_t blankAt = 0;
  for (size_t at = file.find('\\'); at != file.npos; at = file.find('\\', at)) {
    const size_t start = ++at;
    while (at < file.size() && IsLetter(file[at])) ++at;
    const std::string_view word = file.substr(start, at - start);
    // A backslash before a line end is \par too. One before another begins no word.
    const bool endsLine = word.empty() && at < file.size() && (file[at] == '\r' || file[at] == '\n');
    if (word.empty() && !endsLine) {
      ++at;
    } else if (word == "ls") {
      std::from_chars(file.data() + at, file.data() + file.size(), list);
    } else if (word == kListText || word == kOldListText) {
      if (ShowsText(file.substr(at)))
        any_ = hasText = true;
      else
        blankAt = at;
    } else if (endsLine || std::ranges::find(kParagraphEnds, word) != std::end(kParagraphEnds)) {
      if (hasText && list > 0) lists_.insert(list);
      if (blankAt != 0) blanks.emplace_back(list, blankAt);
      list = 0;
      hasText = false;
      blankAt = 0;
    }
  }
  for (const auto& [ofList, position] : blanks)
    if (!lists_.contains(ofList)) blanks_.insert(position);
}

bool HasReportGroups(std::string_view file) {
  constexpr std::string_view kGroupBegins = "<<#";
  constexpr size_t kLongestLook = 1000;
  for (size_t at = file.find('<'); at != file.npos; at = file.find('<', at + 1))
    if (TextBeginsWith(kGroupBegins, file.substr(at, kLongestLook))) return true;
  return false;
}

}  // namespace vexa::rtf
