/*
 * Finds where the entries of dictionaries lie in a text, and puts other text in the place of such
 * ranges. ForEachDictionary goes through the tokens once with a stack of open brackets, so inner
 * dictionaries are reported before outer ones. Its offsets count from the start of the text and
 * fit WithChanges as long as that gets the same text.
 */
#include "pdf/input/text_changes.h"

#include <algorithm>

#include "platform/runtime/error.h"

namespace vexa {

void ForEachDictionary(std::string_view text,
                       const std::function<void(const std::vector<EntryInText>& entries)>& take) {
  struct Bracket {
    bool isDictionary = false, atKey = true;
    std::vector<EntryInText> entries = {};
  };
  // The first one stands for the text outside all brackets. It is not popped, so back() has
  // something to give.
  std::vector<Bracket> open(1);
  InputScanner scanner(text);
  for (InputValue token = scanner.Token(); token.kind != InputValue::None; token = scanner.Token()) {
    if (token.IsWord("<<") || token.IsWord("[")) {
      // Readers differ in what they make of it.
      if (open.back().isDictionary && open.back().atKey) throw Error("A dictionary is damaged");
      open.push_back({.isDictionary = token.IsWord("<<")});
      continue;
    }
    const bool closes = token.IsWord(">>") || token.IsWord("]");
    if (closes) {
      // A closing bracket without an opening one ends the walk without an Error.
      if (open.size() == 1) break;
      if (open.back().isDictionary) take(open.back().entries);
      open.pop_back();
    }
    Bracket& around = open.back();
    if (!closes && around.isDictionary && around.atKey) {
      if (token.kind != InputValue::Name) continue;  // readers skip it, too
      const auto start = static_cast<size_t>(token.text.data() - text.data());
      around.entries.push_back({token.AsName(), start, start});
      around.atKey = false;
      continue;
    }
    if (!around.atKey) {
      // After a closing bracket this is the entry around it, which ends here and keeps None as its
      // value. Arrays stay at atKey and so collect no entries.
      around.entries.back().end = scanner.Position();
      if (!closes) around.entries.back().value = token;
    }
    around.atKey = true;
  }
}

std::string WithChanges(std::string_view text, std::vector<TextChange> changes) {
  std::ranges::sort(changes, {}, &TextChange::start);
  std::string changed;
  size_t from = 0;
  for (const TextChange& change : changes) {
    // With changes of 5 to 20 and 8 to 10, from is already 20, and the second is skipped.
    if (change.start < from) continue;
    changed.append(text.substr(from, change.start - from)).append(change.instead);
    from = change.end;
  }
  return changed.append(text.substr(from));
}

}  // namespace vexa
