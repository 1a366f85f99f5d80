// The fields between the semicolons of the text forms of bands and their variables.
#pragma once

#include <string>
#include <string_view>

#include "platform/runtime/blanks.h"
#include "wordproc/core/basics/hex_data.h"

namespace vexa {

inline std::u16string BandHexField(std::string_view bytes) {
  constexpr char16_t kDigits[] = u"0123456789ABCDEF";
  std::u16string field;
  for (const unsigned char byte : bytes) field += {kDigits[byte >> 4], kDigits[byte & 15]};
  return field;
}

// Fields behind the end are empty.
class BandFieldReader {
 public:
  explicit BandFieldReader(std::u16string_view text) : rest_(text) {}

  bool AtEnd() const { return Trim(rest_).empty(); }

  int Decimal() {
    uint32_t value = 0;
    bool negative = false;
    for (const char16_t c : Next()) {
      if (c >= u'0' && c <= u'9') value = value * 10 + (c - u'0');
      if (c == u'-') negative = !negative;
    }
    return static_cast<int>(negative ? 0 - value : value);
  }

  // What is no digit repeats the digit before it.
  std::string Bytes() {
    const std::u16string_view field = Next();
    std::string bytes;
    int digit = 0;
    const auto digitAt = [&](size_t at) {
      return digit = QXHexDigit(field[at]) < 0 ? digit : QXHexDigit(field[at]);
    };
    for (size_t at = 0; at + 1 < field.size(); at += 2) {
      const int high = digitAt(at);
      bytes += static_cast<char>(high << 4 | digitAt(at + 1));
    }
    return bytes;
  }

 private:
  std::u16string_view Next() {
    const auto split = SplitNameValue(rest_, u';');
    rest_ = split.value;
    return split.name;
  }

  std::u16string_view rest_;
};

}  // namespace vexa
