// The syntax of PDF objects, read from a file of another program. Values are views of the file's own bytes,
// so that what is taken over is copied as it stands.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vexa {

struct InputValue {
  enum Kind : uint8_t { None, Number, Name, String, Array, Dictionary, Reference, Word };
  Kind kind = None;
  std::string_view text;               // with its brackets
  int32_t object = 0, generation = 0;  // of a reference

  bool IsWord(std::string_view word) const { return kind == Word && text == word; }
  std::optional<double> AsNumber() const;
  int64_t AsInteger() const;   // 0 for everything else
  std::string AsName() const;  // without its "/" and its escapes; empty for everything else
  std::string_view Inside() const { return text.substr(1, text.size() - 2); }  // of an array
};

class InputScanner {
 public:
  explicit InputScanner(std::string_view bytes, size_t position = 0) : bytes(bytes), at(position) {}

  // The next value with everything in it; None at the end. Raises an Error when a bracket has no partner.
  InputValue Value();
  // The same in pieces: brackets are words of their own.
  InputValue Token();
  size_t Position() const { return at; }  // after an Error, how far it has searched

 private:
  void SkipBlanks();
  InputValue Plain();
  size_t EndOfString();
  std::string_view bytes;
  size_t at;
};

// One entry of a dictionary that may be large, without the others. None when it has no such entry; the last
// of several, as readers take it.
InputValue EntryOf(const InputValue& dictionary, std::string_view key);

class InputDictionary {
 public:
  InputDictionary() = default;
  explicit InputDictionary(const InputValue& value);  // without entries when the value is no dictionary
  size_t Count() const { return entries.size(); }
  InputValue Find(std::string_view key) const;
  void ForEach(const std::function<void(const std::string& key, const InputValue& value)>& take) const;
  // The entries as they stand, but for some.
  std::string TextWithout(std::initializer_list<std::string_view> keys) const;

 private:
  struct Entry {
    std::string key;
    std::string_view written;  // the key as it stands
    InputValue value;
  };
  std::vector<Entry> entries;   // as they stand
  std::vector<uint32_t> byKey;  // their places; thousands of fields may ask a form with thousands of entries
};

}  // namespace vexa
