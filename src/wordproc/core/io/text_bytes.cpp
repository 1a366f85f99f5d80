#include "wordproc/core/io/text_bytes.h"

#include <algorithm>
#include <cstring>

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

std::string RtfBytes(std::u16string_view text) {
  bool lost = false;
  std::string bytes = ToSystem(text, &lost);
  if (!lost) return bytes;
  bytes.clear();
  for (const char16_t& c : text) {
    lost = false;
    const std::string encoded = ToSystem({&c, 1}, &lost);
    bytes += lost ? "{\\uc0\\u" + IntToStr(static_cast<int16_t>(c)) + "}" : encoded;
  }
  return bytes;
}

constexpr std::u16string_view kUtf16Format = u"UNICODE";

// The name of a format without its options.
std::u16string_view NameIn(std::u16string_view format) {
  return format.substr(0, format.find_first_of(u"-,"));
}

}  // namespace

bool IsUtf16Format(std::u16string_view format) {
  return SameText(NameIn(format), kUtf16Format) || SameText(NameIn(format), u"UNI");
}

std::string BytesForReader(std::u16string_view text) {
  const size_t start = std::min(text.find_first_not_of(u"\r\n"), text.size());
  if (text.substr(start).starts_with(u"{\\rtf")) return RtfBytes(text);
  const bool ascii = std::ranges::all_of(text, [](char16_t c) { return c < 0x80; });
  return (ascii || text.starts_with(u'\uFEFF') ? "" : "\xEF\xBB\xBF") + ToUtf8(text);
}

std::string BytesForReader(std::u16string_view text, std::u16string_view format) {
  if (SameText(NameIn(format), u"RTF")) return RtfBytes(text);
  if (!IsUtf16Format(format)) return BytesForReader(text);
  return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}

std::u16string_view FormatOfText(std::u16string_view text, std::u16string_view format) {
  const bool isOpen = format.empty() || SameText(format, u"AUTO");
  return isOpen && text.starts_with(u' ') ? u"ANSI" : format;
}

std::u16string FormatForText(std::u16string_view format) {
  const std::u16string_view name = NameIn(format);
  const bool plain = SameText(name, u"ANSI") || SameText(name, u"TXT");
  return std::u16string(plain ? kUtf16Format : format);
}

std::u16string TextOfWriter(std::string_view bytes, std::u16string_view format) {
  if (!IsUtf16Format(format)) return FromSystem(bytes);
  std::u16string text(bytes.size() / sizeof(char16_t), u'\0');
  std::memcpy(text.data(), bytes.data(), text.size() * sizeof(char16_t));
  return text;
}

std::string BytesForTextFile(std::u16string_view text) {
  bool lost = false;
  std::string bytes = ToSystem(text, &lost);
  return lost ? "\xEF\xBB\xBF" + ToUtf8(text) : bytes;
}

}  // namespace vexa
