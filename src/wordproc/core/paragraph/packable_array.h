// An array with an item for each character of a paragraph, which can be packed while nobody works on it.
//
// Attribute words and positions take six times the room of the text, and most of a long document is only
// waiting to be printed. Packed, they take less than the text. Any access unpacks them again, so only Pack
// needs care: it ends the life of all references to the items.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "wordproc/core/paragraph/lines.h"

namespace vexa {

// For attribute words and for TQXCharPos.
template <class Item>
class PackableArray {
 public:
  void Pack();
  bool IsPacked() const { return packed_ != nullptr; }

  std::vector<Item>& Items() { return Unpacked(); }
  const std::vector<Item>& Items() const { return Unpacked(); }

  bool empty() const { return items_.empty() && !IsPacked(); }
  size_t size() const { return Items().size(); }
  Item& operator[](size_t index) { return Items()[index]; }
  const Item& operator[](size_t index) const { return Items()[index]; }
  auto begin() { return Items().begin(); }
  auto end() { return Items().end(); }
  void clear() {
    items_.clear();
    packed_.reset();
  }

 private:
  std::vector<Item>& Unpacked() const {
    if (IsPacked()) [[unlikely]]
      Unpack();
    return items_;
  }
  void Unpack() const;

  mutable std::vector<Item> items_;  // empty while they are packed
  mutable std::unique_ptr<uint8_t[]> packed_;
};

}  // namespace vexa
