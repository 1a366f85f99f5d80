// Bytes written as pairs of hexadecimal digits, as documents hold pictures and objects.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "platform/files/stream.h"

namespace vexa {

// -1 for what is no digit.
constexpr int QXHexDigit(char16_t c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

// Fills the target until it is full, the digits end, or a pair is none. Answers how many bytes it got.
size_t QXHexToBinary(std::string_view digits, std::span<uint8_t> target);

// Puts the bytes in place of their digits and goes to the start. An odd last digit is ignored; false when
// something else than digits ended the bytes early.
bool QXHexStreamToBinary(TMemoryStream& stream);

}  // namespace vexa
