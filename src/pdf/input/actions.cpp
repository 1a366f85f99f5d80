#include "pdf/input/actions.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "pdf/input/text_changes.h"

namespace vexa {

namespace {

// The last three belong to 3D scenes and films, which then wait for a click.
constexpr std::string_view kActions[] = {"AA", "3DA", "RichMediaSettings", "OnInstantiate"};

}  // namespace

// Fonts, pictures and states may have such names too, but in dictionaries that tell no kind and no place.
std::string TextWithoutActions(std::string_view text) {
  const auto isIn = [&](std::string_view action) { return text.find(action) != text.npos; };
  if (std::ranges::none_of(kActions, isIn) && text.find('#') == text.npos) return std::string(text);
  std::vector<TextChange> changes;
  ForEachDictionary(text, [&](const std::vector<EntryInText>& entries) {
    const bool isAnnotation = std::ranges::any_of(
        entries, [](const EntryInText& entry) { return entry.key == "Subtype" || entry.key == "Rect"; });
    for (const EntryInText& entry : entries)
      if (isAnnotation && std::ranges::count(kActions, entry.key) > 0)
        changes.push_back({entry.start, entry.end});
  });
  return WithChanges(text, std::move(changes));
}

}  // namespace vexa
