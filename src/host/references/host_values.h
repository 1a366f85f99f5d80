// Numbers that come from a host, checked before the model sees them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/runtime/error.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

// Throws unless it is one of the enumeration, whose last member is given.
template <class Enum>
Enum HostEnum(int32_t value, Enum last) {
  if (value < 0 || value > last) throw Error("The number is out of range");
  return static_cast<Enum>(value);
}

inline uint8_t HostAttrCode(int32_t code) {
  if (code < 1 || code > UINT8_MAX) throw Error("Unknown attribute code");
  return static_cast<uint8_t>(code);
}

// The index of an attribute word. Throws when the table has no such entry.
inline uint32_t HostAttrIndex(const TQXRTFProps& props, int32_t word) {
  const uint32_t index = CharAttrIndex(static_cast<uint32_t>(word));
  if (!props.Attributes().IsValidIndex(index)) throw Error("Unknown attribute index");
  return index;
}

// A paragraph holds no carriage return: lines of a text that goes into one are parted by its line break.
inline std::u16string WithLineBreaks(std::u16string_view text) {
  std::u16string lines;
  for (size_t i = 0; i < text.size(); ++i)
    if (text[i] != u'\r')
      lines += text[i];
    else if (i + 1 == text.size() || text[i + 1] != u'\n')
      lines += u'\n';
  return lines;
}

}  // namespace vexa
