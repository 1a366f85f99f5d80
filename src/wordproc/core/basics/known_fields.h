// The fields that the library knows by name, and what is special about each. Names are found in any letter
// case.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/runtime/types.h"

namespace vexa {

enum class FilledBy : uint8_t {
  Others,  // word processors; the result with which the file was saved stays
  Pages,   // the layout
  Clock,
  Form,    // whoever fills in the form
  Letter,  // the host, in each letter of a merge
};

enum class FieldTrait : uint8_t {
  InCapitals,         // its name becomes capitals, whether a file or a host has given it
  InCapitalsInFiles,  // its name becomes capitals only where a file has given it
  CountsAllPages,     // depends on the pages behind it, such as their number
  NamesBookmark,      // its first argument is the name of a bookmark
  OneArgument,        // all that follows its name is one argument
  // A date of the file that was loaded; other programs must not replace it by that of the saved one.
  DateOfFile,
  BuiltIn,           // left out where a host asks for the names of the fields in a text
  FreeInProtection,  // not protected by ppIsTextObjectCustom, which protects all other fields
};

FilledBy FillerOf(std::u16string_view field);
bool HasTrait(std::u16string_view field, FieldTrait trait);
bool IsKnownField(std::u16string_view name);

// Whether the field changes by itself, with the pages or the clock.
inline bool FillsItself(std::u16string_view field) {
  const FilledBy filler = FillerOf(field);
  return filler == FilledBy::Pages || filler == FilledBy::Clock;
}

// The name of the field in capitals, if it has one of these traits; else as it was given.
std::u16string_view KnownNameOf(std::u16string_view field, Set<FieldTrait> traits);

}  // namespace vexa
