// UTF-8 in both directions.
#include "platform/text/ascii_runs.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr char16_t kReplacement = 0xFFFD;

// The bytes at the start of a text, at least one: a character, or the damaged ones that stand for one.
struct Sequence {
  int length;
  char32_t codePoint;
  bool valid;
};

Sequence ReadSequence(const char* bytes, const char* end) {
  auto first = static_cast<uint8_t>(*bytes);
  if (first < 0x80) return {1, first, true};
  if (first < 0xC2 || first > 0xF4) return {1, kReplacement, false};
  int length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
  // The second byte is bounded further, which keeps out forms that are too long, halves of pairs and what
  // lies beyond the last character.
  uint8_t low = first == 0xE0 ? 0xA0 : first == 0xF0 ? 0x90 : 0x80;
  uint8_t high = first == 0xED ? 0x9F : first == 0xF4 ? 0x8F : 0xBF;
  char32_t codePoint = first & (0x7F >> length);
  for (int i = 1; i < length; ++i) {
    if (bytes + i == end) return {i, kReplacement, false};
    auto next = static_cast<uint8_t>(bytes[i]);
    if (next < low || next > high) return {i, kReplacement, false};
    codePoint = codePoint << 6 | (next & 0x3F);
    low = 0x80;
    high = 0xBF;
  }
  return {length, codePoint, true};
}

// Enough for the whole text: halves of pairs are counted with three bytes each and need two.
size_t EncodedSize(std::u16string_view text) {
  size_t size = text.size();
  // In parts whose count fits into 16 bits, as wide as the units, so that many are looked at together.
  constexpr size_t kPart = 0x4000;
  for (size_t start = 0; start < text.size(); start += kPart) {
    uint16_t more = 0;
    for (char16_t c : text.substr(start, kPart))
      more = static_cast<uint16_t>(more + (c >= 0x80) + (c >= 0x800));
    size += more;
  }
  return size;
}

}  // namespace

std::u16string FromUtf8(std::string_view bytes) {
  std::u16string text(bytes.size(), u'\0');  // no byte gives more than one unit
  char16_t* out = text.data();
  const char* in = bytes.data();
  const char* end = in + bytes.size();
  while (in < end) {
    const char* stop = CopyAsciiBlocks(in, end, out);
    while (in < stop) {
      Sequence sequence = ReadSequence(in, end);
      in += sequence.length;
      if (sequence.codePoint < 0x10000) {
        *out++ = static_cast<char16_t>(sequence.codePoint);
      } else {
        *out++ = static_cast<char16_t>(0xD7C0 + (sequence.codePoint >> 10));
        *out++ = static_cast<char16_t>(0xDC00 + (sequence.codePoint & 0x3FF));
      }
    }
  }
  text.resize(size_t(out - text.data()));
  return text;
}

std::string_view WithoutMark(std::string_view text, std::string& storage) {
  if (text.starts_with("\xEF\xBB\xBF")) return text.substr(3);
  // Programs that hand over their own texts as they lie in memory write none.
  const auto isMarkup = [text](size_t letter, size_t zero) {
    return text.size() > 3 && (text[letter] == '<' || text[letter] == '{') && text[zero] == '\0' &&
           text[letter + 2] != '\0' && text[zero + 2] == '\0';
  };
  const bool hasMark = text.starts_with("\xFE\xFF") || text.starts_with("\xFF\xFE");
  const bool highByteFirst = hasMark ? text[0] == '\xFE' : isMarkup(1, 0);
  if (!hasMark && !highByteFirst && !isMarkup(0, 1)) return text;
  if (hasMark) text.remove_prefix(2);
  std::u16string units(text.size() / 2, u'\0');
  for (size_t i = 0; i < units.size(); ++i) {
    const uint8_t first = text[2 * i], second = text[2 * i + 1];
    units[i] = static_cast<char16_t>(highByteFirst ? first << 8 | second : second << 8 | first);
  }
  return storage = ToUtf8(units);
}

bool IsValidUtf8(std::string_view bytes) {
  const char* in = bytes.data();
  const char* end = in + bytes.size();
  while (in < end) {
    if (size_t(end - in) >= kAsciiBlock && IsAsciiBlock(in)) {
      in += kAsciiBlock;
      continue;
    }
    Sequence sequence = ReadSequence(in, end);
    if (!sequence.valid) return false;
    in += sequence.length;
  }
  return true;
}

std::string ToUtf8(std::u16string_view text) {
  std::string bytes(EncodedSize(text), '\0');
  char* out = bytes.data();
  auto put = [&out](char32_t value) { *out++ = static_cast<char>(value); };
  const char16_t* in = text.data();
  const char16_t* end = in + text.size();
  while (in < end) {
    const char16_t* stop = CopyAsciiBlocks(in, end, out);
    while (in < stop) {
      char32_t c = *in++;
      if (c < 0x80) {
        put(c);
      } else if (c < 0x800) {
        put(0xC0 | c >> 6);
        put(0x80 | (c & 0x3F));
      } else if (IsHighSurrogate(static_cast<char16_t>(c)) && in < end && IsLowSurrogate(*in)) {
        c = 0x10000 + ((c - 0xD800) << 10) + (char32_t(*in++) - 0xDC00);
        put(0xF0 | c >> 18);
        put(0x80 | (c >> 12 & 0x3F));
        put(0x80 | (c >> 6 & 0x3F));
        put(0x80 | (c & 0x3F));
      } else {
        if (c >= 0xD800 && c < 0xE000) c = kReplacement;
        put(0xE0 | c >> 12);
        put(0x80 | (c >> 6 & 0x3F));
        put(0x80 | (c & 0x3F));
      }
    }
  }
  bytes.resize(size_t(out - bytes.data()));
  return bytes;
}

}  // namespace vexa
