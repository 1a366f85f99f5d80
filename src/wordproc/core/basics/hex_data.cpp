#include "wordproc/core/basics/hex_data.h"

namespace vexa {
namespace {

// Digits may lie where the bytes go: a byte is written when its pair and all before it are read.
size_t Decode(const char* digits, size_t pairs, uint8_t* target) {
  for (size_t i = 0; i < pairs; ++i) {
    const int high = QXHexDigit(static_cast<uint8_t>(digits[2 * i]));
    const int low = QXHexDigit(static_cast<uint8_t>(digits[2 * i + 1]));
    if (high < 0 || low < 0) return i;
    target[i] = static_cast<uint8_t>(high << 4 | low);
  }
  return pairs;
}

}  // namespace

size_t QXHexToBinary(std::string_view digits, std::span<uint8_t> target) {
  return Decode(digits.data(), std::min(digits.size() / 2, target.size()), target.data());
}

bool QXHexStreamToBinary(TMemoryStream& stream) {
  const size_t pairs = stream.Bytes().size() / 2;
  if (pairs == 0) return true;
  const size_t bytes = Decode(stream.Bytes().data(), pairs, stream.Memory());
  stream.SetSize(static_cast<int64_t>(bytes));
  stream.SetPosition(0);
  return bytes == pairs;
}

}  // namespace vexa
