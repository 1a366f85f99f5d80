// (Miller \(Berlin\)\r)    brackets in pairs or escaped, bytes as letters or as three octal digits
// <feff004d0069>           two digits a byte
#include "pdf/objects/dictionary_strings.h"

#include <utility>

#include "pdf/objects/pdf_file.h"
#include "pdf/objects/text_strings.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

bool IsOctal(char c) {
  return c >= '0' && c <= '7';
}

// What an escape stands for; at is behind its backslash, and then behind all of it.
void AppendEscaped(std::string& bytes, std::string_view text, size_t& at) {
  constexpr std::string_view kLetters = "nrtbf", kCodes = "\n\r\t\b\f";
  if (at >= text.size()) return;
  if (IsOctal(text[at])) {
    int code = 0;
    for (size_t end = std::min(at + 3, text.size()); at < end && IsOctal(text[at]); ++at)
      code = code * 8 + (text[at] - '0');
    bytes += static_cast<char>(code);
    return;
  }
  if (text[at] == '\r' || text[at] == '\n') {  // the string goes on in the next line
    at += text.substr(at).starts_with("\r\n") ? 2 : 1;
    return;
  }
  char c = text[at++];
  size_t letter = kLetters.find(c);
  bytes += letter == kLetters.npos ? c : kCodes[letter];
}

TQXDictionaryString ReadLiteral(std::string_view text, size_t start) {
  TQXDictionaryString result{start, text.size(), {}};
  int depth = 1;
  for (size_t at = start + 1; at < text.size();) {
    char c = text[at++];
    if (c == '\\') {
      AppendEscaped(result.bytes, text, at);
      continue;
    }
    if (c == '(') ++depth;
    if (c == ')' && --depth == 0) {
      result.end = at;
      break;
    }
    result.bytes += c;
  }
  return result;
}

TQXDictionaryString ReadHex(std::string_view text, size_t start) {
  TQXDictionaryString result{start, std::min(text.find('>', start), text.size() - 1) + 1, {}};
  int digits = 0, code = 0;
  auto add = [&](int value) {
    code = code * 16 + value;
    if (++digits % 2 == 0) result.bytes += static_cast<char>(std::exchange(code, 0));
  };
  for (char c : text.substr(start, result.end - start))
    if (const int value = HexDigitOf(c); value >= 0) add(value);
  if (digits % 2 != 0) add(0);
  return result;
}

}  // namespace

std::u16string TQXDictionaryString::Text() const {
  if (!bytes.starts_with("\xFE\xFF")) return FromSystem(bytes);
  std::u16string text;
  for (size_t i = 2; i + 1 < bytes.size(); i += 2)
    text += static_cast<char16_t>(static_cast<uint8_t>(bytes[i]) << 8 | static_cast<uint8_t>(bytes[i + 1]));
  return text;
}

std::optional<TQXDictionaryString> FindString(std::string_view dictionary, size_t from) {
  for (size_t at = from; at < dictionary.size(); ++at) {
    if (dictionary[at] == '(') return ReadLiteral(dictionary, at);
    if (dictionary[at] != '<') continue;
    if (!dictionary.substr(at).starts_with("<<")) return ReadHex(dictionary, at);
    ++at;
  }
  return std::nullopt;
}

std::optional<TQXDictionaryString> StringOfKey(std::string_view dictionary, std::string_view key) {
  size_t from = 0;
  while (auto found = FindString(dictionary, from)) {
    std::string_view before = dictionary.substr(from, found->start - from);
    before = before.substr(0, before.find_last_not_of(" \r\n\t") + 1);
    if (before.ends_with(key)) return found;
    from = found->end;
  }
  return std::nullopt;
}

int32_t NumberOfKey(std::string_view dictionary, std::string_view key) {
  for (size_t from = 0; (from = dictionary.find(key, from)) != dictionary.npos;) {
    from += key.size();
    size_t end = std::min(dictionary.find_first_not_of("0123456789", from + 1), dictionary.size());
    std::string_view number = dictionary.substr(from, end - from);
    if (number.starts_with(' ')) return StrToIntDef(number.substr(1), 0);
  }
  return 0;
}

std::string EncipherStrings(TQXCustomPDFType& owner, std::string_view dictionary) {
  if (!owner.Owner->FEncryptInfo) return std::string(dictionary);
  std::string result;
  size_t from = 0;
  while (auto found = FindString(dictionary, from)) {
    result += dictionary.substr(from, found->start - from);
    result += BinToHexString(owner.EncryptStr(found->bytes));
    from = found->end;
  }
  return result += dictionary.substr(from);
}

}  // namespace vexa
