/*
 * Cuts the bytes of a PDF file into values without copying them: a position moves forward, and
 * each value is a view from its first byte to its last. Plain cuts single pieces, Token joins the
 * three pieces of a reference, and Value goes on until each open bracket has its partner.
 * Dictionaries are scanned again from such a view, either for one key or into a list with a sorted
 * index. The views are good only as long as the scanned bytes live.
 */
#include "pdf/input/scanner.h"

#include <algorithm>
#include <charconv>

#include "pdf/objects/text_strings.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// The length is given because the first blank is a zero byte, which would otherwise end the text
// at once.
constexpr std::string_view kBlanks("\0\t\n\f\r ", 6);
constexpr std::string_view kDelimiters = "()<>[]{}/%";

bool IsWhiteSpace(char c) {
  return kBlanks.find(c) != kBlanks.npos;
}
bool IsRegular(char c) {
  return !IsWhiteSpace(c) && kDelimiters.find(c) == kDelimiters.npos;
}
bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}

// A sign or a point rules a number out: neither "+7" nor "7.0" can begin a reference.
bool IsWhole(const InputValue& value) {
  return value.kind == InputValue::Number && std::all_of(value.text.begin(), value.text.end(), IsDigit);
}

}  // namespace

std::optional<double> InputValue::AsNumber() const {
  if (kind != Number) return std::nullopt;
  return ParseFloat(text);
}

// Reading stops at the first character that does not fit: "12.7" gives 12, "-3" gives -3, but "+5"
// gives 0, since from_chars takes no plus sign. A number too large for 64 bits gives 0 as well.
int64_t InputValue::AsInteger() const {
  int64_t value = 0;
  if (kind == Number) std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}

std::string InputValue::AsName() const {
  std::string name;
  if (kind != Name) return name;
  for (size_t i = 1; i < text.size(); ++i) {
    // "/A#20B" gives "A B". A "#" without two hex digits behind it stays in the name as it is.
    int high = text[i] == '#' && i + 2 < text.size() ? HexDigitOf(text[i + 1]) : -1;
    int low = high >= 0 ? HexDigitOf(text[i + 2]) : -1;
    if (low >= 0) i += 2;
    name += low >= 0 ? static_cast<char>(high * 16 + low) : text[i];
  }
  return name;
}

void InputScanner::SkipBlanks() {
  while (at < bytes.size()) {
    // A comment ends before its line break, which the next round skips as a blank. Without a line
    // break it runs to the end of the bytes.
    if (bytes[at] == '%')
      at = std::min(bytes.find_first_of("\r\n", at), bytes.size());
    else if (IsWhiteSpace(bytes[at]))
      ++at;
    else
      return;
  }
}

// Brackets inside a string need no escape as long as they come in pairs.
size_t InputScanner::EndOfString() {
  // Counts the open brackets, beginning with the one at the position: "(a(b)c)" goes 1, 2, 1, 0. A
  // backslash takes the next character with it, so "\)" closes nothing.
  int64_t open = 0;
  for (size_t i = at; i < bytes.size(); ++i) {
    if (bytes[i] == '\\')
      ++i;
    else if (bytes[i] == '(')
      ++open;
    else if (bytes[i] == ')' && --open == 0)
      return i + 1;
  }
  at = bytes.size();
  throw Error("A string has no end");
}

InputValue InputScanner::Plain() {
  SkipBlanks();
  if (at >= bytes.size()) return {};
  size_t start = at;
  auto upTo = [&](size_t end, InputValue::Kind kind) {
    at = std::min(end, bytes.size());
    return InputValue{kind, bytes.substr(start, at - start)};
  };
  auto endOfRegular = [&](size_t from) {
    while (from < bytes.size() && IsRegular(bytes[from])) ++from;
    return from;
  };
  char first = bytes[at];
  if (first == '/') return upTo(endOfRegular(at + 1), InputValue::Name);
  if (first == '(') return upTo(EndOfString(), InputValue::String);
  if (first == '<' || first == '>') {
    // Two of a kind are a dictionary bracket. A single "<" begins a hex string, and a single ">"
    // has no beginning and ends in the Error below.
    if (bytes.substr(at + 1, 1) == bytes.substr(at, 1)) return upTo(at + 2, InputValue::Word);
    size_t end = first == '<' ? bytes.find('>', at) : bytes.npos;
    if (end == bytes.npos) {
      at = bytes.size();
      throw Error("A string has no end");
    }
    return upTo(end + 1, InputValue::String);
  }
  if (!IsRegular(first)) return upTo(at + 1, InputValue::Word);
  size_t end = endOfRegular(at);
  // A letter makes it a word, so "1e5" is no number.
  bool number = bytes.substr(at, end - at).find_first_not_of("+-.0123456789") == bytes.npos;
  return upTo(end, number ? InputValue::Number : InputValue::Word);
}

