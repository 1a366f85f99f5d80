// Bytes in the shape of texts.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace vexa {

// Streams hold their data as characters; pictures and records hold bytes.
inline std::span<const uint8_t> DataBytes(std::string_view data) {
  return {reinterpret_cast<const uint8_t*>(data.data()), data.size()};
}
inline std::string_view DataChars(std::span<const uint8_t> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Hosts hand UTF-8 over in wide texts, one byte a character. A text that cannot be meant that way stays as it
// is.
std::u16string TextOfUtf8Bytes(std::u16string_view bytes);

}  // namespace vexa
