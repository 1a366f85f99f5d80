// 8-bit texts in their code pages, and UTF-8.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

constexpr int kUtf8CodePage = 65001;

// The page of all 8-bit texts that name none: always 1252, never the process locale.
// The codes that 1252 leaves open map to themselves, so that every byte survives a round trip.
int SystemCodePage();

bool IsCodePageKnown(int codePage);  // 437, 850, 874, 932, 936, 949, 950, 1250 to 1258, 10000, 65001 and more
// An unknown page and invalid UTF-8 give an empty text.
std::u16string DecodeText(std::string_view bytes, int codePage);
// What the page lacks becomes "?", and *lost is set. Page 0 is the system's.
std::string EncodeText(std::u16string_view text, int codePage, bool* lost = nullptr);

std::u16string FromSystem(std::string_view bytes);
std::string ToSystem(std::u16string_view text, bool* lost = nullptr);

// Lenient: damaged bytes become U+FFFD, lone halves of pairs too.
std::u16string FromUtf8(std::string_view bytes);
std::string ToUtf8(std::u16string_view text);
bool IsValidUtf8(std::string_view bytes);
// Without its byte order mark. One in UTF-16 has become UTF-8, and lies in the storage.
std::string_view WithoutMark(std::string_view text, std::string& storage);

// The code page of a font's character set (0 ANSI, 2 symbol, 128 Japanese, 204 Russian and so on).
int CharsetToCodePageNumber(int charset);

}  // namespace vexa
