// The bytes of one record, or of any block from outside. Reading outside gives zeros and is remembered in
// Bad.
#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>

#include "platform/runtime/types.h"

namespace vexa {

class RecordView {
 public:
  RecordView() = default;
  explicit RecordView(std::span<const uint8_t> bytes) : bytes_(bytes) {}

  size_t Size() const { return bytes_.size(); }
  std::span<const uint8_t> Bytes() const { return bytes_; }
  uint32_t Type() const { return U32(0); }
  bool Bad() const { return bad_; }

  template <class T>
  T At(uint64_t offset) const {
    static_assert(std::is_trivially_copyable_v<T>);
    T value{};
    if (offset > bytes_.size() || bytes_.size() - offset < sizeof(T))
      bad_ = true;
    else
      std::memcpy(&value, bytes_.data() + offset, sizeof(T));
    return value;
  }
  uint8_t U8(uint64_t offset) const { return At<uint8_t>(offset); }
  uint16_t U16(uint64_t offset) const { return At<uint16_t>(offset); }
  int16_t I16(uint64_t offset) const { return At<int16_t>(offset); }
  uint32_t U32(uint64_t offset) const { return At<uint32_t>(offset); }
  int32_t I32(uint64_t offset) const { return At<int32_t>(offset); }
  float F32(uint64_t offset) const { return At<float>(offset); }
  TQXPoint Point(uint64_t offset) const { return {I32(offset), I32(offset + 4)}; }
  TQXPoint Point16(uint64_t offset) const { return {I16(offset), I16(offset + 2)}; }
  TQXRect Rect(uint64_t offset) const {
    return {I32(offset), I32(offset + 4), I32(offset + 8), I32(offset + 12)};
  }

  // count elements of elementSize bytes from offset lie inside; the product is formed in 64 bits.
  bool Holds(uint64_t offset, uint64_t count, uint64_t elementSize) const {
    return offset <= bytes_.size() && count <= (bytes_.size() - offset) / (elementSize ? elementSize : 1);
  }
  // Empty and Bad when it does not lie inside.
  std::span<const uint8_t> Span(uint64_t offset, uint64_t length) const {
    if (!Holds(offset, length, 1)) {
      bad_ = true;
      return {};
    }
    return bytes_.subspan(offset, length);
  }

 private:
  std::span<const uint8_t> bytes_;
  mutable bool bad_ = false;
};

}  // namespace vexa
