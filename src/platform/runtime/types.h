// The small value types that every layer shares.
#pragma once

#include <cstdint>
#include <initializer_list>

namespace vexa {

struct TQXPoint {
  int32_t x = 0;
  int32_t y = 0;
  bool operator==(const TQXPoint&) const = default;
};

struct TQXSize {
  int32_t cx = 0;
  int32_t cy = 0;
  bool operator==(const TQXSize&) const = default;
};

// The right and bottom edge lie outside.
struct TQXRect {
  int32_t left = 0;
  int32_t top = 0;
  int32_t right = 0;
  int32_t bottom = 0;
  int32_t Width() const { return Span(left, right); }
  int32_t Height() const { return Span(top, bottom); }
  // Corners come from files, and can be further apart than a number can say.
  static int32_t Span(int64_t from, int64_t to) {
    return static_cast<int32_t>(to - from > INT32_MAX    ? INT32_MAX
                                : to - from < -INT32_MAX ? -INT32_MAX
                                                         : to - from);
  }
  bool operator==(const TQXRect&) const = default;
};

// x' = x * eM11 + y * eM21 + eDx, y' = x * eM12 + y * eM22 + eDy. Stored in this order, 24 bytes.
struct TQXXFORM {
  float eM11 = 1;
  float eM12 = 0;
  float eM21 = 0;
  float eM22 = 1;
  float eDx = 0;
  float eDy = 0;
  bool operator==(const TQXXFORM&) const = default;
};

// A set of enumeration members. The bit of a member is its number, as stored files and hosts have it.
template <class Enum, class Bits = uint64_t>
class Set {
 public:
  constexpr Set() = default;
  constexpr Set(std::initializer_list<Enum> members) {
    for (Enum member : members) Add(member);
  }
  static constexpr Set FromBits(Bits bits) {
    Set set;
    set.bits_ = bits;
    return set;
  }
  constexpr bool Has(Enum member) const { return (bits_ & Bit(member)) != 0; }
  constexpr bool HasAny(Set other) const { return (bits_ & other.bits_) != 0; }
  constexpr bool Empty() const { return bits_ == 0; }
  constexpr void Add(Enum member) { bits_ |= Bit(member); }
  constexpr void Remove(Enum member) { bits_ &= ~Bit(member); }
  constexpr void Put(Enum member, bool in) { in ? Add(member) : Remove(member); }
  constexpr Bits ToBits() const { return bits_; }
  constexpr Set operator|(Set other) const { return FromBits(bits_ | other.bits_); }
  constexpr Set operator&(Set other) const { return FromBits(bits_ & other.bits_); }
  constexpr Set operator-(Set other) const { return FromBits(bits_ & ~other.bits_); }
  constexpr bool operator==(const Set&) const = default;

 private:
  static constexpr Bits Bit(Enum member) { return Bits(1) << static_cast<unsigned>(member); }
  Bits bits_ = 0;
};

}  // namespace vexa
