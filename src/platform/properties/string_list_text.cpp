// String lists as one text: lines of a file, and items between commas.
#include <utility>

#include "platform/files/files.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/blanks.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

constexpr char16_t kQuote = u'"';

std::u16string DecodeFile(std::string_view bytes) {
  if (bytes.starts_with("\xEF\xBB\xBF")) return FromUtf8(bytes.substr(3));
  bool lowFirst = bytes.starts_with("\xFF\xFE");
  if (!lowFirst && !bytes.starts_with("\xFE\xFF")) return FromSystem(bytes);
  std::u16string text;
  text.reserve(bytes.size() / 2);
  for (size_t i = 2; i + 1 < bytes.size(); i += 2) {
    auto first = static_cast<uint8_t>(bytes[i]), second = static_cast<uint8_t>(bytes[i + 1]);
    text += static_cast<char16_t>(lowFirst ? first | second << 8 : first << 8 | second);
  }
  return text;
}

// The item in quotes at the start of the text, which moves behind it. Without a closing quote it is the rest.
std::u16string TakeQuoted(std::u16string_view& text) {
  std::u16string item;
  text.remove_prefix(1);
  while (!text.empty()) {
    size_t quote = text.find(kQuote);
    item.append(text.substr(0, quote));
    text.remove_prefix(quote == text.npos ? text.size() : quote + 1);
    if (!text.starts_with(kQuote)) break;
    item += kQuote;
    text.remove_prefix(1);
  }
  return item;
}

}  // namespace

std::u16string TStringList::Text() const {
  size_t size = 0;
  for (const Entry& line : lines_) size += line.text.size() + 2;
  std::u16string text;
  text.reserve(size);
  for (const Entry& line : lines_) text.append(line.text).append(u"\r\n");
  return text;
}

void TStringList::SetText(std::u16string_view text) {
  const std::vector<Entry> old = std::exchange(lines_, {});  // the text may stand in one of them
  while (!text.empty()) {
    size_t end = text.find_first_of(u"\r\n");
    lines_.push_back({std::u16string(text.substr(0, end))});
    if (end == text.npos) break;
    text.remove_prefix(end + (text.substr(end).starts_with(u"\r\n") ? 2 : 1));
  }
  Arrange();
}

std::u16string TStringList::DelimitedText(char16_t delimiter) const {
  // One empty line is told from no line by its quotes.
  if (lines_.size() == 1 && lines_[0].text.empty()) return u"\"\"";
  std::u16string text;
  for (const Entry& line : lines_) {
    if (&line != &lines_.front()) text += delimiter;
    bool plain = true;
    for (char16_t c : line.text) plain = plain && !IsBlank(c) && c != kQuote && c != delimiter;
    if (plain) {
      text += line.text;
      continue;
    }
    text += kQuote;
    for (char16_t c : line.text) text.append(c == kQuote ? 2 : 1, c);
    text += kQuote;
  }
  return text;
}

void TStringList::SetDelimitedText(std::u16string_view text, char16_t delimiter) {
  auto skipBlanks = [&text] {
    while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
  };
  const std::vector<Entry> old = std::exchange(lines_, {});  // the text may stand in one of them
  skipBlanks();
  while (!text.empty()) {
    if (text.front() == kQuote) {
      lines_.push_back({TakeQuoted(text)});
    } else {
      size_t end = 0;
      while (end < text.size() && !IsBlank(text[end]) && text[end] != delimiter) ++end;
      lines_.push_back({std::u16string(text.substr(0, end))});
      text.remove_prefix(end);
    }
    skipBlanks();
    if (text.empty() || text.front() != delimiter) continue;
    text.remove_prefix(1);
    if (text.empty()) lines_.push_back({});
    skipBlanks();
  }
  Arrange();
}

std::u16string TStringList::CommaText() const {
  return DelimitedText(u',');
}
void TStringList::SetCommaText(std::u16string_view text) {
  SetDelimitedText(text, u',');
}

void TStringList::LoadFromFile(std::u16string_view path) {
  SetText(DecodeFile(ReadWholeFile(path)));
}

}  // namespace vexa
