// Numbers as the bytes of stored records, low byte first, and the same bytes under their two types.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>

namespace vexa {

static_assert(std::endian::native == std::endian::little);

// The caller has checked that the bytes are there.
template <class Number>
Number ReadLittleEndian(std::string_view bytes, size_t offset = 0) {
  Number value;
  std::memcpy(&value, bytes.data() + offset, sizeof value);
  return value;
}

template <class Number>
void AppendLittleEndian(std::string& bytes, Number value) {
  bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

template <class Number>
void PatchLittleEndian(std::string& bytes, size_t offset, Number value) {
  bytes.replace(offset, sizeof value, reinterpret_cast<const char*>(&value), sizeof value);
}

inline std::span<const uint8_t> ByteSpan(std::string_view bytes) {
  return {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()};
}

inline std::string_view ByteText(std::span<const uint8_t> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

}  // namespace vexa
