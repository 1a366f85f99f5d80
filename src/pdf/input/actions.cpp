#include "pdf/input/actions.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "pdf/input/text_changes.h"

namespace vexa {

// Fonts, pictures and states may have the name "AA" too, but in dictionaries that tell no kind and no place.
std::string TextWithoutActions(std::string_view text) {
  if (text.find("/AA") == text.npos && text.find('#') == text.npos) return std::string(text);
  std::vector<TextChange> changes;
  ForEachDictionary(text, [&](const std::vector<EntryInText>& entries) {
    const bool isAnnotation = std::ranges::any_of(
        entries, [](const EntryInText& entry) { return entry.key == "Subtype" || entry.key == "Rect"; });
    for (const EntryInText& entry : entries)
      if (isAnnotation && entry.key == "AA") changes.push_back({entry.start, entry.end});
  });
  return WithChanges(text, std::move(changes));
}

}  // namespace vexa
