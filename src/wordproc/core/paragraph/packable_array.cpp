// The packed forms. Both start with the number of items, in 4 bytes.
//
// Attribute words are runs:    | length: 4 | word: 4 |
//
// A position mostly has the height and the baseline of the one before, and stands right behind it:
//
//   | width: 1 |                           such a one
//   | kShifted | width: 1 | xoff: 2 |      it starts a line, or follows a blank that justifying has widened
//   | kWhole   | TQXCharPos |              any other
#include "wordproc/core/paragraph/packable_array.h"

#include <algorithm>
#include <cstring>
#include <span>

namespace vexa {
namespace {

constexpr uint8_t kShifted = 254, kWhole = 255;

template <class Value>
void PutPacked(uint8_t*& out, Value value) {
  std::memcpy(out, &value, sizeof value);
  out += sizeof value;
}

template <class Value>
Value TakePacked(const uint8_t*& in) {
  Value value;
  std::memcpy(&value, in, sizeof value);
  in += sizeof value;
  return value;
}

// Both return the end of what they wrote.
uint8_t* PackItems(std::span<const uint32_t> words, uint8_t* out) {
  for (auto run = words.begin(); run != words.end();) {
    const auto end = std::find_if(run, words.end(), [first = *run](uint32_t word) { return word != first; });
    PutPacked(out, static_cast<uint32_t>(end - run));
    PutPacked(out, *run);
    run = end;
  }
  return out;
}

uint8_t* PackItems(std::span<const TQXCharPos> positions, uint8_t* out) {
  TQXCharPos before;
  for (const TQXCharPos position : positions) {
    if (position.height != before.height || position.base != before.base || position.width >= kShifted) {
      *out++ = kWhole;
      PutPacked(out, position);
    } else if (position.xoff != before.width) {
      *out++ = kShifted;
      *out++ = static_cast<uint8_t>(position.width);
      PutPacked(out, position.xoff);
    } else {
      *out++ = static_cast<uint8_t>(position.width);
    }
    before = position;
  }
  return out;
}

void UnpackItems(const uint8_t* in, std::span<uint32_t> words) {
  for (auto run = words.begin(); run != words.end();) {
    const auto length = TakePacked<uint32_t>(in);
    run = std::fill_n(run, length, TakePacked<uint32_t>(in));
  }
}

void UnpackItems(const uint8_t* in, std::span<TQXCharPos> positions) {
  TQXCharPos current;
  for (TQXCharPos& position : positions) {
    if (const uint8_t code = *in++; code < kShifted) {
      current.xoff = current.width;
      current.width = code;
    } else if (code == kShifted) {
      current.width = *in++;
      current.xoff = TakePacked<uint16_t>(in);
    } else {
      current = TakePacked<TQXCharPos>(in);
    }
    position = current;
  }
}

}  // namespace

template <class Item>
void PackableArray<Item>::Pack() {
  constexpr size_t kFewestWorthPacking = 64;
  constexpr size_t kMostBytesOfItem = 1 + sizeof(TQXCharPos);
  if (items_.size() < kFewestWorthPacking) return;
  const auto room =
      std::make_unique_for_overwrite<uint8_t[]>(sizeof(uint32_t) + items_.size() * kMostBytesOfItem);
  uint8_t* end = room.get();
  PutPacked(end, static_cast<uint32_t>(items_.size()));
  end = PackItems(items_, end);
  packed_ = std::make_unique_for_overwrite<uint8_t[]>(end - room.get());
  std::copy(room.get(), end, packed_.get());
  items_ = std::vector<Item>();
}

template <class Item>
void PackableArray<Item>::Unpack() const {
  const uint8_t* in = packed_.get();
  items_.resize(TakePacked<uint32_t>(in));
  UnpackItems(in, items_);
  packed_.reset();
}

template class PackableArray<uint32_t>;
template class PackableArray<TQXCharPos>;

}  // namespace vexa
