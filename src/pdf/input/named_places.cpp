#include "pdf/input/named_places.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "pdf/objects/dictionary_strings.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

struct NameInText {
  size_t start, length;
  std::string_view place;
};

struct BracketWithNames {
  bool isDictionary = false, atKey = true;
  std::string key = {};
  bool goesToPlace = false;  // an action that stays in the document
  std::vector<NameInText> place = {};
};

std::string BytesOfString(const InputValue& value) {
  return FindString(value.text, 0)->bytes;
}

}  // namespace

// A damaged list only costs the links their places.
NamedPlaces::NamedPlaces(const InputPdf& input) : file(input) {
  try {
    const InputDictionary catalog(file.Resolve(file.Trailer().Find("Root")));
    dictionary = InputDictionary(file.Resolve(catalog.Find("Dests")));
    ReadTree(InputDictionary(file.Resolve(catalog.Find("Names"))).Find("Dests"));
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
  constexpr size_t kLongestPlace = 200;
  try {
    const InputValue name = file.Resolve(written);
    if (name.kind != InputValue::Name && name.kind != InputValue::String) return {};
    const std::string key = name.kind == InputValue::Name ? name.AsName() : BytesOfString(name);
    const auto inTree = names.find(key);
    InputValue place = file.Resolve(inTree != names.end() ? inTree->second : dictionary.Find(key));
    if (place.kind == InputValue::Dictionary) place = file.Resolve(InputDictionary(place).Find("D"));
    if (place.kind == InputValue::Array && place.text.size() <= kLongestPlace) return place.text;
  } catch (const Error&) {
  }
  return {};
}

std::string NamedPlaces::TextWithPlaces(std::string_view text) const {
  std::vector<NameInText> pieces;
  std::vector<BracketWithNames> open(1);
  const bool mayName = text.find("/Dest") != text.npos || text.find("/GoTo") != text.npos;
  InputScanner scanner(mayName ? text : std::string_view());
  for (InputValue token = scanner.Token(); token.kind != InputValue::None; token = scanner.Token()) {
    if (token.IsWord("<<") || token.IsWord("[")) {
      open.push_back({.isDictionary = token.IsWord("<<")});
      continue;
    }
    BracketWithNames& around = open.back();
    if (token.IsWord(">>") || token.IsWord("]")) {
      if (open.size() == 1) break;
      if (around.goesToPlace) pieces.insert(pieces.end(), around.place.begin(), around.place.end());
      open.pop_back();
    } else if (around.isDictionary && around.atKey) {
      around.key = token.AsName();
      around.atKey = false;
      continue;
    } else if (around.key == "S") {
      around.goesToPlace = token.AsName() == "GoTo";
    } else if (around.key == "Dest" || around.key == "D") {
      const std::string_view place = Find(token);
      auto& found = around.key == "Dest" ? pieces : around.place;
      if (!place.empty())
        found.push_back({static_cast<size_t>(token.text.data() - text.data()), token.text.size(), place});
    }
    open.back().atKey = true;
  }

  std::ranges::sort(pieces, {}, &NameInText::start);
  std::string changed;
  size_t from = 0;
  for (const NameInText& piece : pieces) {
    changed.append(text.substr(from, piece.start - from)).append(piece.place);
    from = piece.start + piece.length;
  }
  return changed.append(text.substr(from));
}

}  // namespace vexa
