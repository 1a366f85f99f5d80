#include "pdf/input/actions.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "pdf/input/text_changes.h"

namespace vexa {

namespace {

// Those behind the first belong to 3D scenes and films, which then wait for a click. The last three make a
// reader or printer show another file in place of a picture or form.
constexpr std::string_view kActions[] = {"AA",  "3DA", "RichMediaSettings", "OnInstantiate",
                                         "Ref", "OPI", "Alternates"};

// Fonts, pictures and states may have names like scripts too, but in dictionaries that tell no kind, no place
// and no field.
bool CanAct(const std::vector<EntryInText>& dictionary) {
  return std::ranges::any_of(dictionary, [](const EntryInText& entry) {
    return entry.key == "Subtype" || entry.key == "Rect" || entry.key == "Kids" ||
           (entry.key == "FT" && entry.value.kind == InputValue::Name) ||
           (entry.key == "T" && entry.value.kind == InputValue::String);
  });
}

}  // namespace

std::string TextWithoutActions(std::string_view text) {
  const auto isIn = [&](std::string_view action) { return text.find(action) != text.npos; };
  if (std::ranges::none_of(kActions, isIn) && text.find('#') == text.npos) return std::string(text);
  std::vector<TextChange> changes;
  ForEachDictionary(text, [&](const std::vector<EntryInText>& entries) {
    if (!CanAct(entries)) return;
    for (const EntryInText& entry : entries)
      if (std::ranges::count(kActions, entry.key) > 0) changes.push_back({entry.start, entry.end});
  });
  return WithChanges(text, std::move(changes));
}

}  // namespace vexa
