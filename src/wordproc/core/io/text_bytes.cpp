#include "wordproc/core/io/text_bytes.h"

#include <algorithm>

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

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

}  // namespace

std::string BytesForReader(std::u16string_view text) {
  if (text.starts_with(u"{\\rtf")) return RtfBytes(text);
  const bool ascii = std::ranges::all_of(text, [](char16_t c) { return c < 0x80; });
  return (ascii || text.starts_with(u'\uFEFF') ? "" : "\xEF\xBB\xBF") + ToUtf8(text);
}

std::string BytesForTextFile(std::u16string_view text) {
  bool lost = false;
  std::string bytes = ToSystem(text, &lost);
  return lost ? "\xEF\xBB\xBF" + ToUtf8(text) : bytes;
}

}  // namespace vexa
