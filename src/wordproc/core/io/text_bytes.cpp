/*
 * Converts UTF-16 text into the bytes that readers and text files take, and the bytes of writers
 * back into text. RTF gets numeric escapes outside the raw data of its pictures, while other text
 * becomes UTF-8 or stays UTF-16 as its format asks. FormatForText and TextOfWriter belong
 * together: the bytes have to be read under the format that the former answered.
 */
#include "wordproc/core/io/text_bytes.h"

#include <algorithm>
#include <cstring>

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

struct RawData {
  size_t start = 0, size = 0;
};

constexpr bool IsWordLetter(char16_t c) {
  return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z');
}

// The next data of a picture that is no text, behind "\bin12 ": just what the scanner of RTF takes for it.
RawData NextRawData(std::u16string_view rtf, size_t at) {
  constexpr int kMostDigits = 9;
  const auto next = [&] { return at < rtf.size() ? rtf[at] : u'\0'; };
  while ((at = rtf.find(u'\\', at)) != rtf.npos) {
    const size_t word = ++at;
    while (IsWordLetter(next())) ++at;
    // Passes an escaped backslash as a whole, so that its second half does not begin a word.
    if (at == word && next() == u'\\') ++at;
    if (!SameText(rtf.substr(word, at - word), u"bin")) continue;
    bool negative = false;
    for (; next() == u'-'; ++at) negative = !negative;
    // Only the first nine digits count, which keeps the number in range; further ones are passed
    // and ignored.
    size_t size = 0;
    for (int digits = 0; next() >= u'0' && next() <= u'9'; ++at, ++digits)
      if (digits < kMostDigits) size = size * 10 + (next() - u'0');
    // One blank ends the number and is no data: for "\bin3 abc" the data starts at "a" and has 3
    // characters.
    if (next() > 0 && next() <= u' ' && next() != u'\t') ++at;
    if (!negative) return {at, std::min(size, rtf.size() - at)};
  }
  return {rtf.size(), 0};
}

constexpr std::u16string_view kUtf16Format = u"UNICODE";

// The name of a format without its options.
std::u16string_view NameIn(std::u16string_view format) {
  return format.substr(0, format.find_first_of(u"-,"));
}

}  // namespace

std::string RtfBytes(std::u16string_view text, RtfEscapes escapes) {
  bool lost = escapes == RtfEscapes::BeyondAscii;
  if (std::string bytes = lost ? "" : ToSystem(text, &lost); !lost) return bytes;
  std::string bytes;
  for (size_t at = 0; at < text.size();) {
    const RawData data = NextRawData(text, at);
    for (const char16_t& c : text.substr(at, data.start - at)) {
      lost = c >= 0x80 && escapes == RtfEscapes::BeyondAscii;
      const std::string encoded = lost ? "" : ToSystem({&c, 1}, &lost);
      bytes += lost ? "{\\uc0\\u" + IntToStr(static_cast<int16_t>(c)) + "}" : encoded;
    }
    // Each character is a byte, which the text may spell by the system code page.
    for (const char16_t& c : text.substr(data.start, data.size))
      bytes += c <= 0xFF ? std::string(1, static_cast<char>(c)) : ToSystem({&c, 1});
    at = data.start + data.size;
  }
  return bytes;
}

bool IsUtf16Format(std::u16string_view format) {
  return SameText(NameIn(format), kUtf16Format) || SameText(NameIn(format), u"UNI");
}

std::string BytesForReader(std::u16string_view text) {
  // Empty text or mere line ends give npos here, with which substr would throw.
  const size_t start = std::min(text.find_first_not_of(u"\r\n"), text.size());
  if (text.substr(start).starts_with(u"{\\rtf")) return RtfBytes(text, RtfEscapes::BeyondSystem);
  const bool ascii = std::ranges::all_of(text, [](char16_t c) { return c < 0x80; });
  // A leading U+FEFF becomes the bytes EF BB BF by itself, so no second mark is put before it.
  return (ascii || text.starts_with(u'\uFEFF') ? "" : "\xEF\xBB\xBF") + ToUtf8(text);
}

std::string BytesForReader(std::u16string_view text, std::u16string_view format) {
  if (SameText(NameIn(format), u"RTF")) return RtfBytes(text, RtfEscapes::BeyondSystem);
  if (!IsUtf16Format(format)) return BytesForReader(text);
  return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}

std::u16string FormatForText(std::u16string_view format) {
  const std::u16string_view name = NameIn(format);
  const bool plain = SameText(name, u"ANSI") || SameText(name, u"TXT");
  return std::u16string(plain ? kUtf16Format : format);
}

std::u16string TextOfWriter(std::string_view bytes, std::u16string_view format) {
  if (!IsUtf16Format(format)) return FromSystem(bytes);
  // An odd last byte is left out: 5 bytes give 2 units. They are copied, as the bytes need not be
  // aligned for 16-bit units.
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
