// The strings inside dictionary text: a host's field values, names and hints, and what a file read in has.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "pdf/objects/object.h"

namespace vexa {

struct TQXDictionaryString {
  size_t start, end;  // with its brackets
  std::string bytes;  // what it stands for
  std::u16string Text() const;
};

// The first string at or behind a place. One without its closing bracket reaches to the end.
std::optional<TQXDictionaryString> FindString(std::string_view dictionary, size_t from);
// The string that is the value of a key such as "/V".
std::optional<TQXDictionaryString> StringOfKey(std::string_view dictionary, std::string_view key);
// The number behind a key, 0 without one.
int32_t NumberOfKey(std::string_view dictionary, std::string_view key);
// The same text for the dictionary of an object: in an enciphered document readers would take strings in
// clear for noise.
std::string EncipherStrings(TQXCustomPDFType& owner, std::string_view dictionary);

}  // namespace vexa
