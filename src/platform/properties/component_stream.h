// The tagged binary form in which objects store their properties. Numbers are little-endian.
//
//   "TPF0"  class name  component name  { property name  value }  0  { child component }  0
//
// A name is a length byte and its characters. A value is a type byte and what that type needs:
//
//   0 nothing             1 values up to a 0         2 3 4 19 whole number of 1, 2, 4, 8 bytes
//   5 real of 10 bytes    6 name-like 8-bit text     7 identifier (a name)       8 false    9 true
//   10 u32, bytes         11 names up to an empty one (a set)                    12 u32, 8-bit text
//   13 no object          14 items up to a 0         15 real of 4 bytes          16 17 21 of 8 bytes
//   18 u32, UTF-16 units  20 u32, UTF-8 text
//
// The block has no length: what follows it is found only by reading every value.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/properties/string_list.h"

namespace vexa {

class ComponentWriter {
 public:
  ComponentWriter(std::string_view className, std::u16string_view componentName);

  void Integer(std::string_view name, int32_t value);
  void Boolean(std::string_view name, bool value);
  void Text(std::string_view name, std::u16string_view value);  // an empty one is left out
  void Identifier(std::string_view name, std::string_view value);
  void SetOf(std::string_view name, std::span<const std::string_view> members);
  void Lines(std::string_view name, const TStringList& lines);  // an empty list is left out
  void Binary(std::string_view name, std::string_view bytes);

  std::string Finish();  // the block with its end marks

 private:
  void PutName(std::string_view name);
  void PutText(std::u16string_view text);

  std::string bytes_;
};

struct StoredProperty {
  std::string name;
  std::optional<int64_t> number;      // of a whole number; 0 or 1 of a Boolean
  std::u16string text;                // of a text or an identifier
  std::vector<std::u16string> items;  // the members of a set, the texts of a list
  std::string bytes;                  // of a binary value
};

// A block as it was read. Names are found in any letter case; a missing property gives the default.
struct StoredComponent {
  std::string className;
  std::u16string name;
  std::vector<StoredProperty> properties;
  size_t size = 0;  // bytes of the whole block

  const StoredProperty* Find(std::string_view property) const;
  int32_t Integer(std::string_view property, int32_t fallback = 0) const;
  bool Boolean(std::string_view property, bool fallback = false) const;
  std::u16string Text(std::string_view property) const;
  // The place of the stored identifier among the given ones.
  int Choice(std::string_view property, std::span<const std::string_view> identifiers,
             int fallback = 0) const;
  void Lines(std::string_view property, TStringList& lines) const;
};

// The block at the start of the bytes; nothing when it is damaged or cut short. Children are passed over.
std::optional<StoredComponent> ReadComponent(std::string_view bytes);

}  // namespace vexa
