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
  InCapitals,         // whoever names it, it is called by its name in capitals
  InCapitalsInFiles,  // the same, where the instruction of a file names it
  CountsAllPages,     // so it changes with the number of pages behind it
  NamesBookmark,      // whose name is its first argument
  OneArgument,        // all behind its name is one
  DateOfFile,         // a date of the file that was saved before this one
  BuiltIn,            // no name that a host has given, and so in no list of those
  FreeInProtection,   // stays as it is where the fields of a host are protected
};

FilledBy FillerOf(std::u16string_view field);
bool HasTrait(std::u16string_view field, FieldTrait trait);
bool IsKnownField(std::u16string_view name);

// In capitals, where the field has one of these traits; else as it was given.
std::u16string_view KnownNameOf(std::u16string_view field, Set<FieldTrait> traits);

}  // namespace vexa
