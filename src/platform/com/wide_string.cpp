/*
 * Keeps each text in a single malloc block and hands out the address just behind its header, so
 * FreeWide and WideView must get only addresses that came from AllocateWide, or null.
 */
#include "platform/com/wide_string.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <new>

namespace vexa {
namespace {

// Keeps the units aligned as the memory itself is; the length stands at the end of this space.
constexpr size_t kHeader = 8;

}  // namespace

char16_t* AllocateWide(std::u16string_view text) {
  if (text.empty()) return nullptr;
  size_t size = text.size() * sizeof(char16_t);
  // Keeps the byte length within a signed 32-bit number, and so within the field.
  if (size > std::numeric_limits<int32_t>::max()) throw std::bad_alloc();
  auto* block = static_cast<char*>(std::malloc(kHeader + size + sizeof(char16_t)));
  if (!block) throw std::bad_alloc();
  auto length = static_cast<uint32_t>(size);
  std::memcpy(block + kHeader - sizeof length, &length, sizeof length);
  auto* units = reinterpret_cast<char16_t*>(block + kHeader);
  std::memcpy(units, text.data(), size);
  units[text.size()] = 0;
  return units;
}

void FreeWide(char16_t* text) {
  if (text) std::free(reinterpret_cast<char*>(text) - kHeader);
}

std::u16string_view WideView(const char16_t* text) {
  if (!text) return {};
  uint32_t length;
  // The length is read, not searched for, so zero units inside a text survive.
  std::memcpy(&length, reinterpret_cast<const char*>(text) - sizeof length, sizeof length);
  return {text, length / sizeof(char16_t)};
}

}  // namespace vexa