InputValue InputScanner::Token() {
  InputValue value = Plain();
  if (!IsWhole(value)) return value;
  // Two numbers and an "R" are one value.
  size_t behind = at;
  SkipBlanks();
  if (at < bytes.size() && IsDigit(bytes[at])) {
    InputValue generation = Plain();
    if (IsWhole(generation) && Plain().IsWord("R")) {
      // The view begins at the first number, so a reference keeps its text from there to the "R",
      // with the blanks between.
      size_t start = static_cast<size_t>(value.text.data() - bytes.data());
      int64_t object = value.AsInteger(), version = generation.AsInteger();
      // Without this the cast would turn object 4294967297 into 1, which is a different object.
      // The text stays as written.
      if (object > INT32_MAX || version > UINT16_MAX) object = version = 0;
      return {InputValue::Reference, bytes.substr(start, at - start), static_cast<int32_t>(object),
              static_cast<int32_t>(version)};
    }
  }
  // It was no reference, so what was read ahead is given back: in "[1 2 3]" the 2 must still come
  // as a token of its own.
  at = behind;
  return value;
}

InputValue InputScanner::Value() {
  InputValue first = Token();
  if (!first.IsWord("[") && !first.IsWord("<<")) return first;
  size_t start = static_cast<size_t>(first.text.data() - bytes.data());
  // The open brackets, innermost last. For "<</A[1]>>" it goes "<", "<[", "<" and empty. Deep
  // nesting costs one byte a level and no recursion. Brackets inside strings do not count, as
  // Token takes a string whole.
  std::string open(1, first.text[0]);
  while (!open.empty()) {
    InputValue next = Token();
    if (next.kind == InputValue::None) throw Error("A bracket has no partner");
    if (next.kind != InputValue::Word) continue;
    if (next.text == "[" || next.text == "<<") {
      open += next.text[0];
    } else if (next.text == "]" || next.text == ">>") {
      if (open.back() != (next.text == "]" ? '[' : '<')) throw Error("A bracket has no partner");
      open.pop_back();
    }
  }
  return {first.text == "[" ? InputValue::Array : InputValue::Dictionary, bytes.substr(start, at - start)};
}

namespace {

// Cuts off "<<" and ">>". The value must be a Dictionary, whose text has at least these four
// bytes.
InputScanner EntriesOf(const InputValue& dictionary) {
  return InputScanner(dictionary.text.substr(2, dictionary.text.size() - 4));
}

}  // namespace

// Less strict than InputDictionary: a key that is no name raises no Error here, it just counts as
// an empty name.
InputValue EntryOf(const InputValue& dictionary, std::string_view key) {
  if (dictionary.kind != InputValue::Dictionary) return {};
  InputScanner scanner = EntriesOf(dictionary);
  InputValue found;
  for (InputValue name = scanner.Token(); name.kind != InputValue::None; name = scanner.Token()) {
    const InputValue value = scanner.Value();
    if (name.AsName() == key) found = value;
  }
  return found;
}

InputDictionary::InputDictionary(const InputValue& value) {
  if (value.kind != InputValue::Dictionary) return;
  InputScanner scanner = EntriesOf(value);
  for (InputValue key = scanner.Token(); key.kind != InputValue::None; key = scanner.Token()) {
    InputValue entry = scanner.Value();
    if (key.kind != InputValue::Name || entry.kind == InputValue::None)
      throw Error("A dictionary is damaged");
    // Places stay right when the vector of entries grows; pointers would not.
    byKey.push_back(static_cast<uint32_t>(entries.size()));
    entries.push_back({key.AsName(), key.text, entry});
  }
  // Stable, so that equal keys stay in the order of the file. With /A 1 /B 2 /A 3 the places
  // become 0, 2, 1, and Find("A") gets the 3.
  std::ranges::stable_sort(
      byKey, {}, [&](uint32_t place) -> const auto& { return entries[place].key; });
}

InputValue InputDictionary::Find(std::string_view key) const {
  const auto behind = std::ranges::upper_bound(
      byKey, key, {}, [&](uint32_t place) { return std::string_view(entries[place].key); });
  if (behind == byKey.begin()) return {};
  // The last entry whose key is not greater than the one asked for. It may be a smaller key, hence
  // the comparison.
  const Entry& last = entries[behind[-1]];
  return last.key == key ? last.value : InputValue();
}

void InputDictionary::ForEach(
    const std::function<void(const std::string& key, const InputValue& value)>& take) const {
  for (const Entry& entry : entries) take(entry.key, entry.value);
}

std::string InputDictionary::TextWithout(std::initializer_list<std::string_view> keys) const {
  std::string text;
  for (const Entry& entry : entries) {
    // Keys are compared without their escapes but copied with them: "Rect" also leaves out an
    // entry written as "/Re#63t".
    if (std::find(keys.begin(), keys.end(), entry.key) != keys.end()) continue;
    text.append(entry.written).append(" ").append(entry.value.text).append("\n");
  }
  return text;
}

}  // namespace vexa
