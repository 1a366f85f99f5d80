/*
 * Turns links that name their place into links that say it. The constructor gathers the named
 * places of the file, from the tree under Names and the older Dests dictionary, into one map;
 * values stay there as written and are resolved when a link asks for them. TextWithPlaces then
 * looks up the links in a piece of syntax and replaces each name it can find. Errors in these
 * lists are swallowed, so names that could not be read stay in their links.
 */
#include "pdf/input/named_places.h"

#include <algorithm>
#include <unordered_set>
#include <utility>
#include <vector>

#include "pdf/input/text_changes.h"
#include "pdf/objects/dictionary_strings.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

std::string BytesOfString(const InputValue& value) {
  return FindString(value.text, 0)->bytes;
}

}  // namespace

// A damaged list only costs the links their places.
NamedPlaces::NamedPlaces(const InputPdf& input) : file(input) {
  try {
    const InputDictionary catalog(file.Resolve(file.Trailer().Find("Root")));
    const InputDictionary old(file.Resolve(catalog.Find("Dests")));
    // The tree goes first, because emplace keeps the entry that is already there.
    ReadTree(InputDictionary(file.Resolve(catalog.Find("Names"))).Find("Dests"));
    old.ForEach([this](const std::string& name, const InputValue& place) { names.emplace(name, place); });
  } catch (const Error&) {
  }
}

void NamedPlaces::ReadTree(const InputValue& root) {
  std::vector<InputValue> open{root};
  std::unordered_set<int32_t> seen;  // damaged trees have loops
  int64_t size = 0;
  while (!open.empty()) {
    const InputValue reference = open.back();
    open.pop_back();
    if (reference.kind == InputValue::Reference && !seen.insert(reference.object).second) continue;
    const InputValue value = file.Resolve(reference);
    // Kids written directly have no number for seen to catch, so the text read in total is limited
    // too. Names found so far are kept.
    if ((size += std::ssize(value.text)) > file.Size()) return;
    const InputDictionary node(value);
    if (const InputValue kids = file.Resolve(node.Find("Kids")); kids.kind == InputValue::Array) {
      InputScanner scanner(kids.Inside());
      for (InputValue kid = scanner.Value(); kid.kind != InputValue::None; kid = scanner.Value())
        open.push_back(kid);
    }
    const InputValue pairs = file.Resolve(node.Find("Names"));
    if (pairs.kind != InputValue::Array) continue;
    InputScanner scanner(pairs.Inside());
    while (true) {
      const InputValue name = file.Resolve(scanner.Value()), place = scanner.Value();
      if (place.kind == InputValue::None) break;
      if (name.kind == InputValue::String) names.emplace(BytesOfString(name), place);
    }
  }
}

// "[5 0 R/XYZ 72 700 0]", alone or as the /D of a dictionary; empty when the name leads nowhere.
std::string_view NamedPlaces::Find(const InputValue& written) const {
  // A place is copied into every link that names it, so a longer one counts as unknown.
  constexpr size_t kLongestPlace = 200;
  try {
    const InputValue name = file.Resolve(written);
    if (name.kind != InputValue::Name && name.kind != InputValue::String) return {};
    const std::string key = name.kind == InputValue::Name ? name.AsName() : BytesOfString(name);
    const auto known = names.find(key);
    if (known == names.end()) return {};
    InputValue place = file.Resolve(known->second);
    if (place.kind == InputValue::Dictionary) place = file.Resolve(InputDictionary(place).Find("D"));
    if (place.kind == InputValue::Array && place.text.size() <= kLongestPlace) return place.text;
  } catch (const Error&) {
  }
  return {};
}

std::string NamedPlaces::TextWithPlaces(std::string_view text) const {
  if (text.find("/Dest") == text.npos && text.find("/GoTo") == text.npos) return std::string(text);
  std::vector<TextChange> changes;
  ForEachDictionary(text, [&](const std::vector<EntryInText>& entries) {
    // A D entry is a place of this file only beside S with GoTo. One beside GoToR passes the quick
    // test above but is left alone, since it leads into another file.
    const bool staysInDocument = std::ranges::any_of(
        entries, [](const EntryInText& entry) { return entry.key == "S" && entry.value.AsName() == "GoTo"; });
    for (const EntryInText& entry : entries) {
      if (entry.key != "Dest" && !(staysInDocument && entry.key == "D")) continue;
      const std::string_view name = entry.value.text, place = Find(entry.value);
      if (place.empty()) continue;
      // The value is a view into text, so the distance of the pointers is its position there.
      const auto start = static_cast<size_t>(name.data() - text.data());
      changes.push_back({start, start + name.size(), place});
    }
  });
  return WithChanges(text, std::move(changes));
}

}  // namespace vexa
