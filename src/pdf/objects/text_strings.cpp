#include "pdf/objects/text_strings.h"

#include <array>
#include <cmath>
#include <cstdio>

#include "platform/fonts/log_font.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

bool NeedsEscapeInName(unsigned char c) {
  return c <= ' ' || c >= 127 || std::string_view("#()<>[]{}/%\\").find(char(c)) != std::string_view::npos;
}

std::string FormatDate(DateTime date) {
  DateFields f = SplitDate(date);
  std::array<char, 64> text;
  int length = std::snprintf(text.data(), text.size(), "D:%d%.2d%.2d%.2d%.2d%.2d", f.year, f.month, f.day,
                             f.hour, f.minute, f.second);
  return {text.data(), static_cast<size_t>(length)};
}

}  // namespace

char EscapeLetter(char c) {
  switch (c) {
    case '(':
    case ')':
    case '\\': return c;
    case '\r': return 'r';
    case '\n': return 'n';
    case '\t': return 't';
    case '\b': return 'b';
    default: return 0;
  }
}

void AppendOctalEscape(std::string& out, char c) {
  auto byte = static_cast<unsigned char>(c);
  const char octal[] = {'\\', static_cast<char>('0' + byte / 64), static_cast<char>('0' + byte / 8 % 8),
                        static_cast<char>('0' + byte % 8)};
  out.append(octal, 4);
}

std::string CleanString(std::string_view text) {
  std::string out;
  out.reserve(text.size() + text.size() / 8);
  for (char c : text) {
    auto byte = static_cast<unsigned char>(c);
    if (char letter = EscapeLetter(c)) {
      out += '\\';
      out += letter;
    } else if (byte < 32 || byte > 127) {
      AppendOctalEscape(out, c);
    } else {
      out += c;
    }
  }
  return out;
}

std::string CleanString(std::u16string_view text) {
  return CleanString(ToSystem(text));
}

std::string CleanStringW(std::string_view utf16Bytes) {
  std::string out;
  out.reserve(utf16Bytes.size() + utf16Bytes.size() / 8);
  for (char c : utf16Bytes) {
    char letter = c == '\t' || c == '\b' ? 0 : EscapeLetter(c);
    if (letter) out += '\\';
    out += letter ? letter : c;
  }
  return out;
}

std::string CleanPChar(std::string_view text, bool isUnicode) {
  text = text.substr(0, text.find('\0'));
  if (!isUnicode) return CleanString(text);
  std::string bytes;
  for (char16_t c : FromUtf8(text)) {
    bytes += static_cast<char>(c);
    bytes += static_cast<char>(c >> 8);
  }
  return CleanStringW(bytes);
}

std::string PDFFloatFixed3(double value) {
  // Seven digits, as everywhere; a size that would lose digits in front of the point gets more.
  return FormatFixed(value, 3, std::fabs(value) < 9999999.5 ? 7 : 15);
}

std::string PDFFloatToStr(double value) {
  constexpr double kExactIntegers = 9007199254740992;  // 2^53
  if (std::trunc(value) == value && std::fabs(value) <= kExactIntegers)
    return IntToStr(static_cast<int64_t>(value));
  return PDFFloatFixed3(value);
}

int HexDigitOf(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  const char lower = static_cast<char>(c | 0x20);
  return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

void AppendHex(std::string& out, std::string_view bytes) {
  constexpr char kDigits[] = "0123456789abcdef";
  size_t start = out.size();
  out.resize(start + bytes.size() * 2);
  char* target = out.data() + start;
  for (unsigned char byte : bytes) {
    *target++ = kDigits[byte >> 4];
    *target++ = kDigits[byte & 15];
  }
}

std::string BinToHexString(std::string_view bytes) {
  std::string out = "<";
  AppendHex(out, bytes);
  return out += '>';
}

std::string PDFDateString(DateTime date) {
  return FormatDate(date);
}

std::string PDFDateStringUtc(DateTime localDate) {
  return FormatDate(ToUtc(localDate)) + "Z";
}

std::string UTF16BEBytes(std::u16string_view text) {
  std::string bytes;
  bytes.reserve(text.size() * 2);
  for (char16_t c : text) {
    bytes += static_cast<char>(c >> 8);
    bytes += static_cast<char>(c);
  }
  return bytes;
}

std::string UTF16BEString(std::u16string_view text) {
  return text.empty() ? std::string() : "\xFE\xFF" + UTF16BEBytes(text);
}

std::string MakeNamePDFConform(std::u16string_view name) {
  return NameWithHexEscapes(ToSystem(name));
}

std::string NameWithHexEscapes(std::string_view text) {
  std::string name;
  for (char c : text) {
    auto byte = static_cast<unsigned char>(c);
    if (byte == 0) continue;  // no name can hold it
    if (NeedsEscapeInName(byte)) {
      name += '#';
      name += IntToHex(byte, 2);
    } else {
      name += c;
    }
  }
  return name;
}

int32_t CharsetToCodePage(int32_t charset) {
  constexpr int32_t kMacintosh = 77, kLastCharset = 256;
  const bool hasOwnPage = charset >= 0 && charset <= kLastCharset && charset != kMacintosh;
  return hasOwnPage ? CharsetToCodePageNumber(charset) : 1252;
}

}  // namespace vexa
