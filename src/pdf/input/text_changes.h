// Changes of PDF objects that are copied as they stand.
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "pdf/input/scanner.h"

namespace vexa {

struct EntryInText {
  std::string key;
  size_t start, end;      // of the key and its value
  InputValue value = {};  // None for arrays and dictionaries
};

// Tells of every dictionary in the text, also of those inside others, when it ends. Stray words between its
// entries do not count; a bracket there raises an Error.
void ForEachDictionary(std::string_view text,
                       const std::function<void(const std::vector<EntryInText>& entries)>& take);

struct TextChange {
  size_t start, end;
  std::string_view instead = {};
};

// A change inside another one is left out.
std::string WithChanges(std::string_view text, std::vector<TextChange> changes);

}  // namespace vexa
